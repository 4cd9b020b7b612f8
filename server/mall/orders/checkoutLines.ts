import * as v from 'valibot';
import { goodsOf, goodsToPick, type GoodsWithStock, type GoodsRow, type CompleteGoods } from '../goods/goods';
import { readGoodsForm } from './goodsForm';
import { shopOf, whyClosed } from '../goods/shops';
import { memberPricesOf } from '../member';
import { ownPriceOf } from '../plugins';
import { saleOf, type SaleData, type Sold } from '../sale';
import { sumOf } from '../orderRecords';
import type { AccountRow } from '../../base/accountRecords';
import { readJson, Refusal } from '../../base/answer';
import { row } from '../../base/database';
import { id, list, maybe, oneOf, text, whole } from '../../base/shapes';
import { centsOf, dateText, minuteText, timeChange } from '@/resources/base/format';
import type { PreviewLine } from '@/resources/mall/orders/checkout';
import {
  bookingOf,
  daysAfterTap,
  findAvailableDays,
  type PricedDays,
} from '@/resources/mall/goods/bookedDays';
import { isMemberPrice, whyCannotBuy, type GoodsAttr, type GoodsToPick } from '@/resources/mall/goods/goods';
import { discountEachOrAll } from '@/resources/mall/orders/pricing';

// Reads the lines of an order form, refuses lines that the user can't buy, and calculates their prices. Most functions
// take a `Sold`: lines from one shop, their buyer, and the fields of that shop's part of the form (`entry`).

/** A line of an order that isn't placed yet: some pieces of one kind, with the data of the goods from the records. */
export interface Line {
  goods: GoodsRow;
  /** The goods as this user sees them, with their own prices and limits. */
  pick: CompleteGoods<GoodsToPick>;
  /** The kind. For bookings, price and stock are those of the chosen days. */
  attr: GoodsAttr;
  num: number;
  /** The id of the line in the cart; 0 if the goods aren't from there. */
  cart: number;
  /** The name of the sale in which the line is sold, and the sale's own data on it; empty for ordinary goods. */
  sign: string;
  own: SaleData;
  /** The price of a piece outside of sales, in cents, without the user's discounts. */
  usual: number;
  /** The booked days, and how pages write them. */
  days: string[];
  day: string;
  /** The price of each booked day. */
  dayPrices?: PricedDays;
  /** The id of the goods' form, the user's answers, and what is wrong with them. */
  form_id: number;
  form_data: unknown[];
  fault?: string;
  /** The price of the whole line in cents, if the goods' form computes it from the answers. */
  formPrice?: number;
}

/** The picture of a kind, which is that of its first option, such as the colour; empty if that has none. */
export const pictureOf = ({ attr_groups: [first] }: GoodsToPick, { attr_list: [chosen] }: GoodsAttr) =>
  first?.attr_list.find(({ attr_id }) => attr_id === chosen?.attr_id)?.pic_url ?? '';

/** The schema for a record that may come as JSON text; `schema` is that of the record itself. */
export const recordOrJson = <T extends v.GenericSchema>(schema: T) =>
  v.pipe(
    v.unknown(),
    v.transform((value) => (typeof value === 'string' ? readJson(value) : value)),
    schema,
  );

/** A line of an order form. Sales can add fields. */
export const lineForm = v.looseObject({
  id: id(),
  goods_attr_id: id(),
  /** The line of the cart from which the goods come; 0 if they don't. */
  cart_id: id(),
  num: whole('商品数量有误', 1, 9999),
  form_id: maybe(id()),
  form_data: maybe(list(v.unknown())),
});

/** One shop's part of an order form. An id is 0 if nothing is chosen. Sales can add fields, and bookings a `date`. */
export const shopForm = v.looseObject({
  mch_id: id(),
  goods_list: list(lineForm),
  send_type: maybe(oneOf(['', 'express', 'city', 'offline'])),
  store_id: id(),
  user_coupon_id: id(),
  /** 1: the user's points lower the price. */
  use_integral: id(),
  address_id: id(),
  remark: text(200),
  order_form: list(v.unknown()),
});
export type ShopForm = v.InferOutput<typeof shopForm>;

