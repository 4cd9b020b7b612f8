import * as v from 'valibot';
import { bookableDays, bookingFormOf } from './bookedDays';
import { isReminded } from './sellTime';
import './shelves';
import { isPartner, memberPricesOf } from '../member';
import { boughtBy } from '../refundRecords';
import { piecesHadElsewhere, marksFor } from '../plugins';
import { offerOf, pageIn, saleOf, type SaleData } from '../sale';
import { fillShelves } from '../seeds/fill';
import type { AccountRow } from '../../base/accountRecords';
import { answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, table } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { id, maybe, oneOf, unread } from '../../base/shapes';
import type { PageAsked } from '@/resources/base/call';
import { centsText } from '@/resources/base/format';
import type { DetailBlock } from '@/resources/mall/goods/description';
import {
  goodsAttr,
  recommendedGoods,
  type AttrGroup,
  type Approval,
  type GoodsAttr,
  type GoodsDetail,
  type GoodsToPick,
  type GoodsType,
  type MallGoods,
} from '@/resources/mall/goods/goods';
import type { SaleMarks, Sign } from '@/resources/mall/sale';

/** Goods of the mall or of a shop. Their kinds, such as colours and sizes, are `AttrRow`s. */
export interface GoodsRow {
  id: number;
  /** The id of their shop; 0 for the mall itself. */
  mch: number;
  type: GoodsType;
  name: string;
  /**
   * The original name of the goods. The mall's sales and pages find them by it, even if their shop has renamed them.
   * Empty for most goods.
   */
  called: string;
  unit: string;
  cover: string;
  /** The path of a video; empty if there is none. */
  video: string;
  /** The price that is shown struck through, in cents. */
  original: number;
  sold: number;
  /** 1: there is no fixed price, buyers have to ask for it. */
  negotiable: 0 | 1;
  /** 1: members pay less, according to their level. */
  member: 0 | 1;
  /** The price for holders of the paid member card, in tenths of the usual one: "9.5"; empty if they pay the same. */
  vip: string;
  /** 1: the mall has closed their shop. */
  shut: 0 | 1;
  /** 1: the shop has deleted the goods. Carts and orders still refer to them. */
  gone: 0 | 1;
  /** 1: the goods can be bought: their shop offers them, and isn't shut. */
  onShelf: 0 | 1;
  /** Whether the mall has approved the goods of a merchant. */
  approval: Approval;
  /** The number of times that the shop has saved the goods. */
  edition: number;
  /** When the sale of the goods begins, in milliseconds since 1970; 0 if it has begun. */
  sellAt: number;
  /** The fewest and the most pieces that a user can buy; 0 for no limit. */
  least: number;
  most: number;
  /** 1: subsidised for residents. Users who sell for the mall (partners) can't buy the goods. */
  subsidised: 0 | 1;
  /** The option groups as JSON. */
  groups: string;
  /** How the goods are booked by the day, as JSON; null for other goods. */
  form: string | null;
  /** The ways of delivery, separated by commas; null for all that the shop has. */
  ways: string | null;
  /** The `Reward` for buying the goods, as JSON. */
  award: string;
  /** The `PageText` of the goods, as JSON. */
  page: string;
}

/** A kind of goods: one combination of their options. */
interface AttrRow {
  id: number;
  goods: number;
  /** The ids of its options, one of each group, as JSON. */
  options: string;
  stock: number;
  /** In cents. */
  price: number;
  /** For a deleted kind, its options as JSON; null for all others. */
  gone: string | null;
}

/**
 * The texts and pictures of a goods page, as the shop has written them. `limit` is its remark on the delivery:
 * "冷冻食品，不走快递"
 */
export type PageText = Pick<
  CompleteGoods<GoodsDetail>,
  | ('subtitle' | 'newtime' | 'pic_url' | 'services' | 'guarantee_title' | 'guarantee_pic')
  | ('param_name' | 'param_content' | 'express')
> & { limit: string; detail: DetailBlock[] };

