import * as v from 'valibot';
import { findActivity, groupIn, statusOf, whyNotNow } from './activities';
import { isSwitchedOff } from './activityGoods';
import { captainOf } from './groupCaptains';
import { isInActivityCart, takeFromActivityCart } from './cart';
import { groupOfOrder, hasEnough } from './course';
import { sell } from '../orders/checkout';
import { onOrder } from '../orderEvents';
import type { OrderRow } from '../orderRecords';
import { callOffOrder } from '../orders/orderSteps';
import { join } from '../plugins';
import { all, type Buyer, type Sold } from '../sale';
import { Refusal } from '../../base/answer';
import { insert, row, run } from '../../base/database';
import { id, list, maybe, text } from '../../base/shapes';

/** What a neighbourhood buys together. It is handed over by the captain in whose group it was ordered. */
const sign = 'community';

/** What the activity's page has put into an order: in whose group it is, and whom to call when it is there. */
const entry = v.object({
  activity_id: maybe(id()),
  middleman_id: maybe(id()),
  // A longer text is no number: the order asks for one.
  mobile: v.fallback(maybe(text(20)), ''),
  goods_list: maybe(list(v.object({ cart_id: maybe(id()) }))),
});
const read = (buyer: Buyer) => v.parse(entry, buyer.entry ?? {});

function kindIn(activity: number, attr: number, captain = 0) {
  return row<{ price: number; pieces: number }>(
    `SELECT kinds.price, pieces FROM mall_activity_kinds AS kinds JOIN mall_attrs ON mall_attrs.id = attr
       JOIN mall_activity_goods AS offered ON offered.activity = kinds.activity AND offered.goods = mall_attrs.goods
     WHERE kinds.activity = ? AND attr = ? AND NOT ${isSwitchedOff(captain)}`,
    activity,
    attr,
  );
}

function whyNot(sold: Sold) {
  const { activity_id, middleman_id, goods_list } = read(sold);
  const why = whyNotNow(findActivity(activity_id));
  if (why) return why;
  if (!captainOf(middleman_id)) return '请选择团长';
  const missing = sold.lines.find(({ attr }) => !kindIn(activity_id, attr.id, middleman_id));
  if (missing) return `${missing.goods.name}：已不在活动中`;
  const isGone = goods_list.some(({ cart_id }, at) => {
    const { attr, num } = sold.lines[at]!;
    const line = { id: cart_id, activity: activity_id, attr: attr.id, num };
    return cart_id && !isInActivityCart(sold.user.id, line);
  });
  if (isGone) return '购物车有变动，请查看购物车或订单';
}

/** How an order stands, in the words of its group. */
function stateOf({ id, waits, status, is_confirm, cancel_status }: OrderRow) {
  if (!status || cancel_status) return;
  if (is_confirm) return '已提货';
  if (!waits) return '待提货';
  const { activity, captain } = groupOfOrder(id);
  const isSure = groupIn(activity, captain).status || hasEnough(findActivity(activity), captain);
  return isSure ? '待发货' : '待成团';
}

const activityOf = (order: OrderRow) => findActivity(groupOfOrder(order.id).activity);

join({
  sale: {
    sign,
    // Its activity may be over by the time that somebody wants more of them; the captain is still there.
    pageOf(goods, _shop, entry) {
      const { middleman_id } = read({ entry });
      const captain = middleman_id ? `&middleman_id=${middleman_id}` : '';
      return `/plugins/community/goods/goods?goods_id=${goods}${captain}`;
    },
    counts: { ...all, member: false, card: false, reduction: false, atDoor: false },
    offer(wanted, buyer) {
      const { activity_id, middleman_id } = read(buyer);
      return wanted.map(({ attr, num }) => {
        const kind = kindIn(activity_id, attr, middleman_id);
        return kind && { cents: kind.price * num, left: kind.pieces };
      });
    },
    whyNot,
    reduction: (sold) => JSON.parse(findActivity(read(sold).activity_id).steps),
    delivery(sold) {
      const { middleman_id, mobile } = read(sold);
      const to = { name: sold.user.name, mobile };
      return { ways: ['offline'], stores: [captainOf(middleman_id)!.store], freight: 0, asks: false, to };
    },
    stock: {
      // They are taken with the place in the group, which says of which activity they are.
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
    uses({ user, lines, entry }, order) {
      const { activity_id: activity, middleman_id: captain, goods_list } = read({ entry });
      lines.forEach(({ goods, attr, num }, at) => {
        const sql = `UPDATE mall_activity_kinds SET pieces = pieces - ? WHERE activity = ? AND attr = ? AND pieces >= ?`;
        if (!run(sql, num, activity, attr.id, num).changes) throw new Refusal(`${goods.name}：库存不足`);
        takeFromActivityCart(user.id, goods_list[at]!.cart_id, num);
      });
      insert('mall_activity_orders', { order_id: order, activity, captain });
    },
    whyNotPay: (order) => whyNotNow(activityOf(order)),
    paid: () => 'stays',
    settled: '活动已结束，商品正在送往提货点。提货后可以申请售后',
    says(order) {
      const activity = activityOf(order);
      return {
        community: {
          activity: activity.title,
          is_open: statusOf(activity) === 1 ? 1 : 0,
          is_arrived: order.waits ? 0 : 1,
          failed: groupOfOrder(order.id).dropped,
        },
        status_text: stateOf(order),
      };
    },
    page: '/plugins/community/order/order',
  },
});
sell(sign);

// As long as nothing has left the shop, nobody has to agree.
onOrder('callOff', (order) => void (order.sign === sign && callOffOrder(order.id)));
