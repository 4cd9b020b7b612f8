import * as v from 'valibot';
import { goodsOf, goodsToPick, type Counted, type GoodsRow, type Whole } from '../goods/goods';
import { readGoodsForm } from './goodsForm';
import { shopOf, whyClosed } from '../goods/shops';
import { memberPricesOf } from '../member';
import { ownPriceOf } from '../plugins';
import { saleOf, type Own, type Sold } from '../sale';
import { sumOf } from '../orderRecords';
import type { AccountRow } from '../../base/accountRecords';
import { readJson, Refusal } from '../../base/answer';
import { row } from '../../base/database';
import { id, list, maybe, oneOf, text, whole } from '../../base/shapes';
import { centsOf, dateText, minuteText, timeChange } from '@/resources/base/format';
import type { PreviewLine } from '@/resources/mall/orders/checkout';
import { bookingOf, daysAfter, openDays, type PricedDays } from '@/resources/mall/goods/bookedDays';
import { isMemberPrice, whyNot, type GoodsAttr, type GoodsToPick } from '@/resources/mall/goods/goods';
import { eachOrAll } from '@/resources/mall/orders/pricing';

/** Some pieces of one kind that somebody wants, with what the records say of them. */
export interface Line {
  goods: GoodsRow;
  /** As this person finds them. */
  pick: Whole<GoodsToPick>;
  /** Of what is booked it has the price and the stock of the chosen days. */
  attr: GoodsAttr;
  num: number;
  /** The line of the cart that they come from; 0 without one. */
  cart: number;
  /** The sale in which they are sold, and what the line carries for it; empty for ordinary goods. */
  sign: string;
  own: Own;
  /** What a piece costs everybody outside of sales, in cents. */
  usual: number;
  /** The days that are taken, and how they are written. */
  days: string[];
  day: string;
  /** What each of them costs. */
  dayPrices?: PricedDays;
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

/** Keys that aren't named here are the sale's. */
export const lineForm = v.looseObject({
  id: id(),
  goods_attr_id: id(),
  cart_id: id(),
  num: whole('商品数量有误', 1, 9999),
  form_id: maybe(id()),
  form_data: maybe(list(v.unknown())),
});

/** What is ordered of one shop; keys that aren't named here are the sale's. */
export const shopForm = v.looseObject({
  mch_id: id(),
  goods_list: list(lineForm),
  send_type: maybe(oneOf(['', 'express', 'city', 'offline'])),
  store_id: id(),
  user_coupon_id: id(),
  use_integral: id(),
  address_id: id(),
  remark: text(200),
  order_form: list(v.unknown()),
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

/** Goods as somebody finds them in a sale: those of many lines are looked up once. */
export type Picks = Map<string, Whole<GoodsToPick>>;

/** Some pieces of one kind of some goods, as this person finds them in that sale. */
export function lineOf(
  user: AccountRow,
  goods: Counted,
  kind: number,
  {
    entry,
    picks = new Map(),
    ...more
  }: Pick<Line, 'num' | 'cart' | 'sign' | 'own'> &
    Partial<Pick<Line, 'form_id' | 'form_data'>> & { entry?: Sold['entry']; picks?: Picks },
): Line {
  const key = JSON.stringify([goods.id, more.sign, more.own]);
  const find = () => picks.get(key)?.attr.find(({ id }) => id === kind);
  if (!find()) picks.set(key, goodsToPick(goods, user, { ...more, entry, kind }));
  const [pick, attr] = [picks.get(key)!, find()];
  if (!attr) throw new Refusal('请先选规格');
  const usual = row<{ price: number }>('SELECT price FROM mall_attrs WHERE id = ?', kind)!.price;
  return { goods, pick, attr, usual, days: [], day: '', form_id: 0, form_data: [], ...more };
}

/** What a line says for its sale; other keys are nobody's. */
function ownOf(sign: string, said: unknown): Own {
  const { own } = saleOf(sign);
  if (!own) return {};
  const { success, output } = v.safeParse(own, said);
  if (!success) throw new Refusal('填写的内容有误');
  return output;
}

/** The lines that one shop's part of an order names. `sale` is the one whose call it is. */
export function linesFor(user: AccountRow, entry: ShopForm, sale: string) {
  const { mch_id, goods_list, date } = entry;
  const shop = shopOf(mch_id);
  // Somebody stands there already.
  const isThere = saleOf(sale).replaces?.includes('opening hours');
  const closed = whyClosed(isThere ? { ...shop, is_open: 1 } : shop);
  if (closed) throw new Refusal([closed, shop.auto_open_text].filter(Boolean).join('。'));
  if (!goods_list.length) throw new Refusal('您还没有选择商品哦~');
  const picks: Picks = new Map();
  return goods_list.map((said): Line => {
    const { id, goods_attr_id, cart_id, form_id, form_data } = said;
    const goods = goodsOf(id);
    if (goods.mch !== mch_id) throw new Refusal('商品不存在', 404);
    // The lines of a sale's own cart are its own business.
    const cart = sale ? 0 : cart_id;
    const inCart = row<{ sign: string; own: string }>(
      'SELECT sign, own FROM mall_cart WHERE id = ? AND account = ? AND attr = ?',
      cart,
      user.id,
      goods_attr_id,
    );
    if (cart && !inCart) throw new Refusal('购物车有变动，请查看购物车或订单');
    const of = inCart
      ? { sign: inCart.sign, own: JSON.parse(inCart.own) as Own }
      : { sign: sale, own: ownOf(sale, said) };
    const num = saleOf(of.sign).num?.({ user, entry }) ?? said.num;
    const line = lineOf(user, goods, goods_attr_id, { ...of, num, cart, form_id, form_data, entry, picks });
    return withForm({ ...line, ...bookingFor(line.pick, line.attr, date) });
  });
}

/** What the goods ask was answered; it may decide what the line costs. */
function withForm(line: Line): Line {
  const { goods, attr, num } = line;
  const { cost, ...form } = readGoodsForm(goods, line.form_data, Number(attr.price) * num);
  // That of what is booked comes first; others stand on the checkout page itself.
  if (form.fault && goods.type === 'form-goods') throw new Refusal(form.fault);
  return { ...line, ...form, byForm: cost === undefined ? undefined : centsOf(cost) };
}

/** The lines of each sale: it answers for all of its own together. */
export function bySale({ lines, ...buyer }: Sold) {
  const signs = new Set(lines.map(({ sign }) => sign));
  return [...signs].map((sign) => {
    const sold: Sold = { ...buyer, lines: lines.filter((line) => line.sign === sign) };
    return { sale: saleOf(sign), sold };
  });
}

/** What the sale of some lines says to all of them together; ordinary goods have no offer. */
export function offersFor({ lines, ...buyer }: Sold) {
  const { offer } = saleOf(lines[0]!.sign);
  return offer?.(
    lines.map(({ goods, attr, num, own, usual }) => ({ goods, attr: attr.id, num, own, usual })),
    buyer,
  );
}

/** Why some lines of one sale can't be bought; `all` counts the pieces of some goods in it. Nothing where they can. */
export function whyNotLines(sold: Sold, all: (goods: number) => number) {
  const offers = offersFor(sold);
  const isSame = (one: Line, other: Line) =>
    one.attr.id === other.attr.id && JSON.stringify(one.own) === JSON.stringify(other.own);
  return sold.lines.map((line, at) => {
    const { goods, pick, attr } = line;
    // An order can name the same pieces twice.
    const num = sumOf(sold.lines, (one) => (isSame(one, line) ? one.num : 0));
    const offer = offers?.[at];
    if (attr.gone) return '该规格已下架';
    if (offers && !offer) return '活动已结束';
    if (offer?.begins) return `${minuteText(timeChange(offer.begins))}开始`;
    if (!attr.stock) return '已售罄';
    if (pick.sell_time) return '该商品尚未开售';
    return whyNot(pick, { stock: num <= attr.stock ? Infinity : 0 }, all(goods.id));
  });
}

/** Refuses what can't be bought, `among` all lines that are ordered together. */
export function refuseLines(sold: Sold, among = sold.lines) {
  const all = (goods: number, sign: string) =>
    sumOf(among, (line) => (line.goods.id === goods && line.sign === sign ? line.num : 0));
  for (const { sale, sold: some } of bySale(sold)) {
    const reason = sale.whyNot?.(some);
    if (reason) throw new Refusal(reason);
    const reasons = whyNotLines(some, (goods) => all(goods, some.lines[0]!.sign));
    const at = reasons.findIndex(Boolean);
    if (at >= 0) throw new Refusal(`${some.lines[at]!.goods.name}：${reasons[at]}`);
  }
}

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

/** What lines cost, each with all of its pieces: as their sale says, else as the goods page shows it to this person. */
export function costsOf(sold: Sold) {
  const { user } = sold;
  const { pays } = memberPricesOf(user);
  const costs = new Map<Line, Cost>();
  for (const { sale, sold: some } of bySale(sold)) {
    const { counts } = sale;
    const offers = offersFor(some);
    some.lines.forEach((line, at) => {
      const { goods, pick, attr, num, byForm } = line;
      const offer = offers?.[at];
      const { integral = 0, options } = offer ?? {};
      const original = offer?.cents ?? byForm ?? centsOf(attr.price) * num;
      const isFixed = options || (!offer && byForm !== undefined);
      // What is booked has its member's price in that of its days.
      const asMember = isMemberPrice(pick) && !isFixed && !line.day;
      const asUsual = () => eachOrAll(original, num, (price) => pays(goods, price));
      const member = asMember ? (offer?.member ?? asUsual()) : original;
      const card = counts.card && !isFixed ? ownPriceOf(user, goods) : undefined;
      const now = card ? eachOrAll(member, num, card.pays) : member;
      const discounts = [
        { name: '会员价', cents: member - original },
        ...(card ? [{ name: card.name, cents: now - member }] : []),
      ];
      costs.set(line, {
        original,
        cents: now,
        integral,
        options,
        discounts: discounts.filter(({ cents }) => cents < 0),
      });
    });
  }
  return sold.lines.map((line) => costs.get(line)!);
}