// `shelved` 1: the shop offers the goods; whether they can be bought is in `onShelf`. The long texts are the last
// columns, so that a search for goods needn't read them.
table(
  `CREATE TABLE mall_goods (
    id INTEGER PRIMARY KEY, mch INTEGER NOT NULL DEFAULT 0, type TEXT NOT NULL DEFAULT 'goods', name TEXT NOT NULL,
    called TEXT NOT NULL DEFAULT '', unit TEXT NOT NULL, cover TEXT NOT NULL, video TEXT NOT NULL DEFAULT '',
    original INTEGER NOT NULL DEFAULT 0, sold INTEGER NOT NULL DEFAULT 0, negotiable INTEGER NOT NULL DEFAULT 0,
    member INTEGER NOT NULL DEFAULT 0, vip TEXT NOT NULL DEFAULT '', shelved INTEGER NOT NULL DEFAULT 0,
    shut INTEGER NOT NULL DEFAULT 0, gone INTEGER NOT NULL DEFAULT 0, approval INTEGER NOT NULL DEFAULT 0,
    edition INTEGER NOT NULL DEFAULT 0, sellAt INTEGER NOT NULL DEFAULT 0, least INTEGER NOT NULL DEFAULT 0,
    most INTEGER NOT NULL DEFAULT 0, subsidised INTEGER NOT NULL DEFAULT 0, groups TEXT NOT NULL DEFAULT '[]',
    form TEXT, ways TEXT, onShelf INTEGER AS (shelved AND NOT shut AND NOT gone), award TEXT NOT NULL DEFAULT '{}',
    page TEXT NOT NULL DEFAULT '{}'
  );
  CREATE INDEX mall_goods_sold ON mall_goods (onShelf, sold);
  CREATE INDEX mall_goods_at ON mall_goods (mch, onShelf, sold);
  CREATE INDEX mall_goods_named ON mall_goods (onShelf, id, name, negotiable);
  CREATE TABLE mall_attrs (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES mall_goods, options TEXT NOT NULL,
    stock INTEGER NOT NULL CHECK (stock >= 0), price INTEGER NOT NULL, gone TEXT
  );
  CREATE INDEX mall_attrs_of ON mall_attrs (goods, price);`,
  fillShelves,
);

/** Goods with the total stock and the lowest price of their kinds. */
export type GoodsWithStock = GoodsRow & { stock: number; cheapest: number };

/** Reads goods in the order of `ids`; in the query, `found.key` is an id's position. */
const readGoods = (ids: number[], where = 'TRUE') =>
  rows<GoodsWithStock>(
    `SELECT mall_goods.*, sum(stock) AS stock, min(price) AS cheapest
     FROM json_each(?) AS found JOIN mall_goods ON mall_goods.id = found.value
       JOIN mall_attrs ON goods = mall_goods.id AND mall_attrs.gone IS NULL
     WHERE ${where} GROUP BY found.key ORDER BY found.key`,
    JSON.stringify(ids),
  );

/** Like `readGoods`, without deleted goods. */
const readListedGoods = (found: { id: number }[]) =>
  readGoods(
    found.map(({ id }) => id),
    'mall_goods.gone = 0',
  );

/**
 * Adds goods for something that is ordered from a page of its own, such as a member card. No list or office shows these
 * goods: see `orderOnlyTable` of a `Plugin`.
 */
export const addOrderOnlyGoods = (goods: { name: string; unit: string; cover: string; groups?: string }) =>
  insert('mall_goods', goods);

/**
 * Finds goods by a condition in SQL, which can end with ORDER BY and LIMIT. Pass input from outside in `values`.
 * Deleted goods are never found. Stock and prices are only read for the goods found.
 */
export function findGoods(where: string, ...values: (string | number | null)[]) {
  return readListedGoods(rows(`SELECT id FROM mall_goods WHERE ${where}`, ...values));
}

/** Finds one page of goods. */
export function pageOfGoods(asked: PageAsked, where: string, ...values: (string | number | null)[]) {
  const sql = `SELECT id FROM mall_goods WHERE ${where}`;
  const { list, pagination } = mallPageOfRows<{ id: number }>(asked, sql, ...values);
  return { list: readListedGoods(list), pagination };
}

/** Goods by their id, also deleted ones, as orders and carts refer to them. */
export function goodsOf(id: number) {
  const [goods] = readGoods([id]);
  if (!goods) throw new Refusal('商品不存在', 404);
  return goods;
}

/** The id of the goods whose original name (`called`) begins with this text; undefined if there are none. */
export const idCalled = (beginning: string) =>
  row<{ id: number }>('SELECT id FROM mall_goods WHERE instr(called, ?) = 1 ORDER BY id', beginning)?.id;
/** The goods whose original name begins with this text. */
export const goodsCalled = (beginning: string) => goodsOf(idCalled(beginning)!);

/** The sale in which goods are shown or bought. */
export interface SaleContext {
  sign: string;
  /** The sale's own data on the line of a cart or an order, such as an hour. */
  own?: SaleData;
  /** The fields that the sale's page sends with an order. */
  entry?: Record<string, unknown>;
  /** The id of a kind that the user already has in a cart or as a prize: it is included even if it was deleted. */
  kind?: number;
}
const withoutSale: SaleContext = { sign: '' };

