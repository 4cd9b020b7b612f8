import { mall } from '../../base/call';
import type { Tone } from '../../base/status';
import type { FormEntry } from '../pages/form';
import { bookedText, type BookedFor } from '../goods/bookedDays';
import { kindOf, type GoodsType, type MallPage } from '../goods/goods';
import type { CallOff, RefundRecord } from './refund';
import { saleEntry } from '../sale';
import type { StoreRecord } from '../goods/store';
import { sentText } from '../../base/format';
import { goodsInShort } from '../../base/goodsInShort';

/** Money travels as text with two decimals, in yuan. */
type Yuan = string;

/** The day for which something is booked. */
interface Booked {
  select_date?: { day?: string };
}

/** Some goods as they were ordered. What some servers leave out here, the line says. */
export interface OrderedGoods {
  name?: string;
  pic_url: string;
  page_url: string;
  attr_list?: { attr_group_name: string; attr_name: string }[];
  goods_attr: { id?: number; name: string; cover_pic: string; pic_url: string; select_date?: BookedFor };
  num?: number;
  /** What a piece cost. */
  price?: Yuan;
  /** What was paid beside the money: "100积分". */
  custom_currency?: string[];
}

/** A line of an order. */
export interface OrderLine {
  id: number;
  select_date?: BookedFor;
  /** Some lists name just the `goods`. */
  goods_info?: OrderedGoods;
  goods_type: GoodsType;
  num: number;
  total_price: Yuan;
  total_original_price: Yuan;
  attr_list: OrderedGoods['attr_list'];
  /** The form that it was ordered with; 0 for none. */
  form_id: number;
  form_data: FormEntry[];
  /** Money can be asked back for it, or another piece. */
  is_show_apply_refund: boolean;
  /** Its application, once there is one. */
  refund?: Pick<RefundRecord, 'id' | 'status_text'>;
  /** The goods as they are today. */
  goods?: { goodsWarehouse: { name: string; cover_pic: string } };
}

/** Some lines of an order on their way. */
export interface Parcel {
  id: number;
  /**
   * 1: by a company that tells where it is. 2: in another way, which `express_content` describes; in town, by a rider of
   * the shop's own.
   */
  send_type: 1 | 2;
  express: string;
  express_no: string;
  /** By which the company knows the sender, where it asks for that. */
  customer_name: string;
  code: string;
  merchant_remark: string;
  /** The same in a merchant's office. */
  words?: string;
  express_content: string;
  /** The rider who brings it. */
  city_name: string;
  city_mobile: string;
  goods_num: number;
  /** Its lines; offices may read just their numbers. */
  expressRelation: { orderDetail?: OrderLine; order_detail_id?: number }[];
}

/** What sales add to their orders; each declares its own. */
export interface SaleOfOrder {
  /** An amount in a second currency, and the name of that. */
  exchange_count?: number | null;
  /** The part of it that each line has. */
  exchange_list?: { value: number }[];
  price_name?: string;
  /** In yuan; below 0 it is a surcharge. */
  discount_list?: { id: number; label: string; value: number }[];
}

/** What somebody has ordered of one shop. Where it is booked as a whole, its lines don't say the day. */
export interface MallOrder extends Booked {
  id: number;
  order_no: string;
  created_at: string;
  /** 1: it is in effect, by being paid or accepted. */
  status: 0 | 1;
  /** The server's word for how it stands. */
  status_text: string;
  /** Above 1 it is closed. */
  new_status: number;
  is_pay: 0 | 1;
  /** 1: online. 2: at the door. 3: from the balance. 4: in cash. 5: by a card reader. */
  pay_type: 1 | 2 | 3 | 4 | 5;
  /** 0: by post. 1: picked up at a store. 2: by a rider. */
  send_type: 0 | 1 | 2;
  send_type_text: string;
  is_show_send_type: 0 | 1;
  /** 1: all of it is sent, or handed over. */
  is_send: 0 | 1;
  is_confirm: 0 | 1;
  /** 1: nothing can be given back any more. */
  is_sale: 0 | 1;
  /** 1: called off. 2: the buyer asks for it, and the shop hasn't answered yet. */
  cancel_status: 0 | 1 | 2;
  action_status: { is_show_comment: 0 | 1 };
  /** The sale that it was ordered in; empty for ordinary goods. */
  sign: string;
  goods_type: GoodsType | 'scan_code_pay';
  plugin_data: SaleOfOrder;
  /** Offices may be told the second instead. */
  total_goods_original_price?: Yuan;
  total_goods_price?: Yuan;
  express_price: Yuan;
  member_deduction_price_count: Yuan;
  integral_deduction_price: Yuan;
  coupon_discount_price: Yuan;
  full_reduce_price: Yuan;
  /** By how much the shop has changed the price: above 0 it is less. */
  back_price: Yuan;
  total_pay_price: Yuan;
  /** Seconds until it is closed unless it is paid. */
  rest_auto_cancel_time: number;
  name: string;
  mobile: string;
  address: string;
  store?: Pick<StoreRecord, 'id' | 'name' | 'address' | 'mobile' | 'latitude' | 'longitude'>;
  city_name: string;
  city_mobile: string;
  delivery_config?: { explain: string };
  remark: string;
  /** The shop; or the app that it was ordered with. */
  platform: string;
  /** 1: it has a form behind the button `btn_name`. */
  customization_status: 0 | 1;
  btn_name: string;
  /** Codes that were bought, each as its pairs: a number, a password. */
  type_data?: { ecard?: { key: string; value: string }[][] };
  order_form?: FormEntry[];
  detail: OrderLine[];
  detailExpress: Parcel[];
  /** Not empty once a line is in a parcel. */
  detailExpressRelation: { order_detail_id: number; order_detail_express_id: number }[];
}

