import * as v from 'valibot';
import { findGoods, goodsToPick, type Counted, type GoodsRow } from '../goods/goods';
import { readGoodsForm } from '../goods/goodsForm';
import { orderingOf, ownPriceOf, priceIn, type Sold } from '../plugins';
import { shopOf, whyClosed } from '../goods/shops';
import type { AccountRow } from '../../base/accounts';
import { readJson, Refusal } from '../../base/answer';
import { row } from '../../base/database';
import { id, list, oneOf, text, whole } from '../../base/shapes';
import { dateText } from '@/resources/base/format';
import type { PreviewLine } from '@/resources/mall/checkout';
import { bookingOf, daysAfter, openDays } from '@/resources/mall/booking';
import { priceOf, whyNot, type GoodsAttr, type GoodsToPick } from '@/resources/mall/goods';

/** Some pieces of one kind that somebody wants, with what the records say of them. */
export interface Line {
  goods: GoodsRow;
  /** As this person finds them. */
  pick: GoodsToPick;
  /** Of what is booked it has the price and the stock of the chosen days. */
  attr: GoodsAttr;
  num: number;
  /** The line of the cart that they come from; 0 without one. */
  cart: number;
  /** The sale in which they are sold; empty for ordinary goods. */
  sign: string;
  /** The days that are taken, and how they are written. */
  days: string[];
  day: string;
  /** What each of them costs. */
  dayPrices?: Record<string, string | 0>[];
  /** What the goods ask, what was answered, and why that won't do. */
  form_id: number;
  form_data: unknown[];
  fault?: string;
  /** What the answers make all of it cost, in cents. */
  byForm?: number;
}

/** The picture of a kind, if it has one of its own. */
export const pictureOf = ({ attr_groups: [first] }: GoodsToPick, { attr_list: [chosen] }: GoodsAttr) =>
  first?.attr_list.find(({ attr_id }) => attr_id === chosen?.attr_id)?.pic_url ?? '';

/** A record that forms carry as its JSON text. */
export const record = <T extends v.GenericSchema>(of: T) =>
  v.pipe(
    v.unknown(),
    v.transform((said) => (typeof said === 'string' ? readJson(said) : said)),
    of,
  );

const item = v.object({
  ...{ id: id(), goods_attr_id: id(), cart_id: id(), num: whole('商品数量有误', 1, 9999) },
  ...{ form_id: id(), form_data: list(v.unknown()) },
});

/** What is ordered of one shop; keys that aren't named here are the sale's. */
export const shopForm = v.looseObject({
  ...{ mch_id: id(), goods_list: list(item), send_type: oneOf(['', 'express', 'city', 'offline']) },
  ...{ store_id: id(), user_coupon_id: id(), use_integral: id(), address_id: id() },
  ...{ remark: text(200), order_form: list(v.unknown()) },
});
export type ShopForm = v.InferOutput<typeof shopForm>;

const booked = v.object({ before: text(), after: text() });

/** The chosen days of what is booked, with what they cost together. */
function bookingFor({ form_goods: form }: GoodsToPick, attr: GoodsAttr, date: unknown) {
  if (form?.form_mode_type !== 'calendar') return;
  const { success, output } = v.safeParse(record(booked), date);
  if (!success) throw new Refusal('请选择日历信息');
  const { before, after } = output;
  const open = openDays(form, attr.date, dateText(new Date()));
  const there = open.has(before) && open.has(after);
  const days = there ? (form.is_alone ? [before] : daysAfter(form, [before], after)) : [];
  const booking = bookingOf(form, open, days);
  if (!booking) throw new Refusal('所选日期已不可预约，请重新选择');
  const { price, stock } = booking;
  return {
    dayPrices: booking.date.data,
    attr: { ...attr, price, price_member: price, stock },
    // On the day of leaving somebody else can come.
    days: !form.is_alone && form.has_kuatian ? days.slice(0, -1) : days,
    day: form.is_alone ? before : `${before} 至 ${after}`,
  };
}

/** Some pieces of one kind of some goods, as this person finds them. */
export function lineOf(
  user: AccountRow,
  goods: Counted,
  kind: number,
  more: Pick<Line, 'num' | 'cart' | 'sign'> & Partial<Pick<Line, 'form_id' | 'form_data'>>,
): Line {
  const pick = goodsToPick(goods, user);
  const attr = pick.attr.find(({ id }) => id === kind);
  if (!attr) throw new Refusal('请先选规格');
  return { goods, pick, attr, days: [], day: '', form_id: 0, form_data: [], ...more };
}

