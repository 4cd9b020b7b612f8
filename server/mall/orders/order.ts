import * as v from 'valibot';
import { codesOf } from './ecard';
import { orderServedBy } from './clerks';
import { goodsOf } from '../goods/goods';
import { handoversOf, whyNotHandOver, whyNotToday } from './handover';
import { onOrder, emitOrderEvent } from '../orderEvents';
import { dueOf, saleForbids, paymentInfo, paymentFor } from './orderPayment';
import { saleOf, type OrderFields } from '../sale';
import {
  isOrderClosed,
  linesOf,
  orderedGoods,
  ownOrder,
  CLOSED_SQL,
  pointsLeftIn,
  refundedFor,
  sendCodes,
  sumOf,
  UNPAID_SQL,
  type LineRow,
  type OrderRow,
} from '../orderRecords';
import { closeOrder, receiveOrder } from './orderSteps';
import { lineIdsIn, parcelsOfOrder, type ParcelRow } from './parcel';
import { orderToRead } from './readers';
import { canApplyForRefund, lastRefundOf, shownRefund, stateOf } from './refund';
import { activeRefundOf, type RefundRow } from '../refundRecords';
import { shopOf, wayName } from '../goods/shops';
import { storeOf } from '../goods/store';
import { codeFor, invalidateCode } from '../scene';
import type { AccountRow } from '../../base/accountRecords';
import { answer, Refusal, type RequestContext } from '../../base/answer';
import { row } from '../../base/database';
import { pageOfRows } from '../../base/paging';
import { settings } from '../../base/settings';
import { id, maybe, paging, text, whole } from '../../base/shapes';
import { centsText, timeOf } from '@/resources/base/format';
import type { ClerkOrder } from '@/resources/mall/counter/clerk';
import {
  AFTER_SALES,
  cancelOrder,
  confirmOrder,
  orderDetail,
  orderList,
  payOneOrder,
  pickupCode,
  type OrderInFull,
  type OrderLine,
  type OrderSearch,
  type Parcel,
} from '@/resources/mall/orders/order';
import { parcelsOf } from '@/resources/mall/orders/parcel';
import { causes, type CancelRequest } from '@/resources/mall/orders/refund';

/** The state of an order in words. `isBooked`: its goods are booked by the day. `isPartlySent`: a parcel was sent. */
function statusText(order: OrderRow, isBooked: boolean, isPartlySent: boolean) {
  // `status` 1: the order is in effect, as it is paid, or will be paid in cash. In some sales a paid order only takes
  // effect later, for example once a group is full.
  const { status, is_pay, is_send, is_confirm, cancel_status, send_type } = order;
  if (isOrderClosed(order)) return '已关闭';
  const isCancellationRequested = cancel_status === 2;
  if (isCancellationRequested) return '退款待审核';
  if (!status) return is_pay ? '已付款' : '待付款';
  // A received order is unpaid as long as the shop hasn't noted the cash that was paid on delivery.
  if (is_confirm) return is_pay ? '已完成' : '货款待确认';
  if (is_send) return '待收货';
  if (send_type === 'offline') return isBooked ? '待使用' : '待自提';
  if (isBooked) return '待上门';
  return isPartlySent ? '部分发货' : '待发货';
}

/** A line of an order as its buyer sees it. */
function lineForBuyer(order: OrderRow, line: LineRow): OrderLine {
  const info = orderedGoods(line);
  const { type, name, cover: cover_pic } = goodsOf(line.goods);
  const refund = lastRefundOf(line.id);
  return {
    id: line.id,
    goods_info: info,
    goods_type: type,
    num: line.num,
    attr_list: info.attr_list,
    total_price: centsText(line.paid),
    total_original_price: centsText(line.cost),
    form_id: line.form_id,
    form_data: JSON.parse(line.form_data),
    is_show_apply_refund: !activeRefundOf(line.id) && canApplyForRefund(order, line, type),
    ...(refund && { refund: { id: refund.id, status_text: stateOf(refund)[0] } }),
    goods: { goodsWarehouse: { name, cover_pic } },
  };
}