/** An order by itself also says what can be asked back of it. */
export interface OrderInFull extends MallOrder {
  /** What comes back when all of it is called off; without it, what was paid. */
  refund_price_text?: Yuan;
  refund_points?: number;
  cause_list?: string[];
  /** What the shop is asked, or has refused with `merchant_remark`; nothing where nobody has asked. */
  cancel_data?: Partial<CallOff> & { merchant_remark?: string };
}

export const isClosed = ({ new_status }: Pick<MallOrder, 'new_status'>) => new_status > 1;

/** Where the money of a refund is: nobody hands cash back. */
export const backText = ({ pay_type }: Pick<MallOrder, 'pay_type'>) =>
  pay_type === 2 ? '款项已退到您的账户余额' : '款项已按原支付方式退回';
/** The same before it is there. */
export const toComeBackText = ({ pay_type }: Pick<MallOrder, 'pay_type'>) =>
  pay_type === 2 ? '款项将退到您的账户余额' : '款项将按原支付方式退回';

/** The buyer has it, and the shop has still to hear that it was paid for at the door. */
export const isCashOpen = ({ is_confirm, is_pay, pay_type }: MallOrder) =>
  Boolean(is_confirm && !is_pay && pay_type === 2);

/** It is paid at the counter, and nobody has said yet that it is. */
export const isToPay = ({
  is_pay,
  pay_type,
  cancel_status,
}: Pick<MallOrder, 'is_pay' | 'pay_type' | 'cancel_status'>) => !is_pay && pay_type === 2 && !cancel_status;

const payTypes = { 1: '线上支付', 2: '货到付款', 3: '余额支付', 4: '现金', 5: 'pos机' };

/** How an order is paid; what is picked up doesn't come to the door. */
export const payName = ({ pay_type, send_type }: Pick<MallOrder, 'pay_type' | 'send_type'>) =>
  pay_type === 2 && send_type === 1 ? '到店付款' : payTypes[pay_type];

/** How far an order is that comes several times. */
export const deliveriesOf = (order: MallOrder) => saleEntry(order.sign)?.orders?.deliveries?.(order);

/** What is said of something that isn't in effect yet: some sales wait for their money, and then for more. */
export const textBefore = (order: Pick<MallOrder, 'sign' | 'is_pay'>) =>
  saleEntry(order.sign)?.orders?.waits?.(order) ?? '';

/** What was paid for all of it, or is to be: "200积分+￥49.00" */
export const totalText = ({ plugin_data: { exchange_count, price_name }, total_pay_price }: MallOrder) =>
  `${exchange_count ? `${exchange_count}${price_name}+` : ''}￥${sentText(total_pay_price)}`;

/** Who has sold it, where that is told. */
export const sellerOf = ({ platform }: Partial<Pick<MallOrder, 'platform'>>) =>
  platform === 'wxapp' ? undefined : platform;

/** How an order stands, in a word and in colour; an unpaid one says it by its buttons. */
export function orderLook(order: MallOrder): { text: string; tone: Tone } {
  const { status, is_pay, is_confirm, is_sale, send_type, status_text } = order;
  if (isClosed(order))
    return { text: saleEntry(order.sign)?.orders?.closed?.(order) || '已关闭', tone: 'ended' };
  if (!status) return { text: textBefore(order), tone: 'waiting' };
  const isMoving = order.is_send || (send_type !== 1 && deliveriesOf(order)?.sent);
  return {
    text: status_text,
    tone: (is_confirm && is_pay) || is_sale ? 'done' : isMoving ? 'moving' : 'waiting',
  };
}

