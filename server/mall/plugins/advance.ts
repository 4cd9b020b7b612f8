import * as v from 'valibot';
import {
  extendDeadline,
  notifyRestDue,
  closeLater,
  findPreorder,
  findRound,
  endPreorder,
  isLate,
  restDeadline,
  latestRoundOf,
  changeStatus,
  openRound,
  termsOf,
  deadlineText,
  type PreorderRow,
  type Round,
  type Terms,
} from './advanceOrders';
import {
  findGoods,
  goodsOf,
  goodsToPick,
  offeredIn,
  pageOfGoods,
  shownGoods,
  type GoodsWithStock,
  type GoodsRow,
} from '../goods/goods';
import { shopOf } from '../goods/shops';
import { goodsPageOf } from '../pages/goodsPage';
import { takePieces, returnToStock } from '../goods/stock';
import { sell, submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { onOrder } from '../orderEvents';
import { orderShownToBuyer } from '../orders/order';
import { findOrder, ownOrder, CLOSED_SQL, type OrderRow } from '../orderRecords';
import { memberPricesOf } from '../member';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import {
  addSale,
  ALL_DISCOUNTS,
  saleOf,
  type Buyer,
  type Offer,
  type OrderFields,
  type Sold,
  type Wanted,
} from '../sale';
import { orderedInAdvance, presales } from '../seeds/advance';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { addPaymentCheck, newPayment, onPaid, completePayment, type Payment } from '../../base/payments';
import { alipayOrder } from '../../base/provider';
import { settings } from '../../base/settings';
import { id, maybe, paging, text, whole } from '../../base/shapes';
import { centsOf, centsText, timeChange, timeOf } from '@/resources/base/format';
import { optionNames, whyCannotBuy, type GoodsAttr, type MallGoods } from '@/resources/mall/goods/goods';
import { detailOf } from '@/resources/mall/orders/order';
import {
  advanceBanner,
  advanceDetail,
  advanceGoods,
  advanceOrders,
  CLOSED,
  DEPOSIT_DUE,
  DEPOSIT_PAID,
  depositPayment,
  FORFEITED,
  orderInAdvance,
  otherAdvanceGoods,
  payDeposit,
  REST_DUE,
  REST_PAID,
  type AdvanceOrder,
  type AdvanceState,
} from '@/resources/mall/plugins/advance';
import { DAY } from '@/resources/base/time';

/**
 * Pre-sales: buyers pay a deposit first, which makes a pre-order, and the rest of the price later, by an ordinary
 * order. Deposits can be paid during a round. `advanceOrders.ts` has the records and their deadlines.
 */
const sign = 'advance';

/**
 * The status of a pre-order as pages show it: closed if the order for its rest was paid back in full. In SQL, for
 * queries that call the pre-order `ordered`.
 */
const CURRENT_STATUS = `iif(
  ordered.status = ${REST_PAID} AND EXISTS (SELECT 1 FROM mall_orders WHERE id = order_id AND ${CLOSED_SQL}),
  ${CLOSED}, ordered.status
)`;

/** The most pieces of some goods that one buyer can pre-order (0: no limit), and how many of them are left. */
function limitFor({ id, most }: GoodsRow, user?: AccountRow) {
  const { num } = row<{ num: number }>(
    `SELECT coalesce(sum(num), 0) AS num FROM mall_advance_orders AS ordered JOIN mall_attrs ON mall_attrs.id = attr
     WHERE goods = ? AND account = ? AND ${CURRENT_STATUS} NOT IN (${CLOSED}, ${FORFEITED})`,
    id,
    user?.id ?? 0,
  )!;
  return { most, rest: Math.max(0, most - num) };
}

/** The pre-order whose rest is being ordered, if it is the buyer's own. */
function ownPreorder({ user, entry }: Buyer) {
  const preorder = findPreorder(Number(entry?.advance_order_id) || 0);
  return preorder?.account === user?.id ? preorder : undefined;
}

/**
 * The full price of pre-ordered pieces, deposit included. A deposit takes `swell` off the price, which can be more than
 * was paid for it. Member prices change only the rest.
 */
function priceWithDeposit(preorder: PreorderRow, goods: GoodsRow, user: AccountRow, num: number) {
  const { price, deposit, swell } = preorder;
  const { isMember, memberPriceOf } = memberPricesOf(user);
  const total = (fullPrice: number) => Math.max(deposit, fullPrice - (swell - deposit)) * num;
  return {
    cents: total(price),
    member: total(isMember ? memberPriceOf(goods, price) : price),
    // The pieces were reserved with the deposit: no limit applies to them any more (0), and no higher minimum than 1.
    limit: { most: 0, rest: 0 },
    least: 1,
    // The price holds even if the goods have become cheaper since.
    agreed: true as const,
  };
}

/**
 * The price of goods in the sale. An order, which has an `entry`, is for the rest of a pre-order. Pages show the
 * pre-sale price.
 */
function offerFor({ goods, attr, num }: Wanted, { user, entry }: Buyer): Offer | undefined {
  if (entry) {
    const preorder = ownPreorder({ user, entry });
    return preorder?.attr === attr ? priceWithDeposit(preorder, goods, user!, num) : undefined;
  }
  const [terms, round] = [termsOf(attr), latestRoundOf(goods.id)];
  if (!terms || !round) return;
  const { stock } = row<{ stock: number }>('SELECT stock FROM mall_attrs WHERE id = ?', attr)!;
  const ends = new Date(round.ends);
  return { cents: terms.price * num, left: stock, limit: limitFor(goods, user), ends };
}

/** The refusal to pay the rest of a pre-order, by its status. */
const restRefusals: Partial<Record<AdvanceState, string>> = {
  [DEPOSIT_DUE]: '请先支付定金',
  [DEPOSIT_PAID]: '还没到支付尾款的时间',
  [REST_PAID]: '尾款已支付',
  [CLOSED]: '预售订单已关闭',
  [FORFEITED]: '已超过支付尾款的时间，定金不退',
};

/** Why the rest of a pre-order can't be ordered, as a message; undefined if it can. */
function whyNoRest(sold: Sold) {
  const preorder = ownPreorder(sold);
  if (!preorder) return '预售订单不存在';
  if (preorder.status !== REST_DUE) return restRefusals[preorder.status];
  if (isLate(preorder)) return restRefusals[FORFEITED];
  if (preorder.order_id) return '尾款订单已提交，请在订单列表付款';
  const [line, ...others] = sold.lines;
  if (others.length || line!.attr.id !== preorder.attr || line!.num !== preorder.num)
    return '商品和预售订单不一致';
}

/** The pre-order whose rest is paid with this order. */
const preorderOf = (order: number) =>
  row<PreorderRow>('SELECT * FROM mall_advance_orders WHERE order_id = ?', order);

join({
  menu: () => [
    { name: '我的预售', picture: 'advance', page: '/plugins/advance/order/order', group: 'sales', place: 10 },
  ],
  deals: { name: '预售', picture: 'pre-sale', page: '/plugins/advance/index/index', place: 30 },
  sale: {
    sign,
    pageOf: (goods) => `/plugins/advance/detail/detail?id=${goods}`,
    allowedDiscounts: { ...ALL_DISCOUNTS, card: false },
    // Usual conditions that don't apply: pre-sales begin before the goods' own start of sale, and have their own limit
    // of pieces (`limitFor`). The rest can be paid even if the goods have left the shelf since.
    replaces: ['on the shelf', 'start of sale', 'most'],
    offer: (wanted, buyer) => wanted.map((one) => offerFor(one, buyer)),
    whyNot: whyNoRest,
    // The deposit counts for the order.
    prepaid(sold) {
      const { payment, deposit, num } = ownPreorder(sold)!;
      return [{ payment: payment!, cents: deposit * num }];
    },
    // The checkout shows the full price, and what the deposit is worth beyond its amount as a discount.
    previewFields(sold, goods_list) {
      const { price, num } = ownPreorder(sold)!;
      const fullPrice = price * num;
      const lines = goods_list.map((line) => {
        // Negative, as all discounts on this page.
        const bonus = centsOf(line.total_original_price) - fullPrice;
        const depositBonus = bonus ? [{ name: '定金多抵', value: bonus / 100 }] : [];
        return {
          ...line,
          total_original_price: centsText(fullPrice),
          discounts: [...depositBonus, ...(line.discounts ?? [])],
        };
      });
      return { goods_list: lines, total_goods_original_price: centsText(fullPrice) };
    },
    // The pieces left the stock when the pre-order was made. If this order is closed after it was paid, they return to
    // the stock here. Before the payment only the end of the pre-order returns them (`endPreorder`).
    stock: {
      take() {},
      giveBack({ order_id, attr }, num) {
        if (preorderOf(order_id)?.status === REST_PAID) returnToStock(attr, num);
      },
    },
    // Links the order to the pre-order; each pre-order can only have one.
    reserve(sold, order) {
      const orderableSql = `id = ? AND status = ${REST_DUE} AND order_id IS NULL`;
      const sql = `UPDATE mall_advance_orders SET order_id = ? WHERE ${orderableSql}`;
      if (!run(sql, order, ownPreorder(sold)!.id).changes)
        throw new Refusal('尾款订单已提交，请在订单列表付款');
    },
    // The order for the rest was closed: the buyer can order the rest again until its deadline.
    release(order, byShop) {
      const preorder = preorderOf(order);
      if (preorder?.status !== REST_DUE) return;
      const { is_send, pay_type, cancel_asked_at, created_at } = findOrder(order)!;
      run('UPDATE mall_advance_orders SET order_id = NULL WHERE id = ?', preorder.id);
      // If the shop closes the order before sending anything, it has to pay back the deposit.
      if (byShop && !is_send) return endPreorder(preorder, { cancelledByShop: true });
      // An order with cash on delivery had no deadline. So its buyer gets a day to order the rest again, also after
      // refusing the parcel at the door.
      const isPaidInCash = pay_type === 2;
      // The buyer's last action: placing the order if the shop has closed it, otherwise asking to cancel it.
      // `extendDeadline` only gives the day if that was before the usual deadline.
      const lastActionAt = byShop ? created_at : cancel_asked_at;
      const current = isPaidInCash ? extendDeadline(preorder, lastActionAt) : preorder;
      // `missedAt` is the date of the notice about the lost deposit. By default that is the deadline; with cash on
      // delivery it is now.
      if (isLate(current)) endPreorder(current, { missedAt: isPaidInCash ? Date.now() : undefined });
      else if (isPaidInCash) notifyRestDue(current, '的尾款订单已取消，定金为您保留');
    },
    // Tells the buyer what cancelling the order for the rest would cost.
    orderFields({ id, plugin_data }) {
      const saleData = JSON.parse(plugin_data) as OrderFields;
      const preorder = preorderOf(id);
      if (preorder?.status !== REST_DUE) return saleData;
      // Undefined if the deadline has passed; empty if there is none.
      const rest_until = isLate(preorder) ? undefined : deadlineText(preorder);
      // Without a deadline the buyer can't lose the deposit.
      if (rest_until === '') return saleData;
      return { ...saleData, rest_until, lost_deposit: centsText(preorder.deposit * preorder.num) };
    },
    whyNotPay({ id }) {
      const preorder = preorderOf(id);
      if (preorder && isLate(preorder)) return restRefusals[FORFEITED];
    },
  },
});

/**
 * The rules by which the rest is ordered. They skip some limits of the goods, which the shop may have set since the
 * deposit was paid: opening hours, prices on request, and goods that only some buyers can have. Pre-orders themselves
 * are placed by the rules above (`sign`).
 */
const REST = 'advance_rest';
const sale = saleOf(sign);
addSale({ ...sale, replaces: [...sale.replaces!, 'opening hours', 'priced', 'for everybody'] }, REST);
// The checkout only orders the rest, by these rules: pre-orders have a call of their own (`orderInAdvance`).
sell(sign, REST);
drawPosters(sign);
// When the order for the rest is paid, the pre-order is complete: `REST_DUE` becomes `REST_PAID`.
onOrder('paid', ({ id }) => {
  const preorder = preorderOf(id);
  if (preorder) changeStatus(preorder.id, REST_PAID, REST_DUE);
});

/** The kind of payments for deposits. */
const DEPOSIT = 'advance deposit';

/** Whether deposits can still be paid. */
const isOpen = ({ ends }: Round) => ends > Date.now();

const createDepositPayment = ({ id, account, deposit, num }: PreorderRow) =>
  newPayment({ account, kind: DEPOSIT, title: '预售定金', amount: deposit * num, reference: String(id) });

addPaymentCheck(DEPOSIT, ({ reference }) => {
  const preorder = findPreorder(Number(reference))!;
  const { status } = preorder;
  const round = findRound(preorder.round)!;
  if (status === CLOSED || (status === DEPOSIT_DUE && !isOpen(round))) throw new Refusal('预售订单已关闭');
  if (status !== DEPOSIT_DUE) throw new Refusal('定金已支付');
  const { shut, name } = shopOf(goodsOf(round.goods).mch);
  if (shut) throw new Refusal(`${name}已关闭，不能支付定金`);
});
// The check above runs once more right before this, so the deposit is still due.
onPaid(DEPOSIT, ({ id, reference }) => {
  const sql = 'UPDATE mall_advance_orders SET status = ?, payment = ? WHERE id = ?';
  run(sql, DEPOSIT_PAID, id, Number(reference));
});

/**
 * Creates a pre-order and reserves its pieces. It is closed if the deposit isn't paid in time. Most pre-orders of the
 * demo data were made earlier (`at`): those without a paid deposit are closed at once.
 */
function addPreorder(user: AccountRow, round: Round, attr: GoodsAttr, num: number, at = Date.now()) {
  takePieces(attr.id, num);
  const preorderId = insert('mall_advance_orders', {
    account: user.id,
    round: round.id,
    attr: attr.id,
    num,
    kind: optionNames(attr), // the chosen options, in words
    ...termsOf(attr.id)!,
    status: DEPOSIT_DUE,
    created_at: timeChange(at),
  });
  closeLater(at + settings.orderClose - Date.now(), preorderId);
  return findPreorder(preorderId)!;
}

/** Checks and creates a pre-order; `kindId` 0 stands for the only kind of the goods. */
function placePreorder(user: AccountRow, round: Round, kindId: number, num: number) {
  const goods = goodsOf(round.goods);
  if (!isOpen(round) || !goods.onShelf) throw new Refusal('预售已结束');
  const pick = goodsToPick(goods, user, { sign });
  const attr = pick.attr.length === 1 && !kindId ? pick.attr[0] : pick.attr.find(({ id }) => id === kindId);
  if (!attr) throw new Refusal('请先选规格');
  const reason = whyCannotBuy(pick, attr, num);
  if (reason) throw new Refusal(reason);
  return transaction(() => addPreorder(user, round, attr, num));
}

const preorderForm = v.object({
  goods_id: id(),
  goods_attr_id: id(),
  /** The id of the round, as `advanceDetail` answers it. */
  advance_goods_id: id(),
  goods_num: whole('商品数量有误', 1, 9999),
});
answer(
  orderInAdvance,
  preorderForm,
  ({ asked: { goods_id, goods_attr_id, goods_num, advance_goods_id }, user }) => {
    const round = findRound(advance_goods_id);
    if (round?.goods !== goods_id) throw new Refusal('商品不存在', 404);
    return { token: createDepositPayment(placePreorder(user, round, goods_attr_id, goods_num)).no };
  },
);

answer(depositPayment, v.object({ token: text() }), ({ asked: { token }, user }) => {
  const payment = row<Payment>('SELECT * FROM payments WHERE no = ? AND kind = ?', token, DEPOSIT);
  if (payment?.account !== user.id) throw new Refusal('预售订单不存在', 404);
  return { id: payment.id };
});

answer(payDeposit, v.object({ id: id() }), ({ asked, user }) => {
  const preorder = findPreorder(asked.id);
  if (preorder?.account !== user.id) throw new Refusal('预售订单不存在', 404);
  if (preorder.status !== DEPOSIT_DUE)
    throw new Refusal(preorder.status === CLOSED ? restRefusals[CLOSED]! : '定金已支付');
  return { id: createDepositPayment(preorder).id };
});

const goodsNamed = (name: string) => findGoods('instr(name, ?) = 1', name)[0]!;

/** Adds goods of the demo data to the sale, with their first round. */
function openPresale({ goods: name, ends: days, kinds, ...round }: (typeof presales)[number]) {
  const { id: goods } = goodsNamed(name);
  rows<{ id: number; price: number }>(
    'SELECT id, price FROM mall_attrs WHERE goods = ? ORDER BY id',
    goods,
  ).forEach(({ id: attr, price }, index) => {
    // The demo data have amounts in yuan: the discount, the deposit, and the sum that the deposit counts for.
    const [discount, deposit, swell] = kinds[index % kinds.length]!.map((yuan) => yuan * 100) as [
      number,
      number,
      number,
    ];
    insert('mall_advance_kinds', { attr, price: price - discount, deposit, swell });
  });
  const ends = new Date();
  ends.setDate(ends.getDate() + days);
  openRound({ ...round, goods, ends: ends.setHours(23, 59, 59, 0) });
}

/**
 * Creates a pre-order that the demo resident made `days` ago. `paid` is what was paid for it: nothing, the deposit, or
 * all.
 */
function addPastOrder({ goods: name, num, days, paid }: (typeof orderedInAdvance)[number]) {
  const user = accountByPhone(demo.resident)!;
  const goods = goodsNamed(name);
  const round = latestRoundOf(goods.id)!;
  const at = Date.now() - days * DAY;
  const attr = goodsToPick(goods, user, { sign }).attr.find(({ stock }) => stock >= num)!;
  const preorder = addPreorder(user, round, attr, num, at);
  if (!paid) return;
  const deposit = createDepositPayment(preorder);
  // Stores the bill at the simulated provider: without it the payment couldn't be refunded.
  alipayOrder(deposit);
  run(`UPDATE payments SET road = 'alipay', paid_at = ? WHERE id = ?`, at, deposit.id);
  const status = isOpen(round) ? DEPOSIT_PAID : REST_DUE;
  run('UPDATE mall_advance_orders SET payment = ?, status = ? WHERE id = ?', deposit.id, status, preorder.id);
  if (paid === 'deposit') return;
  const line = { id: goods.id, goods_attr_id: attr.id, num };
  const entry = {
    mch_id: goods.mch,
    send_type: 'offline',
    goods_list: [line],
    advance_order_id: preorder.id,
  };
  const contact = { name: user.name, mobile: user.phone };
  const rest = submit(user, orderFormOf({ list: [entry], ...contact }), sign);
  alipayOrder(rest);
  completePayment(rest, 'alipay');
  run(
    'UPDATE mall_orders SET created_at = ? WHERE id = ?',
    timeChange(round.ends + DAY),
    findPreorder(preorder.id)!.order_id,
  );
}

table('', () => {
  presales.forEach(openPresale);
  orderedInAdvance.forEach(addPastOrder);
});

/** SQL condition for goods that can be pre-ordered now. */
const onSale = () =>
  offeredIn(sign, `onShelf = 1 AND id IN (SELECT goods FROM mall_advance_rounds WHERE ends > ${Date.now()})`);
/** The order of goods in lists, in SQL: those whose round ends first come first. */
const FIRST_TO_END = `ORDER BY (SELECT max(ends) FROM mall_advance_rounds WHERE goods = mall_goods.id), id`;

/** Goods as lists show them: with the price and the deposit of their cheapest kind. */
const shownPresales = (found: GoodsWithStock[], user?: AccountRow) =>
  shownGoods(found, user, sign).map((goods): MallGoods => {
    const kinds = rows<{ id: number }>(
      'SELECT id FROM mall_attrs WHERE goods = ? AND gone IS NULL ORDER BY id',
      goods.id,
    ).flatMap(({ id }) => termsOf(id) ?? []);
    const [{ deposit, swell }] = kinds.sort((one, other) => one.price - other.price) as [Terms];
    return {
      ...goods,
      deposit: centsText(deposit),
      swell_deposit: centsText(swell),
      end_prepayment_time: Math.ceil((latestRoundOf(goods.id)!.ends - Date.now()) / 1000),
    };
  });

answerAll(advanceGoods, v.object({ keyword: maybe(text(50)), ...paging }), ({ asked, user }) => {
  const matching = `${onSale()} AND instr(name, ?) ${FIRST_TO_END}`;
  const { list, pagination } = pageOfGoods(asked, matching, asked.keyword);
  return { list: shownPresales(list, user), pagination };
});

/** The number of other goods that the page of some goods suggests. */
const OTHER_GOODS = 6;
answerAll(otherAdvanceGoods, v.object({ goods_id: id() }), ({ asked, user }) => ({
  list: shownPresales(
    findGoods(`${onSale()} AND id <> ? ${FIRST_TO_END} LIMIT ?`, asked.goods_id, OTHER_GOODS),
    user,
  ),
}));

answerAll(advanceDetail, v.object({ id: id() }), ({ asked, user }) => {
  const round = latestRoundOf(asked.id);
  if (!round) throw new Refusal('该商品没有参加预售', 404);
  const detail = goodsPageOf(asked.id, user, { sign });
  return {
    detail: {
      ...detail,
      attr: detail.attr.map((attr) => {
        const { deposit, swell } = termsOf(attr.id)!;
        return {
          ...attr,
          // The ids of the kind's options: "3:8"
          sign_id: attr.attr_list.map(({ attr_id }) => attr_id).join(':'),
          deposit: centsText(deposit),
          swell_deposit: centsText(swell),
        };
      }),
      is_finish_sell: !goodsOf(asked.id).onShelf,
      // `pay_limit`: for how many days after the round the rest can be paid; -1: no limit.
      advanceGoods: { id: round.id, end_prepayment_at: timeChange(round.ends), pay_limit: round.pay_limit },
      end_prepayment_time: Math.ceil((round.ends - Date.now()) / 1000),
      template_message: ['advance-rest'],
    },
  };
});

answerAll(advanceBanner, () => ({
  list: ['防滑短靴', '羊毛围巾手套礼盒'].flatMap((name, index) => {
    const [goods] = findGoods(`${onSale()} AND instr(name, ?) = 1`, name);
    const pic_url = `/images/mall/topics/${['boots-2', 'scarf-2'][index]}.png`;
    return goods ? [{ pic_url, page_url: `/plugins/advance/detail/detail?id=${goods.id}` }] : [];
  }),
}));

/**
 * The cents that the buyer has to pay after the deposit. Before the order for the rest exists (`restOrder`), they are
 * without coupons and freight.
 */
function restToPay(preorder: PreorderRow, goods: GoodsRow, user: AccountRow, restOrder?: OrderRow) {
  const paid = preorder.deposit * preorder.num;
  const total = restOrder ? restOrder.total : priceWithDeposit(preorder, goods, user, preorder.num).member;
  return total - paid;
}

/**
 * Seconds until the next deadline or date of a pre-order, by its status: until the deposit is due, until the rest can
 * be paid, or until the rest is due. 0 if there is none.
 */
function secondsLeft(preorder: PreorderRow, round: Round) {
  const deadlines: Partial<Record<AdvanceState, number>> = {
    [DEPOSIT_DUE]: Math.min(timeOf(preorder.created_at) + settings.orderClose, round.ends),
    [DEPOSIT_PAID]: round.ends,
    [REST_DUE]: restDeadline(preorder),
  };
  const left = (deadlines[preorder.status] ?? 0) - Date.now();
  return left > 0 && left < Infinity ? Math.ceil(left / 1000) : 0;
}

/** A pre-order in the buyer's list; `shown_status` is its `CURRENT_STATUS`. */
function shownPreorder(
  preorder: PreorderRow & { shown_status: AdvanceState },
  user: AccountRow,
): AdvanceOrder {
  const { id, no, num, attr, price, deposit, swell, kind } = preorder;
  const round = findRound(preorder.round)!;
  const goods = goodsOf(round.goods);
  const restOrder = preorder.order_id ? findOrder(preorder.order_id) : undefined;
  return {
    id,
    advance_no: no,
    status_num: preorder.shown_status,
    goods_id: goods.id,
    attr_name: kind,
    goods_num: num,
    mch_id: goods.mch,
    goods: { goodsWarehouse: { cover_pic: goods.cover, name: goods.name } },
    goodsAttr: { id: attr, price: centsText(price) },
    deposit: centsText(deposit * num),
    swell_deposit: centsText(swell * num),
    is_pay: preorder.payment ? 1 : 0,
    tail_money: centsText(restToPay(preorder, goods, user, restOrder)),
    end_prepayment_at: timeChange(round.ends),
    pay_limit: round.pay_limit,
    // Cash on delivery (`pay_type` 2) has no deadline.
    rest_time: restOrder?.pay_type === 2 ? 0 : secondsLeft(preorder, round),
    order_id: restOrder?.id ?? 0,
    pay_type: restOrder?.pay_type ?? 1,
  };
}

/** The filter of the buyer's pre-orders; `status_num` 0 stands for all. */
const orderFilter = v.object({ status_num: maybe(id()), keyword: maybe(text(50)), ...paging });
answer(advanceOrders, orderFilter, ({ asked: { status_num, keyword, page, size }, user }) => {
  const { list, pagination } = mallPageOfRows<Parameters<typeof shownPreorder>[0]>(
    { page, size },
    `SELECT ordered.*, ${CURRENT_STATUS} AS shown_status FROM mall_advance_orders AS ordered
       JOIN mall_advance_rounds AS round ON round.id = ordered.round JOIN mall_goods ON mall_goods.id = goods
     WHERE account = ? AND ? IN (0, ${CURRENT_STATUS}) AND (instr(no, ?) OR instr(name, ?))
     ORDER BY ordered.created_at DESC, ordered.id DESC`,
    user.id,
    status_num,
    keyword,
    keyword,
  );
  return { list: list.map((preorder) => shownPreorder(preorder, user)), pagination };
});

// The order for the rest reads like any order of the mall.
answer(detailOf(sign), v.object({ id: id() }), ({ asked, user }) => ({
  detail: orderShownToBuyer(ownOrder(user, asked.id)),
}));
