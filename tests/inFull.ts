/**
 * Completes the requests that tests send by themselves, so that a test writes down just the fields
 * it cares about. The call's path selects a set of usual values, and the test's own fields are
 * laid over them. Where an order travels in `form_data`, the same happens one level deeper: for
 * the order, for each shop's part of it, and for each line of goods.
 */
type Values = Record<string, unknown>;

/** Required fields that tests leave out, with the values that the app usually sends, by the call's path or route. */
const usualValues: Record<string, Values> = {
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
  'default/goods_list': { cat_id: '' },
  'diy/submit_result': { form_id: 0, token: '' },
  'diy/usable_coupon_list': { sign: 'diy' },
  'goods/attr': { mch_id: 0 },
  'goods/comments_list': { status: 0 },
  'goods/detail': { plugin: 'mall' },
  'index/tplIndex': { page_id: 0 },
  'mch/goods': { sort: 2, mch_status: 2, cat_id: 0, sort_type: 0 },
  'mch/weitao_list': { keyword: '', tag_id: '' },
  'order/order_refund': { cause: '', remark: '', mobile: '', pic_list: '[]' },
  'order/refund_submit': {
    goods_status: '',
    cause: '',
    refund_price: '',
    remark: '',
    mobile: '',
    pic_list: '[]',
  },
  'order/store_list': { latitude: '', longitude: '' },
  'order/usable_coupon_list': { sign: '' },
  'payment/pay_buy_balance': { pay_password: '', is_need_pay_password: 0 },
  'recharge/balance_recharge': { pay_price: '', send_price: 0 },
  'topic/list': { keyword: '', tag_id: '' },
  'user/address_save': {
    type: 0,
    province_id: '',
    city_id: '',
    longitude: '',
    latitude: '',
    location: '',
  },
};

/** The same for orders of the mall, and for their part of each shop. */
const usualOrder = { address_id: 0 };
/**
 * The shop's part also serves as the whole order when a form has no `list`, which is why it has an
 * `address_id` of its own.
 */
const usualShop = {
  mch_id: 0,
  store_id: 0,
  user_coupon_id: 0,
  use_integral: 0,
  address_id: 0,
  remark: '',
  order_form: [],
};
/**
 * Goods that aren't a list pass unchanged. A line keeps its own `cart_id` if it has one, since the
 * spread comes after the default.
 */
function shopInFull({ goods_list, ...entry }: Values) {
  const lines = Array.isArray(goods_list)
    ? goods_list.map((line: Values) => ({ cart_id: 0, ...line }))
    : goods_list;
  return { ...usualShop, ...entry, goods_list: lines };
}
/**
 * A form with a `list` covers several shops, and each entry is completed on its own; a form
 * without it counts as a single shop's order.
 */
const orderInFull = (form: Values) =>
  Array.isArray(form.list) ? { ...usualOrder, ...form, list: form.list.map(shopInFull) } : shopInFull(form);

/** Adds the required fields that a test leaves out of its request: `inFull('user/address_save', { name })`. */
export function inFull<T extends object>(address: string, given = {} as T): T {
  // Tests write requests that are lists in full.
  if (Array.isArray(given)) return given;
  // Cuts the address down to a key of `usualValues`: "api/goods/attr&id=1" becomes "goods/attr".
  // Paths with a slash in front keep it, as their keys have it too.
  const path = address.split(/[?&]/)[0]!.replace(/^api\//, '');
  // Given fields win, even if they are empty or undefined. A path without an entry adds nothing.
  // The copy also keeps the caller's object unchanged when `form_data` is replaced below.
  const values: Values = { ...usualValues[path], ...given };
  const { form_data: form } = values;
  // The form goes back in the shape in which it came: a JSON text stays a text, an object stays an
  // object.
  if (/submit|preview|usable_coupon/.test(path) && form)
    values.form_data =
      typeof form === 'string' ? JSON.stringify(orderInFull(JSON.parse(form))) : orderInFull(form as Values);
  return values as T;
}