/** What its buyer can do with an order in a list. */
export type OrderStep = '取消' | '付款' | '核销码' | '物流' | '确认收货' | '评价';

/** The steps that are open, in the order of their buttons. */
export function orderSteps(order: MallOrder): OrderStep[] {
  const { status, is_pay, pay_type, is_send, is_confirm, cancel_status, send_type, sign } = order;
  const atDoor = pay_type === 2;
  const inEffect = Boolean(status && (is_pay || atDoor));
  const follows = inEffect && !is_confirm && (atDoor || !saleEntry(sign)?.orders?.handedOverBy);
  const open: Record<OrderStep, unknown> = {
    取消: !atDoor && !is_pay && !cancel_status,
    付款: !atDoor && !is_pay && !cancel_status,
    核销码:
      inEffect &&
      send_type === 1 &&
      !is_confirm &&
      !(atDoor && cancel_status) &&
      !saleEntry(sign)?.orders?.isToCome?.(order),
    物流: follows && trackingOf(order),
    确认收货: follows && (deliveriesOf(order)?.hasArrived ?? is_send),
    评价: status && order.action_status.is_show_comment,
  };
  return isClosed(order) ? [] : (Object.keys(open) as OrderStep[]).filter((step) => open[step]);
}

/** Where a page is, and what it is given. */
export type Way = [page: string, values: Record<string, string | number>];

/** The first of what is inside stands for a parcel. */
export const parcelPicture = ({ expressRelation: [first] }: Parcel) =>
  goodsShown(first?.orderDetail ?? {}).picture;

/** A parcel's trace. */
export const traceOf = (parcel: Parcel): Way => [
  'pages/order/express-detail/express-detail',
  {
    express: parcel.express,
    customer_name: parcel.customer_name,
    express_no: parcel.express_no,
    cover_pic: parcelPicture(parcel),
  },
];

/** Where a rider is, as delivery companies tell it; of a shop's own riders nobody knows. */
export const riderMap = ({ id, send_type }: Pick<Parcel, 'id' | 'send_type'>): Way | undefined =>
  send_type === 1 ? ['pages/order/city-map/city-map', { express_id: id }] : undefined;

/** What was filled in when it was ordered. */
export const formOf = ({ detail }: Pick<MallOrder, 'detail'>): Way => [
  'plugins/diy/detail/detail',
  { order_detail_id: detail[0]!.id },
];

/** Where one sees how far an order has come; nothing before there is a parcel. */
export function trackingOf({ id, is_send, send_type, detailExpress: parcels }: MallOrder): Way | undefined {
  const [parcel] = parcels;
  if (!parcel) return;
  const tells = is_send && parcels.length === 1 && parcel.send_type === 1;
  if (!tells) return ['pages/order/express-list/express-list', { order_id: id }];
  return send_type === 2 ? riderMap(parcel) : traceOf(parcel);
}

/** Nothing of it is on its way, or all is. */
const isWhole = (order: MallOrder) => deliveriesOf(order)?.isWhole ?? true;

/** The money for all of it can be asked back: nothing has left the shop. */
export function canCallOff(order: MallOrder) {
  const { isFinal, isSettled } = saleEntry(order.sign)?.orders ?? {};
  return (
    Boolean(order.is_pay || order.pay_type === 2) &&
    !order.is_send &&
    order.status === 1 &&
    !order.detailExpressRelation.length &&
    order.cancel_status !== 1 &&
    isWhole(order) &&
    !isFinal &&
    !isSettled?.(order)
  );
}

/** The numbers of the lines in a parcel. */
export const linesIn = ({ expressRelation }: Pick<Parcel, 'expressRelation'>) =>
  expressRelation.flatMap(({ orderDetail, order_detail_id = orderDetail?.id }) => order_detail_id || []);

/** The lines that haven't left where others have: codes need no parcel. */
export function leftBehind({ detail, detailExpress }: MallOrder) {
  const sent = new Set(detailExpress.flatMap(linesIn));
  return sent.size ? detail.filter(({ id, goods_type }) => !sent.has(id) && goods_type !== 'ecard') : [];
}