/** The first (`before`) and the last day (`after`) that a user has chosen in the calendar. */
const chosenDays = v.object({ before: text(), after: text() });

/**
 * The fields of a line that depend on its booked days (`date`, unchecked); undefined for goods that aren't booked by
 * the day. Goods with `is_alone` are booked for a single day. With `has_kuatian` the last day is that of departure.
 */
function bookingFor({ form_goods: form }: GoodsToPick, attr: GoodsAttr, date: unknown) {
  if (form?.form_mode_type !== 'calendar') return;
  const { success, output } = v.safeParse(recordOrJson(chosenDays), date);
  if (!success) throw new Refusal('请选择日历信息');
  const { before, after } = output;
  const availableDays = findAvailableDays(form, attr.date, dateText(new Date()));
  // The same days as in the app's calendar, where the user has tapped the first day and then the last.
  const daysFromTo = () => (form.is_alone ? [before] : daysAfterTap(form, [before], after));
  const days = availableDays.has(before) && availableDays.has(after) ? daysFromTo() : [];
  const booking = bookingOf(form, availableDays, days);
  if (!booking) throw new Refusal('所选日期已不可预约，请重新选择');
  const { price, stock } = booking;
  return {
    dayPrices: booking.date.data,
    // The price of the days is already this user's: members have the member price.
    attr: { ...attr, price, price_member: price, stock },
    // On the day of departure the next guest can arrive.
    days: !form.is_alone && form.has_kuatian ? days.slice(0, -1) : days,
    day: form.is_alone ? before : `${before} 至 ${after}`,
  };
}

/** A cache of goods as one user sees them, by goods and sale: several lines can have the same goods. */
export type Picks = Map<string, CompleteGoods<GoodsToPick>>;

/**
 * Builds a line with the goods as this user sees them in its sale. `kind` is the id of the kind, `entry` the sale's own
 * fields of the order.
 */
export function lineOf(
  user: AccountRow,
  goods: GoodsWithStock,
  kind: number,
  {
    entry,
    picks = new Map(),
    ...lineFields
  }: Pick<Line, 'num' | 'cart' | 'sign' | 'own'> &
    Partial<Pick<Line, 'form_id' | 'form_data'>> & { entry?: Sold['entry']; picks?: Picks },
): Line {
  const cacheKey = JSON.stringify([goods.id, lineFields.sign, lineFields.own]);
  const findKind = () => picks.get(cacheKey)?.attr.find(({ id }) => id === kind);
  // The cached goods may lack this kind: `goodsToPick` leaves out kinds that aren't for sale any more, except the one
  // whose id it is given.
  if (!findKind()) picks.set(cacheKey, goodsToPick(goods, user, { ...lineFields, entry, kind }));
  const [pick, attr] = [picks.get(cacheKey)!, findKind()];
  if (!attr) throw new Refusal('请先选规格');
  const usual = row<{ price: number }>('SELECT price FROM mall_attrs WHERE id = ?', kind)!.price;
  return { goods, pick, attr, usual, days: [], day: '', form_id: 0, form_data: [], ...lineFields };
}

/** Reads the sale's own data from the fields of an ordered line; all other fields are dropped. */
function ownOf(sign: string, fields: unknown): SaleData {
  const { own } = saleOf(sign);
  if (!own) return {};
  const { success, output } = v.safeParse(own, fields);
  if (!success) throw new Refusal('填写的内容有误');
  return output;
}

/**
 * The lines of one shop's part of an order form (`entry`). `checkoutSign` names the sale whose checkout has sent the
 * form. A line from the cart can belong to another sale.
 */
