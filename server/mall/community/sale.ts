import * as v from 'valibot';
import { GROUP_OPEN, findActivity, groupIn, statusOf, whyNotNow } from './activities';
import { switchedOffSql } from './activityGoods';
import { captainOf } from './groupCaptains';
import { isInActivityCart, takeFromActivityCart } from './cart';
import { groupOfOrder, groupMeetsMinimum } from './course';
import { sell } from '../orders/checkout';
import { onOrder } from '../orderEvents';
import type { OrderRow } from '../orderRecords';
import { acceptCancellation } from '../orders/orderSteps';
import { join } from '../plugins';
import { ALL_DISCOUNTS, type Buyer, type Sold } from '../sale';
import { Refusal } from '../../base/answer';
import { insert, row, run } from '../../base/database';
import { id, list, maybe, text } from '../../base/shapes';

/**
 * The sale of the neighbours' group buy: its rules for prices, stock and orders. An activity offers some goods for some
 * days, and each captain gathers a group of buyers in it.
 */
const sign = 'community';

/**
 * The group-buy fields of an order form: the activity, the captain, the buyer's phone, and the form's lines. Each line
 * of the order has the same index as its line in `goods_list`, where `cart_id` is 0 if the goods don't come from the
 * cart.
 */
const entryFields = v.object({
  activity_id: maybe(id()),
  middleman_id: maybe(id()),
  // A longer text is no phone number: it counts as missing, and the checkout asks for one.
  mobile: v.fallback(maybe(text(20)), ''),
  goods_list: maybe(list(v.object({ cart_id: maybe(id()) }))),
});
const readEntry = (buyer: Buyer) => v.parse(entryFields, buyer.entry ?? {});

/**
 * The price in cents and the stock of a kind of goods in an activity; undefined if the captain's group can't buy it.
 */
function kindIn(activity: number, attr: number, captain = 0) {
  return row<{ price: number; pieces: number }>(
    `SELECT kinds.price, pieces FROM mall_activity_kinds AS kinds JOIN mall_attrs ON mall_attrs.id = attr
       JOIN mall_activity_goods AS offered ON offered.activity = kinds.activity AND offered.goods = mall_attrs.goods
     WHERE kinds.activity = ? AND attr = ? AND NOT ${switchedOffSql(captain)}`,
    activity,
    attr,
  );
}

/** Why the buyer can't order these lines now, as a message; undefined if they can. */
function whyNot(sold: Sold) {
  const { activity_id, middleman_id, goods_list } = readEntry(sold);
  const whyClosed = whyNotNow(findActivity(activity_id));
  if (whyClosed) return whyClosed;
  if (!captainOf(middleman_id)) return '请选择团长';
  const missing = sold.lines.find(({ attr }) => !kindIn(activity_id, attr.id, middleman_id));
  if (missing) return `${missing.goods.name}：已不在活动中`;
  const hasCartChanged = goods_list.some(({ cart_id }, index) => {
    const { attr, num } = sold.lines[index]!;
    const line = { id: cart_id, activity: activity_id, attr: attr.id, num };
    return cart_id && !isInActivityCart(sold.user.id, line);
  });
  if (hasCartChanged) return '购物车有变动，请查看购物车或订单';
}

/**
 * The state of an order as its page shows it; undefined for unpaid and cancelled ones, which have the usual text.
 * `waits` is 1 until the goods have arrived at the captain's pickup point.
 */
function stateOf({ id, waits, status, is_confirm, cancel_status }: OrderRow) {
  if (!status || cancel_status) return;
  if (is_confirm) return '已提货';
  if (!waits) return '待提货';
  const { activity, captain } = groupOfOrder(id);
  // An open group has no result yet: its present orders are counted. Any other group has succeeded, as the orders of
  // failed groups are cancelled.
  const hasEnoughOrders =
    groupIn(activity, captain).status !== GROUP_OPEN || groupMeetsMinimum(findActivity(activity), captain);
  return hasEnoughOrders ? '待发货' : '待成团';
}

const activityOf = (order: OrderRow) => findActivity(groupOfOrder(order.id).activity);

join({
  sale: {
    sign,
    // The link leaves out the activity, which may have ended when the buyer opens it: the page finds the current one.
    pageOf(goods, _shop, entry) {
      const { middleman_id } = readEntry({ entry });
      const captain = middleman_id ? `&middleman_id=${middleman_id}` : '';
      return `/plugins/community/goods/goods?goods_id=${goods}${captain}`;
    },
    // Of the usual discounts, only coupons and points apply. Buyers can't pay in cash on pickup.
    allowedDiscounts: { ...ALL_DISCOUNTS, member: false, card: false, reduction: false, atDoor: false },
    offer(wanted, buyer) {
      const { activity_id, middleman_id } = readEntry(buyer);
      return wanted.map(({ attr, num }) => {
        const kind = kindIn(activity_id, attr, middleman_id);
        return kind && { cents: kind.price * num, left: kind.pieces };
      });
    },
    whyNot,
    // The activity has its own discounts for large orders.
    reduction: (sold) => JSON.parse(findActivity(readEntry(sold).activity_id).steps),
    delivery(sold) {
      const { middleman_id, mobile } = readEntry(sold);
      // The group-buy page has already asked for the phone number: the checkout shows no form (`asks`).
      const to = { name: sold.user.name, mobile };
      return { ways: ['offline'], stores: [captainOf(middleman_id)!.store], freight: 0, asks: false, to };
    },
    stock: {
      // `reserve` takes the pieces, as it knows the order's activity.
      take() {},
      giveBack({ order_id, attr }, num) {
        run(
          'UPDATE mall_activity_kinds SET pieces = pieces + ? WHERE activity = ? AND attr = ?',
          num,
          groupOfOrder(order_id).activity,
          attr,
        );
      },
    },
    reserve({ user, lines, entry }, order) {
      const { activity_id: activity, middleman_id: captain, goods_list } = readEntry({ entry });
      lines.forEach(({ goods, attr, num }, index) => {
        const sql = `UPDATE mall_activity_kinds SET pieces = pieces - ? WHERE activity = ? AND attr = ? AND pieces >= ?`;
        if (!run(sql, num, activity, attr.id, num).changes) throw new Refusal(`${goods.name}：库存不足`);
        // Does nothing if the goods don't come from the cart.
        takeFromActivityCart(user.id, goods_list[index]!.cart_id, num);
      });
      insert('mall_activity_orders', { order_id: order, activity, captain });
    },
    whyNotPay: (order) => whyNotNow(activityOf(order)),
    // 'stays': the order is in effect, but can't be handed over yet. `arrive` (in course.ts) changes that after the
    // activity, once the goods are at the captain's pickup point.
    paid: () => 'stays',
    // The refusal if a buyer wants to cancel an order after the end of the activity.
    settled: '活动已结束，商品正在送往提货点。提货后可以申请售后',
    orderFields(order) {
      const activity = activityOf(order);
      return {
        community: {
          activity: activity.title,
          // Status 1: the activity is running.
          is_open: statusOf(activity) === 1 ? 1 : 0,
          is_arrived: order.waits ? 0 : 1,
          // Why the order was cancelled with its group; empty for all others.
          failed: groupOfOrder(order.id).dropped,
        },
        status_text: stateOf(order),
      };
    },
    // Opened after the payment.
    page: '/plugins/community/order/order',
  },
});
sell(sign);

// While the activity is running, buyers can cancel their orders without the shop's consent. Later requests are refused
// before this event (`settled`).
onOrder('callOff', (order) => void (order.sign === sign && acceptCancellation(order.id)));