/** What can be done for a line that has come: to apply, or to see the application. */
export function afterSalesFor(order: MallOrder, line: OrderLine | undefined) {
  if (!order.is_send || !line) return;
  if (line.is_show_apply_refund && order.goods_type !== 'ecard' && isWhole(order)) return 'apply';
  return line.refund && 'details';
}

/** What whoever would call an order off reads once its goods can go back one by one. */
export const sentNote = (order: MallOrder) =>
  order.detail.some((line) => afterSalesFor(order, line) === 'apply')
    ? '商品已发货，请在订单里申请售后'
    : undefined;

/** All that may tell what a line is. */
export type ToldLine = Partial<
  Pick<OrderLine, 'goods_info' | 'goods' | 'attr_list' | 'num' | 'total_price' | 'select_date'>
>;

/** What `<app-order-goods-info>` shows of a line; `day` is that of its order. */
export function goodsShown({ goods_info, goods, ...line }: ToldLine, day?: string) {
  const { goods_attr, custom_currency = [], ...info }: Partial<OrderedGoods> = goods_info ?? {};
  const { name, cover_pic } = goods?.goodsWarehouse ?? {};
  const num = info.num ?? line.num;
  const price = info.price || (num === 1 ? line.total_price : undefined);
  const inMoney = Number(price) ? [`${price}元`] : [];
  return {
    name: info.name || goods_attr?.name || name || '',
    picture: goods_attr?.pic_url || info.pic_url || goods_attr?.cover_pic || cover_pic || '',
    options: kindOf({ attr_list: info.attr_list ?? line.attr_list }),
    pieces: num ? `×${num}` : '',
    price: custom_currency.length
      ? [...custom_currency, ...inMoney].join('+')
      : price && `¥${sentText(price)}`,
    // Not all servers tell what one of several pieces cost.
    sum: price || !line.total_price ? undefined : `¥${sentText(line.total_price)}`,
    day: bookedText(goods_attr?.select_date) || bookedText(line.select_date) || day,
  };
}

/** "彩虹风筝等3件" */
export const orderedText = ({ detail }: { detail: OrderLine[] }) =>
  goodsInShort(
    detail.map((line) => ({ name: goodsShown(line).name, num: line.goods_info?.num ?? line.num })),
  );

/** The tabs of the list, by the number that the server knows them by. */
export const orderTabs = ['全部', '待付款', '待发货', '待收货', '已完成', '售后'];
export const AFTER_SALES = orderTabs.indexOf('售后');

export interface OrderSearch {
  /** A number, some goods or a receiver. */
  keyword?: string;
  /** Days: "2026-12-24" */
  start?: string;
  end?: string;
}

/** How a search reads where it was asked for: "2026-12-01至2026-12-24,草莓" */
export const searchText = ({ keyword, start, end }: OrderSearch) =>
  [[start, end].filter(Boolean).join('至'), keyword].filter(Boolean).join(',');

interface OrdersAsked extends OrderSearch {
  /** A tab's number. */
  status: number;
  page: number;
  size?: number;
}
/** The caller's, newest first. */
export const orderList = mall<OrdersAsked, MallPage<MallOrder>>('order.list', {
  method: 'GET',
});
/** The same for what was asked back. */
export const refundList = mall<OrdersAsked, MallPage<RefundRecord> & { pagination: { totalCount: number } }>(
  'order.list',
  { method: 'GET', like: 'order.refunds' },
);

/** One order, by itself; some sales have a call of their own for theirs. `action_type` 1 is for who hands it over. */
export const detailOf = (sale?: string) =>
  mall<{ id: number | string; action_type?: 1 }, { detail: OrderInFull }>(
    saleEntry(sale)?.calls?.detail ?? 'order.detail',
    {
      method: 'GET',
      like: 'order.detail',
      gone: { detail: '订单不存在' },
    },
  );
export const orderDetail = detailOf();

/** Opens a payment for one order that isn't paid yet; `result_page_url` as for any payment. */
export const payOneOrder = mall<{ id: number }, { id: number; result_page_url?: string }>(
  'order.list_pay_data',
  // It is paid later.
  { changes: false },
);

export const cancelOrder = mall<{ id: number }>('order.cancel', { method: 'GET', changes: true });
export const confirmOrder = mall<{ id: number }>('order.confirm', { method: 'GET', changes: true });

/** A picture of the code for which the store hands an order over. */
export const pickupCode = mall<{ id: number }, { file_path: string }>('order.clerk_qr_code', {
  method: 'GET',
});

/** How the codes of an order are used, as rich text. */
export const ecardGuide = mall<{ order_id: number }, { content: string }>('ecard.index', { method: 'GET' });
