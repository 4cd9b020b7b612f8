import * as v from 'valibot';
import { answerAdmin, answerOffice, answerShop, type Officer } from './login';
import { orderFor } from './ownOrder';
import { refundsFor } from './refund';
import { goodsOf } from '../mall/goods/goods';
import { OF_OFFICE_SQL } from '../mall/goods/shops';
import { deliveriesOf } from '../mall/deliveries';
import { handoversOf, whyNotHandOver, whyNotToday } from '../mall/orders/handover';
import { orderShownToOthers } from '../mall/orders/order';
import { saleForbids, salesOf } from '../mall/orders/orderPayment';
import { isOrderClosed, linesOf, CLOSED_SQL, type OrderRow } from '../mall/orderRecords';
import { parcelsOfOrder } from '../mall/orders/parcel';
import { row, rows, table } from '../base/database';
import { limitAndOffset } from '../base/paging';
import { saleOf } from '../mall/sale';
import { id, oneOf, paging, text, whole } from '../base/shapes';
import { centsText, dateText } from '@/resources/base/format';
import { saleEntry } from '@/resources/mall/sale';
import {
  officeOrders,
  orderForMall,
  orderForShop,
  TO_SEND,
  type OfficeOrder,
  type OfficeStep,
} from '@/resources/office/order';

/**
 * Whether only some lines of a paid order were sent. Always false for an order with several deliveries: its office
 * stops the deliveries instead of cancelling lines.
 */
export const isSentInPart = ({ id, is_pay, is_send }: OrderRow) =>
  Boolean(is_pay && !is_send && parcelsOfOrder(id).length && !deliveriesOf(id).length);

/** The value of `pay_type` for orders that are paid in cash when the buyer gets them. */
const CASH_ON_DELIVERY = 2;

/**
 * The steps that the office can take with an order now. There are none while the order waits for its sale (`waits`),
 * for example until a group is full.
 */
export function stepsFor(order: OrderRow): Record<OfficeStep, 0 | 1> {
  const { id, sign, status, waits, is_pay, pay_type, is_send, is_confirm, cancel_status, send_type } = order;
  const isOpen = !waits && !isOrderClosed(order) && !cancel_status;
  const wasAnythingSent = Boolean(
    is_send || parcelsOfOrder(id).length || deliveriesOf(id).some((delivery) => delivery.is_send),
  );
  /** To be paid in cash: such an order can be cancelled even after it was sent, until the buyer has received it. */
  const isCashDue = pay_type === CASH_ON_DELIVERY && !is_pay;
  /** `status` is 1 once the order is paid, or will be paid in cash. */
  const isReadyToSend = isOpen && status && !is_send;
  /** Goods that are booked by the day, such as a room: nothing is sent. */
  const isBooking = linesOf(id).some(({ goods }) => goodsOf(goods).type === 'form-goods');
  /** A payment at a counter has no goods, and can be refunded until the after-sales period is over (`is_sale`). */
  const isRefundablePayment = !order.is_sale && salesOf(id).some(({ isOnlyMoney }) => isOnlyMoney);
  /** Orders of the neighbours' group buy: its captain hands them over, so their address can't be changed. */
  const isHandedOverByCaptain = saleEntry(sign)?.orders?.handedOverBy;
  // `is_coerce_cancel`: cancel an order without a request of the buyer, or the rest of it if some goods were sent.
  // `is_confirm_order`: confirm the receipt for the buyer; with cash on delivery, also the payment.
  const steps: Record<OfficeStep, unknown> = {
    is_express_send: isReadyToSend && send_type === 'express',
    is_store_send: isReadyToSend && send_type === 'offline' && !isBooking && !isHandedOverByCaptain,
    is_city_send: isReadyToSend && send_type === 'city',
    is_edit_address: isOpen && !wasAnythingSent && !isHandedOverByCaptain,
    is_coerce_cancel:
      isOpen &&
      !saleForbids(id, 'closeByShop') &&
      (!wasAnythingSent || isSentInPart(order) || (isCashDue && !is_confirm) || isRefundablePayment),
    is_confirm_order: isOpen && is_send && (!is_confirm || isCashDue),
  };
  return Object.fromEntries(Object.entries(steps).map(([step, can]) => [step, can ? 1 : 0])) as Record<
    OfficeStep,
    0 | 1
  >;
}

/**
 * An order as the office sees it. `last_express` is the courier company that the form for the next parcel suggests;
 * lists don't need it.
 */
export function shownToOffice(order: OrderRow, last_express = ''): OfficeOrder {
  const { id, account, freight, total, seller_remark } = order;
  const { plugin_data = {}, detail, ...record } = orderShownToOthers(order);
  const [lastHandover] = handoversOf(id);
  const { clerk = 0, clerk_name = '' } = lastHandover ?? {};
  // `exchange_count`: the order has cost points beside the money. The office sees the points of each line.
  if (plugin_data.exchange_count)
    plugin_data.exchange_list = linesOf(id).map(({ integral }) => ({ value: integral }));
  return {
    ...record,
    mch_id: order.mch,
    plugin_data: saleOf(order.sign).officeFields?.(order, plugin_data) ?? plugin_data,
    seller_remark,
    last_express,
    // Only the buyer can apply for a refund, and open the page of the application.
    detail: detail.map(({ refund, ...line }) => ({
      ...line,
      refund_id: refund?.id ?? 0,
      is_show_apply_refund: false,
    })),
    // Only the buyer can review the goods (`is_show_comment`).
    action_status: { ...stepsFor(order), is_show_comment: 0 },
    nickname: row<{ name: string }>('SELECT name FROM accounts WHERE id = ?', account)!.name,
    clerk: clerk ? { id: clerk, name: clerk_name } : null,
    // 1 would keep clerks from handing the order over at the counter.
    is_recycle: 0,
    // 1: the price includes freight, and pages show how much.
    is_show_express: freight ? 1 : 0,
    have_refund: row('SELECT 1 FROM mall_refunds WHERE order_id = ?', id) ? 1 : 0,
    total_goods_price: centsText(total - freight),
    // Why an order that is ready for pickup can't be handed over today: "2026-12-30起可以使用". Empty for all others.
    why_not: whyNotHandOver(order) ? '' : (whyNotToday(id) ?? ''),
  };
}

