import * as v from 'valibot';
import { bookableDays, formOf } from './booking';
import { isPartner, memberPricesOf } from '../people/member';
import { boughtBy } from '../orders/orderRecords';
import { marksFor } from '../plugins';
import { fillShelves } from '../seeds/fill';
import type { AccountRow } from '../../base/accounts';
import { answerAll, Refusal } from '../../base/answer';
import { row, rows, table } from '../../base/database';
import { id, oneOf } from '../../base/shapes';
import { centsText } from '@/resources/base/format';
import {
  goodsAttr,
  recommendedGoods,
  type AttrGroup,
  type GoodsAttr,
  type GoodsDetail,
  type GoodsToPick,
  type GoodsType,
  type MallGoods,
} from '@/resources/mall/goods';

export interface GoodsRow {
  id: number;
  category: number;
  /** 0 stands for the mall itself. */
  mch: number;
  type: GoodsType;
  name: string;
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
  onShelf: 0 | 1;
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
}

/** What a goods page says that nothing has to be worked out for. */
export type PageText = Pick<
  GoodsDetail,
  | ('subtitle' | 'newtime' | 'pic_url' | 'services' | 'guarantee_title' | 'guarantee_pic' | 'detail')
  | ('param_name' | 'param_content' | 'express')
> & { limit: string };

// The long texts stand last: whoever looks for goods doesn't read that far.
table(
  `CREATE TABLE mall_categories (
    id INTEGER PRIMARY KEY, parent INTEGER REFERENCES mall_categories, name TEXT NOT NULL, picture TEXT NOT NULL
  );
  CREATE INDEX mall_categories_of ON mall_categories (parent);
  CREATE TABLE mall_goods (
    id INTEGER PRIMARY KEY, category INTEGER NOT NULL REFERENCES mall_categories, mch INTEGER NOT NULL,
    type TEXT NOT NULL, name TEXT NOT NULL, unit TEXT NOT NULL, cover TEXT NOT NULL, video TEXT NOT NULL,
    original INTEGER NOT NULL, sold INTEGER NOT NULL, negotiable INTEGER NOT NULL, member INTEGER NOT NULL,
    vip TEXT NOT NULL, onShelf INTEGER NOT NULL, sellAt INTEGER NOT NULL, least INTEGER NOT NULL,
    most INTEGER NOT NULL, subsidised INTEGER NOT NULL, groups TEXT NOT NULL, form TEXT,
    ways TEXT, award TEXT NOT NULL, page TEXT NOT NULL
  );
  CREATE INDEX mall_goods_of ON mall_goods (onShelf, category, sold);
  CREATE INDEX mall_goods_sold ON mall_goods (onShelf, sold);
  CREATE INDEX mall_goods_named ON mall_goods (onShelf, name, negotiable);
  CREATE TABLE mall_attrs (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES mall_goods, options TEXT NOT NULL,
    stock INTEGER NOT NULL CHECK (stock >= 0), price INTEGER NOT NULL
  );
  CREATE INDEX mall_attrs_of ON mall_attrs (goods, price);`,
  fillShelves,
);

/** Some goods, with what all their kinds come to. */
export type Counted = GoodsRow & { stock: number; cheapest: number };

/**
 * Goods by a condition of ours, which may name an order and a limit; what comes from outside stands in `values`. Only
 * the goods that are found are read whole and counted, however many there are.
 */
export function findGoods(where: string, ...values: (string | number | null)[]) {
  const found = rows<{ id: number }>(`SELECT id FROM mall_goods WHERE ${where}`, ...values);
  return rows<Counted>(
    `SELECT mall_goods.*, sum(stock) AS stock, min(price) AS cheapest
     FROM json_each(?) AS found JOIN mall_goods ON mall_goods.id = found.value JOIN mall_attrs ON goods = mall_goods.id
     GROUP BY found.key ORDER BY found.key`,
    JSON.stringify(found.map(({ id }) => id)),
  );
}

export function goodsOf(id: number) {
  const [goods] = findGoods('id = ?', id);
  if (!goods) throw new Refusal('商品不存在', 404);
  return goods;
}

/** The categories that some goods stand in: their own, and those above it. */
export const categoriesOf = ({ category }: Pick<GoodsRow, 'category'>) =>
  rows<{ id: number }>(
    `WITH RECURSIVE above(id) AS (
       SELECT ? UNION SELECT parent FROM mall_categories JOIN above USING (id) WHERE parent IS NOT NULL
     ) SELECT id FROM above`,
    category,
  ).map(({ id }) => id);

