import * as v from 'valibot';
import {
  allowDay,
  askForRest,
  closeIn,
  findAdvance,
  findRound,
  giveUp,
  isLate,
  lastDayOf,
  latestOf,
  move,
  openRound,
  termsOf,
  untilOf,
  type AdvanceRow,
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
  type Counted,
  type GoodsRow,
} from '../goods/goods';
import { shopOf } from '../goods/shops';
import { goodsPageOf } from '../pages/goodsPage';
import { putAside, putBack } from '../goods/stock';
import { sell, submit } from '../orders/checkout';
import { orderFormOf } from '../orders/checkoutForm';
import { onOrder } from '../orderEvents';
import { shown } from '../orders/order';
import { findOrder, orderOf, over, type OrderRow } from '../orderRecords';
import { memberPricesOf } from '../member';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import {
  addSale,
  all,
  saleOf,
  type Buyer,
  type Offer,
  type SaidOfOrder,
  type Sold,
  type Wanted,
} from '../sale';
import { orderedInAdvance, presales } from '../seeds/advance';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { beforePaid, newPayment, onPaid, settle, type Payment } from '../../base/payments';
import { alipayOrder } from '../../base/provider';
import { settings } from '../../base/settings';
import { id, maybe, paging, text, whole } from '../../base/shapes';
import { centsOf, centsText, timeChange, timeOf } from '@/resources/base/format';
import { kindOf, whyNot, type GoodsAttr, type MallGoods } from '@/resources/mall/goods/goods';
import { detailOf } from '@/resources/mall/orders/order';
import {
  advanceBanner,
  advanceDetail,
  advanceGoods,
  advanceOrders,
  depositPayment,
  orderInAdvance,
  otherAdvanceGoods,
  payDeposit,
  type AdvanceOrder,
  type AdvanceState,
} from '@/resources/mall/plugins/advance';
import { DAY } from '@/resources/base/time';

const sign = 'advance';

/** How an `ordered` one stands now: who got all of it back from its order has bought nothing. */
const stands = `iif(
  ordered.status = 4 AND EXISTS (SELECT 1 FROM mall_orders WHERE id = order_id AND ${over}), 5, ordered.status
)`;

/** How many pieces of some goods one person can still have in advance. */
function limitFor({ id, most }: GoodsRow, user?: AccountRow) {
  const { num } = row<{ num: number }>(
    `SELECT coalesce(sum(num), 0) AS num FROM mall_advance_orders AS ordered JOIN mall_attrs ON mall_attrs.id = attr
     WHERE goods = ? AND account = ? AND ${stands} NOT IN (5, 9)`,
    id,
    user?.id ?? 0,
  )!;
  return { most, rest: Math.max(0, most - num) };
}

/** The order whose rest is asked for, if it is this person's. */
function wantedBy({ user, entry }: Buyer) {
  const order = findAdvance(Number(entry?.advance_order_id) || 0);
  return order?.account === user?.id ? order : undefined;
}

/** What some pieces of an order cost with their deposit, which is paid whatever members pay. */
function restFor(order: AdvanceRow, goods: GoodsRow, user: AccountRow, num: number) {
  const { price, deposit, swell } = order;
  const { isMember, pays } = memberPricesOf(user);
  const costs = (whole: number) => Math.max(deposit, whole - (swell - deposit)) * num;
  return {
    cents: costs(price),
    member: costs(isMember ? pays(goods, price) : price),
    // Those are theirs already.
    limit: { most: 0, rest: 0 },
    least: 1,
    agreed: true as const,
  };
}

function offerFor({ goods, attr, num }: Wanted, { user, entry }: Buyer): Offer | undefined {
  if (entry) {
    const order = wantedBy({ user, entry });
    return order?.attr === attr ? restFor(order, goods, user!, num) : undefined;
  }
  const [terms, round] = [termsOf(attr), latestOf(goods.id)];
  if (!terms || !round) return;
  const { stock } = row<{ stock: number }>('SELECT stock FROM mall_attrs WHERE id = ?', attr)!;
  const ends = new Date(round.ends);
  return { cents: terms.price * num, left: stock, limit: limitFor(goods, user), ends };
}

