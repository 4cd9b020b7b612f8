import * as v from 'valibot';
import { bookableDays, formOf } from './bookedDays';
import { isReminded } from './sellTime';
import './shelves';
import { isPartner, memberPricesOf } from '../member';
import { boughtBy } from '../refundRecords';
import { hadElsewhere, marksFor } from '../plugins';
import { offerOf, pageIn, saleOf, type Own } from '../sale';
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

export interface GoodsRow {
  id: number;
  /** 0 stands for the mall itself. */
  mch: number;
  type: GoodsType;
  name: string;
  /** What the mall's programmes know them by, whatever their shop calls them since; empty for most. */
  called: string;
  unit: string;
  cover: string;
  /** Empty without one. */
  video: string;
  /** In cents; struck through. */
  original: number;
  sold: number;
  /** The price has to be asked for. */
  negotiable: 0 | 1;
  /** Members pay less for them, each as their level says. */
  member: 0 | 1;
  /** What a holder of the member card pays, in tenths; empty without one. */
  vip: string;
  /** 1: the mall has closed their shop. */
  shut: 0 | 1;
  /** 1: their shop has deleted them. Carts and orders still know them. */
  gone: 0 | 1;
  /** Their shop offers them, and it isn't shut. */
  onShelf: 0 | 1;
  /** How far the mall is with letting a merchant offer them. */
  approval: Approval;
  /** Counts how often their shop has saved them. */
  edition: number;
  /** Until then nobody can buy them; 0 for now. */
  sellAt: number;
  /** The fewest and the most pieces that one person can have; 0 for as many as they like. */
  least: number;
  most: number;
  /** Nothing for partners: what residents get cheaper is for residents. */
  subsidised: 0 | 1;
  /** The option groups as JSON. */
  groups: string;
  /** How they are booked, as JSON. */
  form: string | null;
  /** The ways in which they can be had, separated by commas; null for all that their shop has. */
  ways: string | null;
  /** What one gets for buying them, as the JSON of a `Reward`. */
  award: string;
  /** What the page says besides, as JSON. */
  page: string;
}

interface AttrRow {
  id: number;
  goods: number;
  /** The ids of its options, one of each group, as JSON. */
  options: string;
  stock: number;
  /** In cents. */
  price: number;
  /** What was chosen, as JSON, of a kind that the goods have no more; null for all others. */
  gone: string | null;
}

/** What a goods page says that nothing has to be worked out for. */
export type PageText = Pick<
  Whole<GoodsDetail>,
  | ('subtitle' | 'newtime' | 'pic_url' | 'services' | 'guarantee_title' | 'guarantee_pic')
  | ('param_name' | 'param_content' | 'express')
> & { limit: string; detail: DetailBlock[] };

// The long texts stand last: whoever looks for goods doesn't read that far.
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

/** Some goods, with what all their kinds come to. */
export type Counted = GoodsRow & { stock: number; cheapest: number };

const counted = (ids: number[], where = 'TRUE') =>
  rows<Counted>(
    `SELECT mall_goods.*, sum(stock) AS stock, min(price) AS cheapest
     FROM json_each(?) AS found JOIN mall_goods ON mall_goods.id = found.value
       JOIN mall_attrs ON goods = mall_goods.id AND mall_attrs.gone IS NULL
     WHERE ${where} GROUP BY found.key ORDER BY found.key`,
    JSON.stringify(ids),
  );

const listed = (found: { id: number }[]) =>
  counted(
    found.map(({ id }) => id),
    'mall_goods.gone = 0',
  );

/** Adds goods that stand among all others just to be ordered, from pages of their own (`beside` of a plugin). */
export const addBeside = (goods: { name: string; unit: string; cover: string; groups?: string }) =>
  insert('mall_goods', goods);

/**
 * Goods by a condition of ours, which may name an order and a limit; what comes from outside stands in `values`. Only
 * the goods that are found are read whole and counted, however many there are. Deleted ones are in no list.
 */
export function findGoods(where: string, ...values: (string | number | null)[]) {
  return listed(rows(`SELECT id FROM mall_goods WHERE ${where}`, ...values));
}