/** The lines that one shop's part of an order names. `sale` is the one whose call it is. */
export function linesFor(user: AccountRow, { mch_id, goods_list, date }: ShopForm, sale: string) {
  const closed = whyClosed(shopOf(mch_id));
  if (closed) throw new Refusal(closed);
  if (!goods_list.length) throw new Refusal('您还没有选择商品哦~');
  return goods_list.map(({ id, goods_attr_id, cart_id, ...more }): Line => {
    const [goods] = findGoods('id = ? AND mch = ?', id, mch_id);
    if (!goods) throw new Refusal('商品不存在', 404);
    // The lines of a sale's own cart are its own business.
    const cart = sale ? 0 : cart_id;
    const inCart = row<{ sign: string }>(
      'SELECT sign FROM mall_cart WHERE id = ? AND account = ? AND attr = ?',
      ...[cart, user.id, goods_attr_id],
    );
    if (cart && !inCart) throw new Refusal('购物车有变动，请查看购物车或订单');
    const line = lineOf(user, goods, goods_attr_id, { ...more, cart, sign: inCart?.sign ?? sale });
    return withForm({ ...line, ...bookingFor(line.pick, line.attr, date) });
  });
}

/** What the goods ask was answered; it may decide what the line costs. */
function withForm(line: Line): Line {
  const { goods, attr, num } = line;
  const { cost, ...form } = readGoodsForm(goods, line.form_data, Number(attr.price) * num);
  // That of what is booked comes first; others stand on the order page itself.
  if (form.fault && goods.type === 'form-goods') throw new Refusal(form.fault);
  return { ...line, ...form, byForm: cost === undefined ? undefined : cents(cost) };
}

/** The lines of each sale: it answers for all of its own together. */
export function bySale({ user, lines, entry }: Sold) {
  const signs = new Set(lines.map(({ sign }) => sign));
  return [...signs].map((sign) => {
    const sold: Sold = { user, entry, lines: lines.filter((line) => line.sign === sign) };
    return { sign, sold, ordering: orderingOf(sign) };
  });
}

/** Why somebody can't buy so many pieces of a line, and so many of its goods in all; nothing when they can. */
export function whyNotLine({ goods, pick, attr, sign }: Line, num: number, all: number) {
  const ordering = orderingOf(sign);
  // A sale that says who can buy has limits of its own.
  const limits = ordering.whyNot
    ? { ...pick, is_finish_sell: false, min_number: 1, limit_buy: { ...pick.limit_buy, status: 0 as const } }
    : pick;
  if (!ordering.take && !attr.stock) return '已售罄';
  if (pick.sell_time) return '该商品尚未开售';
  if (sign && !ordering.costs && priceIn(sign, goods, 100) === undefined) return '活动已结束';
  return whyNot(limits, { stock: ordering.take || num <= attr.stock ? Infinity : 0 }, all);
}

/** Refuses what can't be bought; `all` counts the pieces of some goods in the whole order. */
export function refuseLines(sold: Sold, all: (goods: number) => number) {
  for (const line of sold.lines) {
    const reason = whyNotLine(line, line.num, all(line.goods.id));
    if (reason) throw new Refusal(`${line.goods.name}：${reason}`);
  }
  for (const { sold: some, ordering } of bySale(sold)) {
    const reason = ordering.whyNot?.(some);
    if (reason) throw new Refusal(reason);
  }
}

const cents = (yuan: string) => Math.round(Number(yuan) * 100);

/** What a line costs everybody, and what it costs this person; points come beside the money. */
export interface Cost {
  original: number;
  cents: number;
  integral: number;
  /** What was chosen, where that isn't a kind of the goods. */
  options?: PreviewLine['attr_list'];
  /** What makes the difference, in cents below 0. */
  discounts: { name: string; cents: number }[];
}

/** What lines cost, each with all of its pieces: what their sales say, else what the goods page shows this person. */
export function costsOf(sold: Sold) {
  const { user } = sold;
  const costs = new Map<Line, Cost>();
  for (const { sign, sold: some, ordering } of bySale(sold)) {
    const own = ordering.costs?.(some);
    some.lines.forEach((line, at) => {
      const { goods, pick, attr, num, byForm } = line;
      const usual = cents(priceOf(pick, attr));
      const piece = priceIn(sign, goods, usual);
      const inSale = own?.[at]!.cents ?? (piece === undefined ? byForm : piece * num);
      const { integral = 0, options } = own?.[at] ?? {};
      if (inSale !== undefined)
        return void costs.set(line, { original: inSale, cents: inSale, integral, options, discounts: [] });
      const full = cents(attr.price);
      const card = sign ? undefined : ownPriceOf(user, goods, usual);
      const discounts = [
        { name: '会员价', cents: (usual - full) * num },
        ...(card ? [{ name: card.name, cents: (card.cents - usual) * num }] : []),
      ];
      costs.set(line, {
        ...{ original: full * num, cents: (card?.cents ?? usual) * num, integral },
        discounts: discounts.filter(({ cents }) => cents < 0),
      });
    });
  }
  return sold.lines.map((line) => costs.get(line)!);
}