/** A parcel as pages show it; `lines` are all lines of its order. */
export function shownParcel({ id, ...parcel }: ParcelRow, lines: OrderLine[]): Parcel {
  const linesInParcel = lineIdsIn(id).map((lineId) => lines.find((line) => line.id === lineId)!);
  return {
    id,
    send_type: parcel.send_type,
    express: parcel.express,
    express_no: parcel.express_no,
    customer_name: parcel.customer_name,
    code: parcel.code,
    merchant_remark: parcel.remark,
    express_content: parcel.content,
    // The rider's name and phone number.
    city_name: parcel.city_name,
    city_mobile: parcel.city_mobile,
    goods_num: linesInParcel.reduce((sum, { num }) => sum + num, 0),
    expressRelation: linesInParcel.map((orderDetail) => ({ orderDetail })),
  };
}

/** The sale's fields of an order: as the sale computes them now, or else as the order has stored them. */
const saleFieldsOf = (order: OrderRow): OrderFields =>
  saleOf(order.sign).orderFields?.(order) ?? JSON.parse(order.plugin_data);

/** Cents that the buyer gets back by cancelling the order; for a cancelled one, the cents refunded. */
function refundOnCancel({ id, is_pay, cancel_status, total }: OrderRow, lines: LineRow[]) {
  if (!is_pay) return 0;
  // `gone_paid`: the cents already refunded for single pieces.
  return cancel_status === 1 ? refundedFor(id) : total - sumOf(lines, ({ gone_paid }) => gone_paid);
}

/** An order as its buyer sees it. */
export function orderShownToBuyer(order: OrderRow): OrderInFull {
  const { id, mch, send_type, is_pay, is_confirm, cancel_status } = order;
  const lines = linesOf(id);
  const detail = lines.map((line) => lineForBuyer(order, line));
  const detailExpress = parcelsOfOrder(id).map((parcel) => shownParcel(parcel, detail));
  // An order can have codes (`ecard`) beside goods that are sent. Then its type is that of the goods that are sent.
  const { goods_type: type } = detail.find(({ goods_type }) => goods_type !== 'ecard') ?? detail[0]!;
  // The sale can replace the state and the type of the order.
  const {
    composition_list = [],
    exchange_code,
    status_text,
    goods_type = type,
    ...plugin_data
  } = saleFieldsOf(order);
  const isBooked = type === 'form-goods';
  const [firstParcel] = detailExpress;
  const canReview =
    is_confirm && is_pay && !order.commented && !isOrderClosed(order) && !saleForbids(id, 'reviews');
  return {
    id,
    order_no: order.no,
    created_at: order.created_at,
    status: order.status,
    status_text: status_text ?? statusText(order, isBooked, detailExpress.length > 0),
    // Above 1: the order is closed.
    new_status: isOrderClosed(order) ? 2 : 0,
    is_pay,
    pay_type: order.pay_type,
    send_type: sendCodes[send_type],
    send_type_text: send_type ? wayName(send_type, type) : '自动发货',
    is_show_send_type: 1,
    is_send: order.is_send,
    is_confirm,
    is_sale: order.is_sale,
    cancel_status,
    action_status: { is_show_comment: canReview ? 1 : 0 },
    sign: order.sign,
    goods_type,
    plugin_data,
    composition_list,
    exchange_code,
    total_goods_original_price: centsText(order.original),
    express_price: centsText(order.freight),
    member_deduction_price_count: centsText(order.member),
    integral_deduction_price: centsText(order.points),
    coupon_discount_price: centsText(order.coupon),
    full_reduce_price: centsText(order.reduced),
    // The shop's own change of the price.
    back_price: centsText(order.back),
    // For an unpaid order: the amount that is still to be paid.
    total_pay_price: centsText(order.is_pay ? order.total : dueOf(order)),
    rest_auto_cancel_time: Math.max(
      0,
      Math.ceil((timeOf(order.created_at) + settings.orderClose - Date.now()) / 1000),
    ),
    name: order.name,
    mobile: order.mobile,
    address: order.address,
    store: storeOf(order.store),
    // The rider's name and phone number.
    city_name: firstParcel?.city_name ?? '',
    city_mobile: firstParcel?.city_mobile ?? '',
    delivery_config: { explain: '' },
    remark: order.remark,
    platform: shopOf(mch).name,
    // `customization_status` 1: the buyer has filled in a form of the goods, which the button `btn_name` shows.
    btn_name: '查看填写的信息',
    customization_status: isBooked && lines.some(({ form_id }) => form_id) ? 1 : 0,
    type_data: { ecard: codesOf(id) },
    order_form: JSON.parse(order.order_form),
    detail,
    detailExpress,
    detailExpressRelation: detailExpress.flatMap((parcel) =>
      parcel.expressRelation.map(({ orderDetail }) => ({
        order_detail_id: orderDetail!.id,
        order_detail_express_id: parcel.id,
      })),
    ),
    refund_points: pointsLeftIn(order, lines),
    refund_price_text: centsText(refundOnCancel(order, lines)),
    cause_list: causes,
    cancel_data: {
      cause: '',
      remark: '',
      mobile: '',
      image_list: [],
      merchant_remark: '',
      ...(JSON.parse(order.cancel_data) as Partial<CancelRequest>),
    },
  };
}