/** One page of them. */
export function pageOfGoods(asked: PageAsked, where: string, ...values: (string | number | null)[]) {
  const sql = `SELECT id FROM mall_goods WHERE ${where}`;
  const { list, pagination } = mallPageOfRows<{ id: number }>(asked, sql, ...values);
  return { list: listed(list), pagination };
}

/** Some goods by their number, also when they have been deleted: orders and carts hold them. */
export function goodsOf(id: number) {
  const [goods] = counted([id]);
  if (!goods) throw new Refusal('商品不存在', 404);
  return goods;
}

/** The goods that a programme of the mall means by the beginning of their first name; an operator may have none such. */
export const idCalled = (start: string) =>
  row<{ id: number }>('SELECT id FROM mall_goods WHERE instr(called, ?) = 1 ORDER BY id', start)?.id;
export const goodsCalled = (start: string) => goodsOf(idCalled(start)!);

/** Where goods are sold: in which sale, and what a line of theirs carries for it. */
export interface Within {
  sign: string;
  own?: Own;
  /** What the sale has put into the order. */
  entry?: Record<string, unknown>;
  /** A kind that somebody has already, in a cart or as a prize: it is there also when the goods have it no more. */
  kind?: number;
}
const ordinary: Within = { sign: '' };

/** All kinds of some goods, each with what a piece costs this person there. */
function kindsOf(goods: GoodsRow[], user: AccountRow | undefined, { sign, own = {}, entry, kind }: Within) {
  const [sale, { pays }] = [saleOf(sign), memberPricesOf(user)];
  const byId = new Map(goods.map((one) => [one.id, one]));
  return rows<AttrRow>(
    `SELECT * FROM mall_attrs WHERE goods IN (SELECT value FROM json_each(?)) AND (gone IS NULL OR id = ?)
     ORDER BY id`,
    JSON.stringify([...byId.keys()]),
    kind ?? 0,
  ).map((attr) => {
    const of = byId.get(attr.goods)!;
    const wanted = { goods: of, attr: attr.id, num: 1, usual: attr.price, own };
    const offer = offerOf(sale, wanted, { user, entry });
    const price = offer?.cents ?? attr.price;
    const most = sale.stock ? MANY : attr.stock;
    return {
      ...attr,
      offer,
      price,
      member: sale.counts.member ? (offer?.member ?? pays(of, price)) : price,
      stock: offer ? Math.min(most, offer.left ?? MANY) : 0,
    };
  });
}

/**
 * The condition for those of some goods of which a sale still has a kind to offer: shops replace kinds and change prices
 * while it runs. The condition for all of them is ours.
 */
export function offeredIn(sign: string, where: string, within: Omit<Within, 'sign'> = {}) {
  const found = findGoods(where);
  const kinds = kindsOf(found, undefined, { sign, ...within }).filter(({ offer }) => offer);
  return `mall_goods.id IN (${[...new Set(kinds.map(({ goods }) => goods))].join()})`;
}

/** Of what takes no pieces from the stock there are always enough. */
const MANY = 9999;

const noCard = { discount: '', is_vip_card_user: 0 } as const;

/** What lists don't say of goods: nobody has begun to choose there. */
type NotInLists<Goods> = Goods extends GoodsToPick ? never : 'is_finish_sell' | 'limit_buy' | 'goods_num';
/** All that holds for goods is said here, whatever else other servers leave out. */
export type Whole<Goods extends MallGoods> = Goods &
  Required<Omit<Goods, keyof SaleMarks | 'form_goods' | 'extra_quick_share' | NotInLists<Goods>>>;

/**
 * As this person's lists have them; those of a sale name the least that one of their kinds costs in it. `within` is what
 * else is known of that.
 */
export const shownGoods = (
  found: Counted[],
  user?: AccountRow,
  sign = '',
  within: Omit<Within, 'sign'> = {},
) => shownWith(found, user, { sign, ...within }, sign ? kindsOf(found, user, { sign, ...within }) : []);

const pointsOf = ({ offer }: ReturnType<typeof kindsOf>[number]) => offer?.integral ?? 0;