const why: Partial<Record<AdvanceState, string>> = {
  1: '请先支付定金',
  2: '还没到支付尾款的时间',
  4: '尾款已支付',
  5: '预售订单已关闭',
  9: '已超过支付尾款的时间，定金不退',
};

function whyNoRest(sold: Sold) {
  const order = wantedBy(sold);
  if (!order) return '预售订单不存在';
  if (order.status !== 3) return why[order.status];
  if (isLate(order)) return why[9];
  if (order.order_id) return '尾款订单已提交，请在订单列表付款';
  const [line, ...others] = sold.lines;
  if (others.length || line!.attr.id !== order.attr || line!.num !== order.num) return '商品和预售订单不一致';
}

const forRest = (order: number) =>
  row<AdvanceRow>('SELECT * FROM mall_advance_orders WHERE order_id = ?', order);

join({
  menu: () => [
    { name: '我的预售', picture: 'advance', page: '/plugins/advance/order/order', group: 'sales', place: 10 },
  ],
  deals: { name: '预售', picture: 'pre-sale', page: '/plugins/advance/index/index', place: 30 },
  sale: {
    sign,
    pageOf: (goods) => `/plugins/advance/detail/detail?id=${goods}`,
    counts: { ...all, card: false },
    // They can be had before they are on sale, and after.
    replaces: ['on the shelf', 'start of sale', 'most'],
    offer: (wanted, buyer) => wanted.map((one) => offerFor(one, buyer)),
    whyNot: whyNoRest,
    prepaid(sold) {
      const { payment, deposit, num } = wantedBy(sold)!;
      return [{ payment: payment!, cents: deposit * num }];
    },
    previews(sold, goods_list) {
      const { price, num } = wantedBy(sold)!;
      const whole = price * num;
      const shown = goods_list.map((line) => {
        const off = centsOf(line.total_original_price) - whole;
        const more = off ? [{ name: '定金多抵', value: off / 100 }] : [];
        return {
          ...line,
          total_original_price: centsText(whole),
          discounts: [...more, ...(line.discounts ?? [])],
        };
      });
      return { goods_list: shown, total_goods_original_price: centsText(whole) };
    },
    // The pieces were taken with the deposit, and are the order's once all of it is paid.
    stock: {
      take() {},
      giveBack({ order_id, attr }, num) {
        if (forRest(order_id)?.status === 4) putBack(attr, num);
      },
    },
    uses(sold, order) {
      const open = 'id = ? AND status = 3 AND order_id IS NULL';
      const sql = `UPDATE mall_advance_orders SET order_id = ? WHERE ${open}`;
      if (!run(sql, order, wantedBy(sold)!.id).changes) throw new Refusal('尾款订单已提交，请在订单列表付款');
    },
    frees(order, byShop) {
      const found = forRest(order);
      if (found?.status !== 3) return;
      const { is_send, pay_type, cancel_asked_at, created_at } = findOrder(order)!;
      run('UPDATE mall_advance_orders SET order_id = NULL WHERE id = ?', found.id);
      // Nobody keeps a deposit for what the shop doesn't send.
      if (byShop && !is_send) return giveUp(found, { calledOff: true });
      // Whoever was to pay at the door has seen no clock so far. What came back from there can be ordered anew, too.
      const isAtDoor = pay_type === 2;
      const advance = isAtDoor ? allowDay(found, byShop ? created_at : cancel_asked_at) : found;
      if (isLate(advance)) giveUp(advance, { at: isAtDoor ? Date.now() : undefined });
      else if (isAtDoor) askForRest(advance, '的尾款订单已取消，定金为您保留');
    },
    says({ id, plugin_data }) {
      const said = JSON.parse(plugin_data) as SaidOfOrder;
      const advance = forRest(id);
      if (advance?.status !== 3) return said;
      const rest_until = isLate(advance) ? undefined : untilOf(advance);
      if (rest_until === '') return said;
      return { ...said, rest_until, lost_deposit: centsText(advance.deposit * advance.num) };
    },
    whyNotPay({ id }) {
      const advance = forRest(id);
      if (advance && isLate(advance)) return why[9];
    },
  },
});