export function linesFor(user: AccountRow, entry: ShopForm, checkoutSign: string) {
  const { mch_id, goods_list, date } = entry;
  const shop = shopOf(mch_id);
  // Opening hours don't matter in some sales, such as payments at the counter: for them the shop counts as open.
  const ignoresOpeningHours = saleOf(checkoutSign).replaces?.includes('opening hours');
  const closed = whyClosed(ignoresOpeningHours ? { ...shop, is_open: 1 } : shop);
  if (closed) throw new Refusal([closed, shop.auto_open_text].filter(Boolean).join('。'));
  if (!goods_list.length) throw new Refusal('您还没有选择商品哦~');
  const picks: Picks = new Map();
  return goods_list.map((entryLine): Line => {
    const { id, goods_attr_id, cart_id, form_id, form_data } = entryLine;
    const goods = goodsOf(id);
    if (goods.mch !== mch_id) throw new Refusal('商品不存在', 404);
    // Only the ordinary checkout takes goods from the mall's cart. Some sales have a cart of their own.
    const cart = checkoutSign ? 0 : cart_id;
    const cartLine = row<{ sign: string; own: string }>(
      'SELECT sign, own FROM mall_cart WHERE id = ? AND account = ? AND attr = ?',
      cart,
      user.id,
      goods_attr_id,
    );
    if (cart && !cartLine) throw new Refusal('购物车有变动，请查看购物车或订单');
    const saleFields = cartLine
      ? { sign: cartLine.sign, own: JSON.parse(cartLine.own) as SaleData }
      : { sign: checkoutSign, own: ownOf(checkoutSign, entryLine) };
    // Some sales decide the number of pieces themselves.
    const num = saleOf(saleFields.sign).num?.({ user, entry }) ?? entryLine.num;
    const line = lineOf(user, goods, goods_attr_id, {
      ...saleFields,
      num,
      cart,
      form_id,
      form_data,
      entry,
      picks,
    });
    return withForm({ ...line, ...bookingFor(line.pick, line.attr, date) });
  });
}

/**
 * Adds the checked answers to the goods' form to a line. The form may also decide the line's price (`cost`, in yuan).
 */
function withForm(line: Line): Line {
  const { goods, attr, num } = line;
  const { cost, ...form } = readGoodsForm(goods, line.form_data, Number(attr.price) * num);
  // The form of a booking (`form-goods`) was filled in on a page before the checkout, so wrong answers are refused.
  // Other forms are on the checkout page itself, which can show the fault.
  if (form.fault && goods.type === 'form-goods') throw new Refusal(form.fault);
  return { ...line, ...form, formPrice: cost === undefined ? undefined : centsOf(cost) };
}

/** Groups lines by their sale, as each sale decides on all its lines together. */
export function bySale({ lines, ...buyer }: Sold) {
  const signs = new Set(lines.map(({ sign }) => sign));
  return [...signs].map((sign) => {
    const sold: Sold = { ...buyer, lines: lines.filter((line) => line.sign === sign) };
    return { sale: saleOf(sign), sold };
  });
}

/** The offers of a sale for some of its lines; undefined for ordinary goods. */
export function offersFor({ lines, ...buyer }: Sold) {
  const { offer } = saleOf(lines[0]!.sign);
  return offer?.(
    lines.map(({ goods, attr, num, own, usual }) => ({ goods, attr: attr.id, num, own, usual })),
    buyer,
  );
}

/**
 * Why each of some lines of one sale can't be bought; undefined for those that can. `piecesOf` answers how many pieces
 * of some goods are ordered in all.
 */