/** All kinds of some goods, each with the price of a piece in the sale, and its member price there (`member`). */
function kindsOf(
  goods: GoodsRow[],
  user: AccountRow | undefined,
  { sign, own = {}, entry, kind }: SaleContext,
) {
  const sale = saleOf(sign);
  const { memberPriceOf } = memberPricesOf(user);
  const byId = new Map(goods.map((one) => [one.id, one]));
  return rows<AttrRow>(
    `SELECT * FROM mall_attrs WHERE goods IN (SELECT value FROM json_each(?)) AND (gone IS NULL OR id = ?)
     ORDER BY id`,
    JSON.stringify([...byId.keys()]),
    kind ?? 0,
  ).map((attr) => {
    const goodsOfKind = byId.get(attr.goods)!;
    const wanted = { goods: goodsOfKind, attr: attr.id, num: 1, usual: attr.price, own };
    const offer = offerOf(sale, wanted, { user, entry });
    const price = offer?.cents ?? attr.price;
    // A sale with its own stock only limits the pieces by `offer.left`.
    const stock = sale.stock ? UNLIMITED_STOCK : attr.stock;
    return {
      ...attr,
      offer,
      price,
      member: sale.allowedDiscounts.member ? (offer?.member ?? memberPriceOf(goodsOfKind, price)) : price,
      // A kind without an offer isn't in the sale.
      stock: offer ? Math.min(stock, offer.left ?? UNLIMITED_STOCK) : 0,
    };
  });
}

/**
 * Finds the goods that a sale really offers now, among those that meet the condition `where`, and answers them as a
 * condition in SQL. While a sale runs, shops can delete the kinds that it needs, or lower their prices below the
 * sale's.
 */
export function offeredIn(sign: string, where: string, context: Omit<SaleContext, 'sign'> = {}) {
  const found = findGoods(where);
  const kinds = kindsOf(found, undefined, { sign, ...context }).filter(({ offer }) => offer);
  return `mall_goods.id IN (${[...new Set(kinds.map(({ goods }) => goods))].join()})`;
}

/** The number that stands for an unlimited stock. */
const UNLIMITED_STOCK = 9999;

/** The fields of goods that don't cost less with the paid member card. */
const noCardDiscount = { discount: '', is_vip_card_user: 0 } as const;

/** Fields that only matter when a user chooses a kind, and that lists leave out. */
type NotInLists<Goods> = Goods extends GoodsToPick ? never : 'is_finish_sell' | 'limit_buy' | 'goods_num';
/** Goods with all fields that this server fills in; other servers may leave some out. */
export type CompleteGoods<Goods extends MallGoods> = Goods &
  Required<Omit<Goods, keyof SaleMarks | 'form_goods' | 'extra_quick_share' | NotInLists<Goods>>>;

/** Goods as lists show them to this user. In a sale, the price is that of the cheapest kind. */
export const shownGoods = (
  found: GoodsWithStock[],
  user?: AccountRow,
  sign = '',
  context: Omit<SaleContext, 'sign'> = {},
) => shownWith(found, user, { sign, ...context }, sign ? kindsOf(found, user, { sign, ...context }) : []);

/** The points that a sale asks for a kind, beside the money. */
const pointsOf = ({ offer }: ReturnType<typeof kindsOf>[number]) => offer?.integral ?? 0;

/** Like `shownGoods`; the caller has already read the `kinds` of the goods with their prices in the sale. */
function shownWith(
  found: GoodsWithStock[],
  user: AccountRow | undefined,
  { sign, entry }: SaleContext,
  kinds: ReturnType<typeof kindsOf>,
) {
  const { isMember, memberPriceOf } = memberPricesOf(user);
  const isPartnerOfMall = isPartner(user);
  const sale = saleOf(sign);
  const { allowedDiscounts } = sale;
  /** The fields that plugins add to goods in lists. */
  const pluginFieldsOf = marksFor(user);
  return found.map((goods): CompleteGoods<MallGoods> => {
    const { id, mch: mch_id, type, name, unit, sold: sales, cheapest } = goods;
    const offered = sign ? kinds.filter((kind) => kind.goods === id && kind.offer) : [];
    const [lowest] = offered.sort((one, other) => one.price - other.price || pointsOf(one) - pointsOf(other));
    const price = lowest?.price ?? cheapest;
    return {
      id,
      mch_id,
      type,
      name,
      unit,
      sales,
      sign: sign as Sign | '',
      goods_stock: sign ? offered.reduce((sum, { stock }) => sum + stock, 0) : goods.stock,
      page_url: pageIn(sign, id, mch_id, entry),
      cover_pic: goods.cover,
      video_url: goods.video,
      ...(lowest?.offer!.integral && { integral: lowest.offer!.integral }),
      price: centsText(price),
      // The price that is struck through: in a sale, the usual one.
      original_price: centsText(sign ? cheapest : goods.original),
      is_negotiable: goods.negotiable,
      // 1: this user pays `level_price`, the price for members.
      is_level: goods.member && isMember && allowedDiscounts.member ? 1 : 0,
      level_price: centsText(lowest?.offer!.member ?? memberPriceOf(goods, price)),
      buy_goods_auth: !(goods.subsidised && isPartnerOfMall),
      // The plugin of the paid member card replaces this, unless the sale excludes the card.
      vip_card_appoint: noCardDiscount,
      ...pluginFieldsOf(goods),
      ...sale.marks?.(goods),
      ...(!allowedDiscounts.card && { vip_card_appoint: noCardDiscount }),
    };
  });
}