/** The rest is sold on the terms of its deposit, whatever the shop asks by now, and whatever its buyer has become. */
const REST = 'advance_rest';
const sale = saleOf(sign);
addSale({ ...sale, replaces: [...sale.replaces!, 'opening hours', 'priced', 'for everybody'] }, REST);
sell(sign, REST);
drawPosters(sign);
onOrder('paid', ({ id }) => {
  const advance = forRest(id);
  if (advance) move(advance.id, 4, 3);
});

const DEPOSIT = 'advance deposit';

const isOpen = ({ ends }: Round) => ends > Date.now();

const depositFor = ({ id, account, deposit, num }: AdvanceRow) =>
  newPayment({ account, kind: DEPOSIT, title: '预售定金', amount: deposit * num, reference: String(id) });

beforePaid(DEPOSIT, ({ reference }) => {
  const order = findAdvance(Number(reference))!;
  const [{ status }, round] = [order, findRound(order.round)!];
  if (status === 5 || (status === 1 && !isOpen(round))) throw new Refusal('预售订单已关闭');
  if (status !== 1) throw new Refusal('定金已支付');
  const { shut, name } = shopOf(goodsOf(round.goods).mch);
  if (shut) throw new Refusal(`${name}已关闭，不能支付定金`);
});
onPaid(DEPOSIT, ({ id, reference }) => {
  run('UPDATE mall_advance_orders SET status = 2, payment = ? WHERE id = ?', id, Number(reference));
});

/** Some pieces are this person's from now on, if they pay the deposit in time. */
function add(user: AccountRow, round: Round, attr: GoodsAttr, num: number, at = Date.now()) {
  putAside(attr.id, num);
  const order = insert('mall_advance_orders', {
    account: user.id,
    round: round.id,
    attr: attr.id,
    num,
    kind: kindOf(attr),
    ...termsOf(attr.id)!,
    status: 1,
    created_at: timeChange(at),
  });
  closeIn(at + settings.orderClose - Date.now(), order);
  return findAdvance(order)!;
}

function orderFor(user: AccountRow, round: Round, kind: number, num: number) {
  const goods = goodsOf(round.goods);
  if (!isOpen(round) || !goods.onShelf) throw new Refusal('预售已结束');
  const pick = goodsToPick(goods, user, { sign });
  const attr = pick.attr.length === 1 && !kind ? pick.attr[0] : pick.attr.find(({ id }) => id === kind);
  if (!attr) throw new Refusal('请先选规格');
  const reason = whyNot(pick, attr, num);
  if (reason) throw new Refusal(reason);
  return transaction(() => add(user, round, attr, num));
}

const asked = v.object({
  goods_id: id(),
  goods_attr_id: id(),
  advance_goods_id: id(),
  goods_num: whole('商品数量有误', 1, 9999),
});
answer(orderInAdvance, asked, ({ asked: { goods_id, goods_attr_id, goods_num, advance_goods_id }, user }) => {
  const round = findRound(advance_goods_id);
  if (round?.goods !== goods_id) throw new Refusal('商品不存在', 404);
  return { token: depositFor(orderFor(user, round, goods_attr_id, goods_num)).no };
});

answer(depositPayment, v.object({ token: text() }), ({ asked: { token }, user }) => {
  const payment = row<Payment>('SELECT * FROM payments WHERE no = ? AND kind = ?', token, DEPOSIT);
  if (payment?.account !== user.id) throw new Refusal('预售订单不存在', 404);
  return { id: payment.id };
});

answer(payDeposit, v.object({ id: id() }), ({ asked, user }) => {
  const order = findAdvance(asked.id);
  if (order?.account !== user.id) throw new Refusal('预售订单不存在', 404);
  if (order.status !== 1) throw new Refusal(order.status === 5 ? why[5]! : '定金已支付');
  return { id: depositFor(order).id };
});