export function whyNotLines(sold: Sold, piecesOf: (goods: number) => number) {
  const offers = offersFor(sold);
  const isSameKind = (one: Line, other: Line) =>
    one.attr.id === other.attr.id && JSON.stringify(one.own) === JSON.stringify(other.own);
  return sold.lines.map((line, index) => {
    const { goods, pick, attr } = line;
    // An order can have two lines of the same kind: the stock has to be enough for both.
    const num = sumOf(sold.lines, (one) => (isSameKind(one, line) ? one.num : 0));
    const offer = offers?.[index];
    if (attr.gone) return '该规格已下架';
    if (offers && !offer) return '活动已结束';
    if (offer?.begins) return `${minuteText(timeChange(offer.begins))}开始`;
    if (!attr.stock) return '已售罄';
    // The seconds until the goods are for sale.
    if (pick.sell_time) return '该商品尚未开售';
    // `whyCannotBuy` compares one number with the stock and with the user's limits. It gets the pieces of all kinds of
    // the goods, as the limits count these. The stock is only for this kind, so it is compared here.
    const isInStock = num <= attr.stock;
    return whyCannotBuy(pick, { stock: isInStock ? Infinity : 0 }, piecesOf(goods.id));
  });
}

/** Refuses one shop's lines if they can't be bought. `orderedTogether` are the lines of all shops in the order. */
export function refuseLines(sold: Sold, orderedTogether = sold.lines) {
  const piecesOf = (goods: number, sign: string) =>
    sumOf(orderedTogether, (line) => (line.goods.id === goods && line.sign === sign ? line.num : 0));
  for (const { sale, sold: soldInSale } of bySale(sold)) {
    const reason = sale.whyNot?.(soldInSale);
    if (reason) throw new Refusal(reason);
    const lineReasons = whyNotLines(soldInSale, (goods) => piecesOf(goods, soldInSale.lines[0]!.sign));
    const index = lineReasons.findIndex(Boolean);
    if (index >= 0) throw new Refusal(`${soldInSale.lines[index]!.goods.name}：${lineReasons[index]}`);
  }
}

/** The price of a line with all its pieces, in cents. */
export interface Cost {
  /** The price without this user's discounts. */
  original: number;
  /** The price for this user. */
  cents: number;
  /** The points to be paid beside the money. */
  integral: number;
  /** The chosen options, if they aren't a kind of the goods, but come from a form of the sale. */
  options?: PreviewLine['attr_list'];
  /** The user's discounts: their `cents` are negative. */
  discounts: { name: string; cents: number }[];
}

/** The cost of each line with all its pieces: the sale's price, or else the one that the goods page shows this user. */
export function costsOf(sold: Sold) {
  const { user } = sold;
  const { memberPriceOf } = memberPricesOf(user);
  const costs = new Map<Line, Cost>();
  for (const { sale, sold: soldInSale } of bySale(sold)) {
    const offers = offersFor(soldInSale);
    soldInSale.lines.forEach((line, index) => {
      const { goods, pick, attr, num, formPrice } = line;
      const offer = offers?.[index];
      const { integral = 0, options } = offer ?? {};
      // The price in three steps: for everybody (`original`), for members, and with the paid member card. Discounts
      // apply to the price of a piece, as pages show it, or to a total that can't be divided (`discountEachOrAll`).
      const original = offer?.cents ?? formPrice ?? centsOf(attr.price) * num;
      // Members and card holders pay as much as others if the sale has options of its own, or the goods' form has
      // computed the price.
      const isFixed = options || (!offer && formPrice !== undefined);
      // The price of a booking is already the member's.
      const hasMemberPrice = isMemberPrice(pick) && !isFixed && !line.day;
      const usualMemberPrice = () => discountEachOrAll(original, num, (price) => memberPriceOf(goods, price));
      const memberCents = hasMemberPrice ? (offer?.member ?? usualMemberPrice()) : original;
      /** The discount of the user's paid member card: its name, and what the user pays (`pays`). */
      const card = sale.allowedDiscounts.card && !isFixed ? ownPriceOf(user, goods) : undefined;
      const finalCents = card ? discountEachOrAll(memberCents, num, card.pays) : memberCents;
      const discounts = [
        { name: '会员价', cents: memberCents - original },
        ...(card ? [{ name: card.name, cents: finalCents - memberCents }] : []),
      ];
      costs.set(line, {
        original,
        cents: finalCents,
        integral,
        options,
        discounts: discounts.filter(({ cents }) => cents < 0),
      });
    });
  }
  return sold.lines.map((line) => costs.get(line)!);
}