/** The options of a kind, one of each group. */
function chosenIn(groups: AttrGroup[], { options, gone }: Pick<AttrRow, 'options' | 'gone'>) {
  if (gone) return JSON.parse(gone) as GoodsAttr['attr_list'];
  const chosen = JSON.parse(options) as number[];
  return groups.map(({ attr_group_id, attr_group_name, attr_list }, index) => {
    const { attr_id, attr_name } = attr_list.find((option) => option.attr_id === chosen[index])!;
    return { attr_group_id, attr_group_name, attr_id, attr_name };
  });
}

/** The option groups, reduced to the options of some `kinds`. */
function groupsWith(groups: AttrGroup[], kinds: Pick<AttrRow, 'options'>[]) {
  const optionIds = new Set(kinds.flatMap(({ options }) => JSON.parse(options) as number[]));
  return groups.map(({ attr_list, ...group }) => ({
    ...group,
    attr_list: attr_list.filter(({ attr_id }) => optionIds.has(attr_id)),
  }));
}

/** The options of a kind by its id, also of a deleted one. */
export function optionsOf(kind: number) {
  const attr = row<AttrRow>('SELECT * FROM mall_attrs WHERE id = ?', kind)!;
  return chosenIn(JSON.parse(goodsOf(attr.goods).groups), attr);
}

/** The fewest and the most pieces of some goods that this user can buy: by the sale, or else by the shop. */
function purchaseLimits(goods: GoodsRow, kinds: ReturnType<typeof kindsOf>, sign: string, user?: AccountRow) {
  const { replaces = [] } = saleOf(sign);
  // A sale's limits are for all kinds of the goods together: each kind's offer has the same.
  const limitOfSale = kinds.find(({ offer }) => offer?.limit)?.offer!.limit;
  const leastInSale = kinds.find(({ offer }) => offer?.least)?.offer!.least;
  // 0: no limit.
  const most = limitOfSale?.most ?? (replaces.includes('most') ? 0 : goods.most);
  // The pieces that this user has bought in the mall, or got elsewhere, as from the older points shop. A sale with a
  // limit of its own counts them itself.
  const bought =
    user && most && !limitOfSale ? boughtBy(user.id, goods.id) + piecesHadElsewhere(user.id, goods.id) : 0;
  return {
    min_number: Math.max(1, leastInSale ?? (replaces.includes('least') ? 1 : goods.least)),
    limit_buy: {
      status: most ? 1 : 0,
      rest_number: limitOfSale?.rest ?? Math.max(0, most - bought),
      text: most ? `每人限购${most}${goods.unit}` : '',
    },
  } as const;
}