const named = (start: string) => findGoods('instr(name, ?) = 1', start)[0]!;

function openPresale({ goods: start, ends: days, kinds, ...round }: (typeof presales)[number]) {
  const { id: goods } = named(start);
  rows<{ id: number; price: number }>(
    'SELECT id, price FROM mall_attrs WHERE goods = ? ORDER BY id',
    goods,
  ).forEach(({ id: attr, price }, at) => {
    const [less, deposit, swell] = kinds[at % kinds.length]!.map((yuan) => yuan * 100) as [
      number,
      number,
      number,
    ];
    insert('mall_advance_kinds', { attr, price: price - less, deposit, swell });
  });
  const ends = new Date();
  ends.setDate(ends.getDate() + days);
  openRound({ ...round, goods, ends: ends.setHours(23, 59, 59, 0) });
}

/** What somebody has ordered before the first start stands as if the servers had run. */
function orderBefore({ goods: start, num, days, paid }: (typeof orderedInAdvance)[number]) {
  const user = accountByPhone(demo.resident)!;
  const goods = named(start);
  const round = latestOf(goods.id)!;
  const at = Date.now() - days * DAY;
  const attr = goodsToPick(goods, user, { sign }).attr.find(({ stock }) => stock >= num)!;
  const order = add(user, round, attr, num, at);
  if (!paid) return;
  const deposit = depositFor(order);
  alipayOrder(deposit);
  run(`UPDATE payments SET road = 'alipay', paid_at = ? WHERE id = ?`, at, deposit.id);
  const status = isOpen(round) ? 2 : 3;
  run('UPDATE mall_advance_orders SET payment = ?, status = ? WHERE id = ?', deposit.id, status, order.id);
  if (paid === 'deposit') return;
  const line = { id: goods.id, goods_attr_id: attr.id, num };
  const entry = { mch_id: goods.mch, send_type: 'offline', goods_list: [line], advance_order_id: order.id };
  const contact = { name: user.name, mobile: user.phone };
  const rest = submit(user, orderFormOf({ list: [entry], ...contact }), sign);
  alipayOrder(rest);
  settle(rest, 'alipay');
  run(
    'UPDATE mall_orders SET created_at = ? WHERE id = ?',
    timeChange(round.ends + DAY),
    findAdvance(order.id)!.order_id,
  );
}

table('', () => {
  presales.forEach(openPresale);
  orderedInAdvance.forEach(orderBefore);
});

/** What deposits can be paid for, what ends first before all others. */
const onSale = () =>
  offeredIn(sign, `onShelf = 1 AND id IN (SELECT goods FROM mall_advance_rounds WHERE ends > ${Date.now()})`);
const soonest = `ORDER BY (SELECT max(ends) FROM mall_advance_rounds WHERE goods = mall_goods.id), id`;

/** Lists name the deposit of the kind whose price they name. */
const shownIn = (found: Counted[], user?: AccountRow) =>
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
      end_prepayment_time: Math.ceil((latestOf(goods.id)!.ends - Date.now()) / 1000),
    };
  });

answerAll(advanceGoods, v.object({ keyword: maybe(text(50)), ...paging }), ({ asked, user }) => {
  const wanted = `${onSale()} AND instr(name, ?) ${soonest}`;
  const { list, pagination } = pageOfGoods(asked, wanted, asked.keyword);
  return { list: shownIn(list, user), pagination };
});

const OTHERS = 6;
answerAll(otherAdvanceGoods, v.object({ goods_id: id() }), ({ asked, user }) => ({
  list: shownIn(findGoods(`${onSale()} AND id <> ? ${soonest} LIMIT ?`, asked.goods_id, OTHERS), user),
}));