/** As this person's lists have them. */
export function shownGoods(found: Counted[], user?: AccountRow) {
  const [{ isMember, pays }, partner] = [memberPricesOf(user), isPartner(user)];
  const marksOf = marksFor(user);
  return found.map((goods): MallGoods => {
    const { id, mch: mch_id, type, name, unit, sold: sales, stock: goods_stock } = goods;
    return {
      ...{ id, mch_id, type, name, unit, sales, goods_stock, sign: '' },
      page_url: `/pages/goods/goods?id=${id}`,
      ...{ cover_pic: goods.cover, video_url: goods.video },
      ...{ price: centsText(goods.cheapest), original_price: centsText(goods.original) },
      is_negotiable: goods.negotiable,
      is_level: goods.member && isMember ? 1 : 0,
      level_price: centsText(pays(goods, goods.cheapest)),
      vip_card_appoint: { discount: '', is_vip_card_user: 0 },
      buy_goods_auth: !(goods.subsidised && partner),
      ...marksOf(goods),
    };
  });
}

/** What somebody needs to choose of some goods, and what the rules ask. */
export function goodsToPick(goods: Counted, user?: AccountRow): GoodsToPick {
  const { isMember, pays } = memberPricesOf(user);
  const groups = JSON.parse(goods.groups) as AttrGroup[];
  const form = formOf(goods);
  const attrs = rows<AttrRow>('SELECT * FROM mall_attrs WHERE goods = ? ORDER BY id', goods.id).map(
    (attr) => ({
      ...attr,
      member: pays(goods, attr.price),
    }),
  );
  const limits = (of: 'price' | 'member') => {
    const all = attrs.map((attr) => attr[of]);
    return [centsText(Math.min(...all)), centsText(Math.max(...all))] as const;
  };
  const [price_min, price_max] = limits('price');
  const [price_member_min, price_member_max] = limits('member');
  const attr = attrs.map(({ id, stock, price, member, options }): GoodsAttr => {
    const chosen = JSON.parse(options) as number[];
    return {
      ...{ id, goods_id: goods.id, stock, price: centsText(price), price_member: centsText(member) },
      attr_list: groups.map(({ attr_group_id, attr_group_name, attr_list }, at) => {
        const { attr_id, attr_name } = attr_list.find((option) => option.attr_id === chosen[at])!;
        return { attr_group_id, attr_group_name, attr_id, attr_name };
      }),
      ...(form && { date: bookableDays(form, { id, stock, member, price: isMember ? member : price }) }),
    };
  });
  const rest_number = Math.max(0, goods.most - (user && goods.most ? boughtBy(user.id, goods.id) : 0));
  const sell_time = Math.max(0, Math.ceil((goods.sellAt - Date.now()) / 1000));
  return {
    ...shownGoods([goods], user)[0]!,
    ...{ attr_groups: groups, attr, goods_num: goods.stock, ...(form && { form_goods: form }) },
    ...{ price_min, price_max, price_member_min, price_member_max },
    level_show: goods.member ? (isMember ? 1 : 2) : 0,
    min_number: Math.max(1, goods.least),
    limit_buy: {
      ...{ status: goods.most ? 1 : 0, rest_number },
      text: goods.most ? `每人限购${goods.most}${goods.unit}` : '',
    },
    is_finish_sell: !goods.onShelf,
    ...{ sell_time, template_message_list: sell_time ? ['sale-start'] : [] },
  };
}

/** Some goods as somebody finds them when they want to buy. */
export const pickable = (id: number, user?: AccountRow) => goodsToPick(goodsOf(id), user);

answerAll(goodsAttr, v.object({ id: id() }), ({ asked, user }) => pickable(asked.id, user));

/** A category with all that is below it. */
export const categoriesBelow = (category: number) =>
  rows<{ id: number }>(
    `WITH RECURSIVE below(id) AS (
       SELECT ? UNION SELECT mall_categories.id FROM mall_categories JOIN below ON parent = below.id
     ) SELECT id FROM below`,
    category,
  ).map(({ id }) => id);

const RECOMMENDED = 8;
const bestSelling = (where: string, others: number, category: number, most: number) =>
  findGoods(
    `onShelf = 1 AND category ${where} ? AND id <> ? ORDER BY sold DESC, id DESC LIMIT ?`,
    ...[category, others, most],
  );

/** The neighbours of some goods first: what sells best of their category, then of all others. */
answerAll(
  recommendedGoods,
  v.object({ goods_id: id(), type: oneOf(['', 'goods', 'order_pay', 'order_comment']) }),
  ({ asked: { goods_id }, user }) => {
    const of = row<{ category: number }>('SELECT category FROM mall_goods WHERE id = ?', goods_id);
    const same = of ? bestSelling('=', goods_id, of.category, RECOMMENDED) : [];
    const others = bestSelling('<>', goods_id, of?.category ?? 0, RECOMMENDED - same.length);
    return {
      list: shownGoods([...same, ...others], user),
      comment_style: { text: '您或许喜欢', text_color: '', pic_url: '', list_style: 2 },
    };
  },
);