/** The same, where a sale has been asked for its `kinds` already. */
function shownWith(
  found: Counted[],
  user: AccountRow | undefined,
  { sign, entry }: Within,
  kinds: ReturnType<typeof kindsOf>,
) {
  const [{ isMember, pays }, partner, sale] = [memberPricesOf(user), isPartner(user), saleOf(sign)];
  const { counts } = sale;
  const marksOf = marksFor(user);
  return found.map((goods): Whole<MallGoods> => {
    const { id, mch: mch_id, type, name, unit, sold: sales, cheapest } = goods;
    const own = sign ? kinds.filter((kind) => kind.goods === id && kind.offer) : [];
    const [least] = own.sort((one, other) => one.price - other.price || pointsOf(one) - pointsOf(other));
    const price = least?.price ?? cheapest;
    return {
      id,
      mch_id,
      type,
      name,
      unit,
      sales,
      sign: sign as Sign | '',
      goods_stock: sign ? own.reduce((sum, { stock }) => sum + stock, 0) : goods.stock,
      page_url: pageIn(sign, id, mch_id, entry),
      cover_pic: goods.cover,
      video_url: goods.video,
      ...(least?.offer!.integral && { integral: least.offer!.integral }),
      price: centsText(price),
      original_price: centsText(sign ? cheapest : goods.original),
      is_negotiable: goods.negotiable,
      is_level: goods.member && isMember && counts.member ? 1 : 0,
      level_price: centsText(least?.offer!.member ?? pays(goods, price)),
      buy_goods_auth: !(goods.subsidised && partner),
      vip_card_appoint: noCard,
      ...marksOf(goods),
      ...sale.marks?.(goods),
      ...(!counts.card && { vip_card_appoint: noCard }),
    };
  });
}

/** What a kind of some goods is: an option of each group. */
function chosenIn(groups: AttrGroup[], { options, gone }: Pick<AttrRow, 'options' | 'gone'>) {
  if (gone) return JSON.parse(gone) as GoodsAttr['attr_list'];
  const chosen = JSON.parse(options) as number[];
  return groups.map(({ attr_group_id, attr_group_name, attr_list }, at) => {
    const { attr_id, attr_name } = attr_list.find((option) => option.attr_id === chosen[at])!;
    return { attr_group_id, attr_group_name, attr_id, attr_name };
  });
}

/** What can be chosen where not all kinds are there. */
function groupsWith(groups: AttrGroup[], kinds: Pick<AttrRow, 'options'>[]) {
  const there = new Set(kinds.flatMap(({ options }) => JSON.parse(options) as number[]));
  return groups.map(({ attr_list, ...group }) => ({
    ...group,
    attr_list: attr_list.filter(({ attr_id }) => there.has(attr_id)),
  }));
}

/** The same by its number, also when the goods have it no more. */
export function optionsOf(kind: number) {
  const attr = row<AttrRow>('SELECT * FROM mall_attrs WHERE id = ?', kind)!;
  return chosenIn(JSON.parse(goodsOf(attr.goods).groups), attr);
}

