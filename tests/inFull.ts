type Said = Record<string, unknown>;

/** What the app says besides, by path or route: a test names only what it is about. */
const besides: Record<string, Said> = {
  '/activity/getActivityData': { url: '' },
  '/afterSales/addAfterSales': { refundMoney: '', num: 1, phone: '', people: '' },
  '/afterSales/delAfterSales': { originalState: 0, downId: '' },
  '/afterSales/getAteAfterSales': { page: 1, size: 10, token: '' },
  '/afterSales/updateAfterSales': { orderState: 3 },
  '/apply/join': { company: '', email: '', address: '', startTime: '', endTime: '', img: '' },
  '/attestation/building': { element: '', room: '' },
  '/attestation/insert': { longitude: '', latitude: '' },
  '/collection/addGoodsCollection': { userId: '' },
  '/coupon/getUserGoodsCoupon': { type: '', shopId: '', token: '' },
  '/notice/inform': { page: 1, size: 10 },
  '/notice/system': { page: 1, size: 10 },
  '/pointOrder/receiving': { orderState: '1' },
  '/pointOrder/updateHide': { userHide: 2 },
  '/recycle/addAddress': { address: '', longitude: '', latitude: '' },
  '/recycleOrder/addOrder': {
    receiverAddress: '',
    longitude: '',
    latitude: '',
    remark: '',
    recycleImgEntities: [],
  },
  '/room': { housingId: '', housingName: '', roomHost: '' },
  '/rubbisnum/getPoint': { page: 1, size: 10, getType: null, sort: 0 },
  '/wx/recovery': { area: '' },
  '/wx/user': { name: '', sex: '', headerimg: '', country: '', city: '', province: '' },
  '/wx/loginbypt': { openid: '', xcxOpenid: '', xcxOpenId: '' },
  'order/order_refund': { cause: '', remark: '', mobile: '', pic_list: '[]' },
  'order/refund_submit': {
    goods_status: '',
    cause: '',
    refund_price: '',
    remark: '',
    mobile: '',
    pic_list: '[]',
  },
  'payment/pay_buy_balance': { pay_password: '', is_need_pay_password: 0 },
  'recharge/balance_recharge': { pay_price: '', send_price: 0 },
  'user/address_save': {
    type: 0,
    province_id: '',
    city_id: '',
    longitude: '',
    latitude: '',
    location: '',
  },
};

/** The same of an order, and of what it takes from each shop. */
const order = { address_id: 0 };
const shop = {
  mch_id: 0,
  send_type: '',
  store_id: 0,
  user_coupon_id: 0,
  use_integral: 0,
  address_id: 0,
  remark: '',
  order_form: [],
};
function orderInFull(form: Said) {
  if (!Array.isArray(form.list)) return { ...shop, ...form };
  return { ...order, ...form, list: form.list.map((entry: Said) => ({ ...shop, ...entry })) };
}

/** All that the app would say where a test asks a server by itself: `inFull('user/address_save', { name })`. */
export function inFull<T extends object>(address: string, asked = {} as T): T {
  // Lists are written out.
  if (Array.isArray(asked)) return asked;
  const path = address.split(/[?&]/)[0]!;
  const said: Said = { ...besides[path], ...asked };
  const { form_data: form } = said;
  if (/submit|preview|usable_coupon/.test(path) && form)
    said.form_data =
      typeof form === 'string' ? JSON.stringify(orderInFull(JSON.parse(form))) : orderInFull(form as Said);
  return said as T;
}