/** Goods with all that the app needs to let this user choose a kind and a number: kinds, prices, stock and limits. */
export function goodsToPick(
  goods: GoodsWithStock,
  user?: AccountRow,
  context = withoutSale,
): CompleteGoods<GoodsToPick> {
  const { isMember } = memberPricesOf(user);
  // `replaces`: the usual conditions for buying goods that don't apply in the sale.
  const { allowedDiscounts, replaces = [] } = saleOf(context.sign);
  const groups = JSON.parse(goods.groups) as AttrGroup[];
  const form = bookingFormOf(goods);
  const allKinds = kindsOf([goods], user, context);
  const offeredKinds = allKinds.filter(({ offer }) => offer);
  // A kind without an offer isn't in the sale, and is only shown if the user already has it.
  const kinds = allKinds.filter((kind) => kind.offer || kind.id === context.kind);
  /** The lowest and the highest price of the kinds. */
  const priceRange = (field: 'price' | 'member') => {
    const prices = (offeredKinds.length ? offeredKinds : allKinds).map((attr) => attr[field]);
    return [centsText(Math.min(...prices)), centsText(Math.max(...prices))] as const;
  };
  const [price_min, price_max] = priceRange('price');
  const [price_member_min, price_member_max] = priceRange('member');
  const attr = kinds.map((kind): GoodsAttr => {
    const { id, stock, price, member, offer } = kind;
    return {
      id,
      goods_id: goods.id,
      stock,
      price: centsText(price),
      price_member: centsText(member),
      // A deleted kind can't be bought, except in sales for which the shelf doesn't matter.
      ...(kind.gone && !replaces.includes('on the shelf') && { stock: 0, gone: true as const }),
      ...(offer?.integral && { integral: offer.integral }),
      attr_list: chosenIn(groups, kind),
      ...(form && { date: bookableDays(form, { id, stock, member, price: isMember ? member : price }) }),
    };
  });
  // The seconds until the goods are for sale.
  const sell_time = replaces.includes('start of sale')
    ? 0
    : Math.max(0, Math.ceil((goods.sellAt - Date.now()) / 1000));
  return {
    ...shownWith([goods], user, context, kinds)[0]!,
    ...(replaces.includes('priced') && { is_negotiable: 0 }),
    ...(replaces.includes('for everybody') && { buy_goods_auth: true }),
    // If the sale only has some of the kinds, the options of all others are left out.
    attr_groups: kinds.length && kinds.length < allKinds.length ? groupsWith(groups, kinds) : groups,
    attr,
    ...(form && { form_goods: form }),
    goods_num: attr.reduce((sum, { stock }) => sum + stock, 0),
    price_min,
    price_max,
    price_member_min,
    price_member_max,
    // 1: this user pays the member price. 2: only others do.
    level_show: goods.member && allowedDiscounts.member ? (isMember ? 1 : 2) : 0,
    ...purchaseLimits(goods, kinds, context.sign, user),
    is_finish_sell: !goods.onShelf && !replaces.includes('on the shelf'),
    sell_time,
    template_message_list: sell_time ? ['sale-start'] : [],
    is_remind: user && isReminded(user.id, goods.id) ? 1 : 0,
  };
}

/** Goods by their id, for this user to choose from. */
export const goodsForPicker = (id: number, user?: AccountRow) => goodsToPick(goodsOf(id), user);

// The kinds of some goods, for choosing one. If the user changes the kind of a line in the cart, `cart_id` names that
// line: then prices and stock are those of the line's sale.
answerAll(goodsAttr, v.object({ id: id(), mch_id: unread, cart_id: maybe(id()) }), ({ asked, user }) => {
  const cartLine =
    asked.cart_id && user
      ? row<{ sign: string; own: string }>(
          'SELECT sign, own FROM mall_cart WHERE id = ? AND account = ?',
          asked.cart_id,
          user.id,
        )
      : undefined;
  const context = cartLine && { sign: cartLine.sign, own: JSON.parse(cartLine.own) as SaleData };
  return goodsToPick(goodsOf(asked.id), user, context);
});

/** The number of recommended goods. */
const RECOMMENDED = 8;
/** The ids of goods that share a category with some others, in SQL; the parameter ?1 is the id of those. */
const RELATED_GOODS_SQL = `SELECT goods FROM mall_goods_categories
  WHERE category IN (SELECT category FROM mall_goods_categories WHERE goods = ?1)`;
/** At most `limit` best-selling goods that share a category with some goods ('IN'), or don't ('NOT IN'). */
const bestSelling = (operator: 'IN' | 'NOT IN', goods: number, limit: number) =>
  findGoods(
    `onShelf = 1 AND id ${operator} (${RELATED_GOODS_SQL}) AND id <> ?1 ORDER BY sold DESC, id DESC LIMIT ?2`,
    goods,
    limit,
  );

// Recommends best-selling goods: first those of the same categories, then others. Sold-out goods come last. `type` is
// the page that asks: all get the same answer.
answerAll(
  recommendedGoods,
  v.object({ goods_id: maybe(id()), type: oneOf(['', 'goods', 'order_pay', 'order_comment']) }),
  ({ asked: { goods_id }, user }) => {
    const related = bestSelling('IN', goods_id, RECOMMENDED);
    const others = bestSelling('NOT IN', goods_id, RECOMMENDED - related.length);
    const found = [...related, ...others].sort((one, other) => Number(!one.stock) - Number(!other.stock));
    return {
      list: shownGoods(found, user),
      // `list_style` 2: the goods stand in two columns.
      comment_style: { text: '您或许喜欢', text_color: '', pic_url: '', list_style: 2 },
    };
  },
);