/** What somebody needs to choose of some goods, and what the rules ask. */
export function goodsToPick(goods: Counted, user?: AccountRow, within = ordinary): Whole<GoodsToPick> {
  const { isMember } = memberPricesOf(user);
  const { counts, replaces = [] } = saleOf(within.sign);
  const groups = JSON.parse(goods.groups) as AttrGroup[];
  const form = formOf(goods);
  const all = kindsOf([goods], user, within);
  const onOffer = all.filter(({ offer }) => offer);
  // A kind without an offer isn't in the sale.
  const kinds = all.filter((kind) => kind.offer || kind.id === within.kind);
  const limits = (of: 'price' | 'member') => {
    const prices = (onOffer.length ? onOffer : all).map((attr) => attr[of]);
    return [centsText(Math.min(...prices)), centsText(Math.max(...prices))] as const;
  };
  const [price_min, price_max] = limits('price');
  const [price_member_min, price_member_max] = limits('member');
  const attr = kinds.map((kind): GoodsAttr => {
    const { id, stock, price, member, offer } = kind;
    return {
      id,
      goods_id: goods.id,
      stock,
      price: centsText(price),
      price_member: centsText(member),
      ...(kind.gone && !replaces.includes('on the shelf') && { stock: 0, gone: true as const }),
      ...(offer?.integral && { integral: offer.integral }),
      attr_list: chosenIn(groups, kind),
      ...(form && { date: bookableDays(form, { id, stock, member, price: isMember ? member : price }) }),
    };
  });
  const own = kinds.find(({ offer }) => offer?.limit)?.offer!.limit;
  const least = kinds.find(({ offer }) => offer?.least)?.offer!.least;
  const most = own?.most ?? (replaces.includes('most') ? 0 : goods.most);
  const bought = user && most && !own ? boughtBy(user.id, goods.id) + hadElsewhere(user.id, goods.id) : 0;
  const sell_time = replaces.includes('start of sale')
    ? 0
    : Math.max(0, Math.ceil((goods.sellAt - Date.now()) / 1000));
  return {
    ...shownWith([goods], user, within, kinds)[0]!,
    ...(replaces.includes('priced') && { is_negotiable: 0 }),
    ...(replaces.includes('for everybody') && { buy_goods_auth: true }),
    attr_groups: kinds.length && kinds.length < all.length ? groupsWith(groups, kinds) : groups,
    attr,
    ...(form && { form_goods: form }),
    goods_num: attr.reduce((sum, { stock }) => sum + stock, 0),
    price_min,
    price_max,
    price_member_min,
    price_member_max,
    level_show: goods.member && counts.member ? (isMember ? 1 : 2) : 0,
    min_number: Math.max(1, least ?? (replaces.includes('least') ? 1 : goods.least)),
    limit_buy: {
      status: most ? 1 : 0,
      rest_number: own?.rest ?? Math.max(0, most - bought),
      text: most ? `每人限购${most}${goods.unit}` : '',
    },
    is_finish_sell: !goods.onShelf && !replaces.includes('on the shelf'),
    sell_time,
    template_message_list: sell_time ? ['sale-start'] : [],
    is_remind: user && isReminded(user.id, goods.id) ? 1 : 0,
  };
}

/** Some goods as somebody finds them when they want to buy. */
export const pickable = (id: number, user?: AccountRow) => goodsToPick(goodsOf(id), user);

answerAll(goodsAttr, v.object({ id: id(), mch_id: unread, cart_id: maybe(id()) }), ({ asked, user }) => {
  const line =
    asked.cart_id && user
      ? row<{ sign: string; own: string }>(
          'SELECT sign, own FROM mall_cart WHERE id = ? AND account = ?',
          asked.cart_id,
          user.id,
        )
      : undefined;
  const within = line && { sign: line.sign, own: JSON.parse(line.own) as Own };
  return goodsToPick(goodsOf(asked.id), user, within);
});

const RECOMMENDED = 8;
/** Goods that share a category with others. */
const NEIGHBOURS = `SELECT goods FROM mall_goods_categories
  WHERE category IN (SELECT category FROM mall_goods_categories WHERE goods = ?1)`;
const bestSelling = (where: string, goods: number, most: number) =>
  findGoods(
    `onShelf = 1 AND id ${where} (${NEIGHBOURS}) AND id <> ?1 ORDER BY sold DESC, id DESC LIMIT ?2`,
    goods,
    most,
  );

/**
 * The neighbours of some goods first: what sells best of their categories, then of all others. What is sold out stands
 * at the end.
 */
answerAll(
  recommendedGoods,
  v.object({ goods_id: maybe(id()), type: oneOf(['', 'goods', 'order_pay', 'order_comment']) }),
  ({ asked: { goods_id }, user }) => {
    const same = bestSelling('IN', goods_id, RECOMMENDED);
    const others = bestSelling('NOT IN', goods_id, RECOMMENDED - same.length);
    const found = [...same, ...others].sort((one, other) => Number(!one.stock) - Number(!other.stock));
    return {
      list: shownGoods(found, user),
      comment_style: { text: '您或许喜欢', text_color: '', pic_url: '', list_style: 2 },
    };
  },
);