answerAll(advanceDetail, v.object({ id: id() }), ({ asked, user }) => {
  const round = latestOf(asked.id);
  if (!round) throw new Refusal('该商品没有参加预售', 404);
  const detail = goodsPageOf(asked.id, user, { sign });
  return {
    detail: {
      ...detail,
      attr: detail.attr.map((attr) => {
        const { deposit, swell } = termsOf(attr.id)!;
        return {
          ...attr,
          sign_id: attr.attr_list.map(({ attr_id }) => attr_id).join(':'),
          deposit: centsText(deposit),
          swell_deposit: centsText(swell),
        };
      }),
      is_finish_sell: !goodsOf(asked.id).onShelf,
      advanceGoods: { id: round.id, end_prepayment_at: timeChange(round.ends), pay_limit: round.pay_limit },
      end_prepayment_time: Math.ceil((round.ends - Date.now()) / 1000),
      template_message: ['advance-rest'],
    },
  };
});

answerAll(advanceBanner, () => ({
  list: ['防滑短靴', '羊毛围巾手套礼盒'].flatMap((name, at) => {
    const [goods] = findGoods(`${onSale()} AND instr(name, ?) = 1`, name);
    const pic_url = `/images/mall/topics/${['boots-2', 'scarf-2'][at]}.png`;
    return goods ? [{ pic_url, page_url: `/plugins/advance/detail/detail?id=${goods.id}` }] : [];
  }),
}));

/** What is left to pay: as the order for the rest says, else before coupons and freight. */
function tailOf(order: AdvanceRow, goods: GoodsRow, user: AccountRow, tail?: OrderRow) {
  const paid = order.deposit * order.num;
  return (tail ? tail.total : restFor(order, goods, user, order.num).member) - paid;
}

function timeLeft(order: AdvanceRow, round: Round) {
  const until: Partial<Record<AdvanceState, number>> = {
    1: Math.min(timeOf(order.created_at) + settings.orderClose, round.ends),
    2: round.ends,
    3: lastDayOf(order),
  };
  const left = (until[order.status] ?? 0) - Date.now();
  return left > 0 && left < Infinity ? Math.ceil(left / 1000) : 0;
}

function shownOrder(order: AdvanceRow & { stands: AdvanceState }, user: AccountRow): AdvanceOrder {
  const { id, no, num, attr, price, deposit, swell, kind } = order;
  const round = findRound(order.round)!;
  const goods = goodsOf(round.goods);
  const tail = order.order_id ? findOrder(order.order_id) : undefined;
  return {
    id,
    advance_no: no,
    status_num: order.stands,
    goods_id: goods.id,
    attr_name: kind,
    goods_num: num,
    mch_id: goods.mch,
    goods: { goodsWarehouse: { cover_pic: goods.cover, name: goods.name } },
    goodsAttr: { id: attr, price: centsText(price) },
    deposit: centsText(deposit * num),
    swell_deposit: centsText(swell * num),
    is_pay: order.payment ? 1 : 0,
    tail_money: centsText(tailOf(order, goods, user, tail)),
    end_prepayment_at: timeChange(round.ends),
    pay_limit: round.pay_limit,
    // Whoever pays at the door does so when it comes.
    rest_time: tail?.pay_type === 2 ? 0 : timeLeft(order, round),
    order_id: tail?.id ?? 0,
    pay_type: tail?.pay_type ?? 1,
  };
}

const search = v.object({ status_num: maybe(id()), keyword: maybe(text(50)), ...paging });
answer(advanceOrders, search, ({ asked: { status_num, keyword, page, size }, user }) => {
  const { list, pagination } = mallPageOfRows<Parameters<typeof shownOrder>[0]>(
    { page, size },
    `SELECT ordered.*, ${stands} AS stands FROM mall_advance_orders AS ordered
       JOIN mall_advance_rounds AS round ON round.id = ordered.round JOIN mall_goods ON mall_goods.id = goods
     WHERE account = ? AND ? IN (0, ${stands}) AND (instr(no, ?) OR instr(name, ?))
     ORDER BY ordered.created_at DESC, ordered.id DESC`,
    user.id,
    status_num,
    keyword,
    keyword,
  );
  return { list: list.map((order) => shownOrder(order, user)), pagination };
});

// Its order for the rest is one like all others.
answer(detailOf(sign), v.object({ id: id() }), ({ asked, user }) => ({
  detail: shown(orderOf(user, asked.id)),
}));