/** The courier company of the last parcel that an office has sent. Parcels from buyers (`back`) don't count. */
const lastExpress = (mch: number) =>
  row<{ express: string }>(
    `SELECT express FROM mall_parcels JOIN mall_orders ON mall_orders.id = order_id
     WHERE mall_parcels.back = 0 AND express <> '' AND ${OF_OFFICE_SQL} ORDER BY mall_parcels.id DESC LIMIT 1`,
    mch,
  )?.express ?? '';

/** An order for the page that shows it alone. */
const orderInFull = (user: Officer, id: number) => shownToOffice(orderFor(user, id), lastExpress(user.mch));
answerAdmin(orderForMall, v.object({ order_id: id() }), ({ asked, user }) => ({
  order: orderInFull(user, asked.order_id),
}));
answerShop(orderForShop, v.object({ id: id() }), ({ asked, user }) => ({
  detail: orderInFull(user, asked.id),
}));

/**
 * SQL conditions for the filters of the list, by the filters' ids in `orderStates`. In `cancel_status`, 1 is a closed
 * order, and 2 one that the buyer asks to cancel.
 */
const stateFilters: Record<string, string> = {
  // All orders.
  '-1': '1',
  // To be paid. An order with cash on delivery (`pay_type` 2) is only listed here once the buyer has received it.
  '0': 'is_pay = 0 AND iif(pay_type = 2, is_confirm = 1, status = 0) AND cancel_status = 0',
  // To be sent. Orders that the buyer asks to cancel are here as well, so that the office sees the request before it
  // sends them.
  '1': `(cancel_status = 2 OR
    (status = 1 AND waits = 0 AND is_send = 0 AND is_sale = 0 AND cancel_status = 0))`,
  // To be received.
  '2': 'is_send = 1 AND is_confirm = 0 AND is_sale = 0 AND cancel_status = 0 AND returned = 0',
  // The buyer asks to cancel the order.
  '3': 'cancel_status = 2',
  // Finished.
  '4': '(is_sale = 1 OR (is_confirm = 1 AND is_pay = 1)) AND cancel_status = 0 AND returned = 0',
  // Closed, or completely returned.
  '5': CLOSED_SQL,
};

// The index is for the list of orders to be sent.
table(`CREATE INDEX mall_orders_to_send ON mall_orders (created_at) WHERE ${stateFilters[TO_SEND]};`);

/**
 * SQL condition for orders that the office can send today. All others are picked up, or their next delivery has a later
 * day. Postponed deliveries (`is_delay`) aren't sent.
 */
const canSendTodaySql = () => `send_type IN ('express', 'city') AND coalesce((
  SELECT min(day) FROM mall_deliveries WHERE order_id = mall_orders.id AND is_send = 0 AND is_delay = 0
), '') <= '${dateText(new Date())}'`;

const PAGE_SIZE = 10;
/** A page of an office's orders. They aren't counted, as that would take longer than reading the page. */
function ordersFor(
  { mch }: Officer,
  { num: filter, keyword, date_start, date_end, page }: v.InferOutput<typeof search>,
) {
  // The names of goods are inside of JSON: searching its text first saves parsing most of it.
  const jsonKeyword = JSON.stringify(keyword).slice(1, -1);
  // Among the orders to be sent, those that the buyer asks to cancel come first, then those that can be sent today.
  const urgentFirst = filter === TO_SEND ? `cancel_status DESC, ${canSendTodaySql()} DESC,` : '';
  // `date_end` names a minute, such as "2026-12-24 23:59": orders of all its seconds match.
  const found = rows<OrderRow>(
    `SELECT * FROM mall_orders WHERE ${OF_OFFICE_SQL} AND ${stateFilters[filter]}
       AND created_at >= ? AND created_at <= ? || ':59'
       AND (? = '' OR instr(no, ?) OR instr(name, ?) OR EXISTS (
         SELECT 1 FROM mall_order_lines WHERE order_id = mall_orders.id
           AND instr(goods_info, ?) AND instr(goods_info ->> 'name', ?)
       ))
     ORDER BY ${urgentFirst} created_at DESC, id DESC LIMIT ? OFFSET ?`,
    mch,
    date_start,
    date_end || '9999',
    keyword,
    keyword,
    keyword,
    jsonKeyword,
    keyword,
    ...limitAndOffset({ page, size: PAGE_SIZE }),
  );
  return { list: found.map((order) => shownToOffice(order)) };
}

const search = v.object({
  /** 1: orders. 2: refund requests, for which the app uses the same call. */
  status: whole('没有这类订单', 1, 2),
  /** The id of the chosen filter. */
  num: oneOf(Object.keys(stateFilters), '没有这类订单'),
  keyword: text(50),
  date_start: text(16),
  date_end: text(16),
  page: paging.page,
});
const REFUND_REQUESTS = 2;
// `as never`: the call is declared with the answer for orders, and refund requests have other fields.
answerOffice(officeOrders, search, ({ asked, user }) =>
  asked.status === REFUND_REQUESTS ? (refundsFor(user, asked) as never) : ordersFor(user, asked),
);