/**
 * An order as people other than its buyer see it: without codes and gift numbers, which anyone who knows them can use.
 */
export function orderShownToOthers(order: OrderRow): OrderInFull {
  const record = orderShownToBuyer(order);
  return {
    ...record,
    type_data: { ecard: [] },
    exchange_code: undefined,
    plugin_data: { ...record.plugin_data, gift_id: undefined },
  };
}

/**
 * The `clerk_id` of orders that were handed over without a clerk, such as by the simulated office. 0: not handed over.
 */
const NO_CLERK = 1e9;

/** An order as the clerks of its store see it, with its handovers. */
export function orderShownToClerk(order: OrderRow): ClerkOrder {
  const handovers = handoversOf(order.id);
  const record = orderShownToOthers(order);
  return {
    ...record,
    // Clerks don't need the buyer's address.
    address: '',
    clerk_id: order.is_send ? (handovers[0]?.clerk ?? NO_CLERK) : 0,
    // Not empty if the buyer asks to cancel the order (2).
    refund: order.cancel_status === 2 ? record.status_text : '',
    why_not: whyNotHandOver(order) ?? whyNotToday(order.id) ?? '',
    clerk_history: handovers.map(({ id, clerk_name, store_name, remark, number, at }) => ({
      id,
      clerk_name,
      store_name,
      remark,
      number,
      created_at: at,
    })),
  };
}

/**
 * The conditions in SQL for the tabs of the order list; the app asks for a tab by its position, as `status`. One more
 * tab, `AFTER_SALES`, has refund applications in place of orders.
 */
const tabConditions = [
  // All.
  '1',
  // To pay.
  UNPAID_SQL,
  // To send. Orders for pickup are in this tab only while their goods aren't ready for pickup yet (`waits` 1), as in
  // the neighbours' group buy. Orders without a way of delivery ('') have nothing to send, such as gifts, whose
  // receivers order the delivery.
  `status = 1 AND is_send = 0 AND (send_type NOT IN ('offline', '') OR (send_type = 'offline' AND waits))
   AND NOT ${CLOSED_SQL}`,
  // To receive, or to pick up.
  `status = 1 AND is_confirm = 0 AND (is_send = 1 OR (send_type = 'offline' AND NOT waits))
   AND NOT ${CLOSED_SQL}`,
  // Done. Gifts are completed (`is_sale`) without being received by their giver.
  `(is_confirm = 1 OR is_sale = 1) AND NOT ${CLOSED_SQL}`,
];

/** The number of a user's orders in a tab. */
export const countOrders = (status: number, account: number) =>
  row<{ count: number }>(
    `SELECT count(*) AS count FROM mall_orders WHERE account = ? AND ${tabConditions[status]}`,
    account,
  )!.count;

/** The condition in SQL for a search among orders, and its values. */
function searchCondition({ keyword, start, end }: Required<OrderSearch>) {
  const where = `(? = '' OR instr(no, ?) OR instr(mall_orders.name, ?) OR EXISTS (
      SELECT 1 FROM mall_order_lines WHERE order_id = mall_orders.id AND instr(goods_info ->> 'name', ?)
    )) AND created_at >= ? AND substr(created_at, 1, 10) <= ?`;
  const lastDay = end || '9999';
  return { where, values: [...Array<string>(4).fill(keyword), start, lastDay] };
}

const listQuery = v.object({
  status: whole('没有这类订单', 0, AFTER_SALES),
  ...paging,
  keyword: maybe(text(50)),
  start: maybe(text(10)),
  end: maybe(text(10)),
});

answer(orderList, listQuery, ({ asked: { status, page, size, ...search }, user }) => {
  const { where, values } = searchCondition(search);
  const condition = `account = ? AND ${where}`;
  /** One page of the rows that `sql` finds; `shownAs` converts a row into what the app shows. */
  const paged = <T>(sql: string, shownAs: (found: T) => unknown) => {
    const { list, total, lastPage } = pageOfRows<T>({ page, size }, sql, user.id, ...values);
    return {
      // The call is declared for orders, but the tab `AFTER_SALES` gets applications: hence the cast.
      list: list.map(shownAs) as never[],
      pagination: { page_count: lastPage, totalCount: total, pageSize: size },
    };
  };
  if (status === AFTER_SALES)
    return paged<RefundRow>(
      `SELECT mall_refunds.* FROM mall_refunds JOIN mall_orders ON mall_orders.id = order_id
       WHERE ${condition} ORDER BY asked_at DESC, mall_refunds.id DESC`,
      shownRefund,
    );
  return paged<OrderRow>(
    `SELECT * FROM mall_orders WHERE ${condition} AND ${tabConditions[status]} ORDER BY created_at DESC, id DESC`,
    orderShownToBuyer,
  );
});

const byId = v.object({ id: id() });
// With `action_type` 1, a clerk loads the order to hand it over; else its buyer does.
answer(
  orderDetail,
  v.object({ id: id(), action_type: maybe(id()) }),
  ({ asked: { id, action_type }, user }) => ({
    detail:
      action_type === 1 ? orderShownToClerk(orderServedBy(user, id)) : orderShownToBuyer(ownOrder(user, id)),
  }),
);

answer(parcelsOf, v.object({ order_id: id() }), ({ asked, user }) => ({
  order: orderShownToOthers(orderToRead(user, asked.order_id)),
}));

answer(payOneOrder, byId, ({ asked, user }) => {
  const order = ownOrder(user, asked.id);
  const { id, status, is_pay, pay_type, cancel_status } = order;
  if (cancel_status) throw new Refusal('订单已关闭');
  // `pay_type` 2: the buyer pays in cash on delivery.
  if (status || is_pay || pay_type === 2) throw new Refusal('订单已支付');
  return paymentInfo(paymentFor(user.id, [id], dueOf(order)).id, [order]);
});

answer(cancelOrder, byId, ({ asked, user }) => {
  const { id, cancel_status } = ownOrder(user, asked.id);
  // The order may be cancelled already, by a request whose answer was lost: a repeated one isn't refused.
  if (!closeOrder(id, '已取消') && cancel_status !== 1) throw new Refusal('订单已支付，无法取消');
});

answer(confirmOrder, byId, ({ asked, user }) => receiveOrder(ownOrder(user, asked.id)));

/** The page on which a clerk hands an order over. It opens when the clerk scans the code that the buyer shows. */
const handoverPage = (id: number) => ({ path: 'pages/order/clerk/clerk', data: { id } });

// The buyer's code becomes invalid if the buyer asks to cancel the order, or the shop sends it after all. It stays
// valid after the handover: a clerk who scans it again sees when and by whom the order was handed over.
const dropCode = ({ id }: Pick<OrderRow, 'id'>) => void invalidateCode(handoverPage(id));
onOrder('callOff', dropCode);
onOrder('toSend', (order) => {
  const isForPickup = order.send_type === 'offline';
  if (!isForPickup) dropCode(order);
});

/** The picture of the code that the buyer shows at the counter to get the order. */
export function showCode({ asked, user, root }: RequestContext<AccountRow> & { asked: { id: number } }) {
  const order = ownOrder(user, asked.id);
  const reason = whyNotHandOver(order);
  if (reason) throw new Refusal(reason);
  // Lets the simulated office hand the order over.
  emitOrderEvent('codeShown', order.id);
  return { file_path: codeFor(root, handoverPage(order.id)) };
}
answer(pickupCode, byId, showCode);
