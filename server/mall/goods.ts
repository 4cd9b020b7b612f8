/*
 * Stores categories, goods and their variants, and turns them into what lists, option pickers and
 * goods pages show. The callback given to `table` fills the tables from `catalogue`, going down
 * the categories to `seedGoods`. Reading starts at `findGoods`, which adds stock and lowest prices
 * from the variants; `shownGoods` shapes that for lists, and `goodsToPick` extends it with options
 * and limits for the page. The person's level is passed along, since it decides about member
 * prices and who may buy. Amounts stay whole cents until `centsText` formats them for the answer.
 */
import * as v from 'valibot';
import { bookableDays, formOf } from './booking';
import { couponsFor } from './coupon';
import { levelOf, levels } from './member';
import { saidOf } from './plugins';
import { catalogue, type GoodsSeed } from './seeds/goods';
import type { AccountRow } from '../base/accounts';
import { answer, answerAll, Refusal } from '../base/answer';
import { insert, row, rows, run, table } from '../base/database';
import { paragraphs } from '../base/markup';
import { id, oneOf, paging } from '../base/shapes';
import { centsText } from '@/resources/base/format';
import { addMallFavourite, removeMallFavourite } from '@/resources/mall/favourite';
import {
  goodsAttr,
  goodsDetail,
  goodsList,
  recommendedGoods,
  type AttrGroup,
  type GoodsAttr,
  type GoodsDetail,
  type GoodsToPick,
  type GoodsType,
  type MallGoods,
} from '@/resources/mall/goods';

/**
 * The selling price and the stock aren't here: they belong to the variants in `mall_attrs`, and
 * `counted` joins them on.
 */
export interface GoodsRow {
  id: number;
  category: number;
  /** 0 stands for the mall itself. */
  mch: number;
  type: GoodsType;
  name: string;
  unit: string;
  /** In cents; struck through. */
  original: number;
  /**
   * Lists sort by this, highest first.
   */
  sold: number;
  /** The price has to be asked for. */
  negotiable: 0 | 1;
  /** There is a price for members. */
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
  /** What the page says besides, as JSON. */
  page: string;
}

/**
 * One variant of some goods: a single combination of options with its own stock and prices. Goods
 * without options have one variant too.
 */
export interface AttrRow {
  id: number;
  goods: number;
  /** The ids of its options, one of each group, as JSON. */
  options: string;
  /**
   * The table's CHECK makes any write fail that would take this below 0.
   */
  stock: number;
  /** In cents. */
  price: number;
  /**
   * In cents. Equal to `price` when the goods have no price for members, so it can be read without
   * looking at `GoodsRow.member` first.
   */
  member: number;
}

/** What a goods page says that nothing has to be worked out for. */
type PageText = Pick<
  GoodsDetail,
  | ('subtitle' | 'newtime' | 'pic_url' | 'services' | 'guarantee_title' | 'guarantee_pic' | 'detail')
  | ('param_name' | 'param_content' | 'goods_marketing' | 'goods_marketing_award' | 'express' | 'video_url')
>;

table(
  `CREATE TABLE mall_categories (
    id INTEGER PRIMARY KEY, parent INTEGER REFERENCES mall_categories, name TEXT NOT NULL, picture TEXT NOT NULL
  );
  CREATE INDEX mall_categories_of ON mall_categories (parent);
  CREATE TABLE mall_goods (
    id INTEGER PRIMARY KEY, category INTEGER NOT NULL REFERENCES mall_categories, mch INTEGER NOT NULL,
    type TEXT NOT NULL, name TEXT NOT NULL, unit TEXT NOT NULL, original INTEGER NOT NULL, sold INTEGER NOT NULL,
    negotiable INTEGER NOT NULL, member INTEGER NOT NULL, vip TEXT NOT NULL, onShelf INTEGER NOT NULL,
    sellAt INTEGER NOT NULL, least INTEGER NOT NULL, most INTEGER NOT NULL, subsidised INTEGER NOT NULL,
    groups TEXT NOT NULL, form TEXT, page TEXT NOT NULL
  );
  CREATE INDEX mall_goods_of ON mall_goods (category, id);
  CREATE TABLE mall_attrs (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL REFERENCES mall_goods, options TEXT NOT NULL,
    stock INTEGER NOT NULL CHECK (stock >= 0), price INTEGER NOT NULL, member INTEGER NOT NULL
  );
  CREATE INDEX mall_attrs_of ON mall_attrs (goods);
  CREATE TABLE mall_favourites (
    account INTEGER NOT NULL REFERENCES accounts, goods INTEGER NOT NULL REFERENCES mall_goods, at INTEGER NOT NULL,
    PRIMARY KEY (account, goods)
  );`,
  () => {
    // Categories have three levels and goods hang only on the third. Each parent is inserted
    // before its children because they need its id.
    for (const first of catalogue) {
      const parent = insert('mall_categories', { parent: null, name: first.name, picture: first.picture });
      for (const second of first.below) {
        const middle = insert('mall_categories', { parent, name: second.name, picture: second.picture });
        for (const third of second.below) {
          const { name, picture } = third;
          const category = insert('mall_categories', { parent: middle, name, picture });
          third.goods.forEach((goods) => seedGoods(category, goods));
        }
      }
    }
  },
);

/**
 * Both counters run on through the whole catalogue, so an option's id is unique among all goods
 * and not just within its group. The callback above uses them, so it can't run before these
 * declarations have.
 */
let lastOption = 0;
let lastGroup = 0;

/**
 * Writes one row for the goods and one for each combination of their options. The order of options
 * in the seed matters, because `more`, `soldOut` and `optionPictures` refer to them by position.
 */
function seedGoods(category: number, seed: GoodsSeed) {
  // Rounding is needed because fractions of a yuan aren't exact: 19.99 * 100 gives
  // 1998.9999999999998, which becomes 1999.
  const cents = (yuan: number) => Math.round(yuan * 100);
  // Without options, a single group with a single option stands in, so that there is still a
  // variant to hold price and stock. Only the first group (`at` is 0) gets pictures.
  const groups = Object.entries(seed.options ?? { 规格: ['默认'] }).map(([name, options], at): AttrGroup => ({
    ...{ attr_group_id: ++lastGroup, attr_group_name: name },
    attr_list: options.map((option, index) => ({
      ...{ attr_id: ++lastOption, attr_name: option },
      pic_url: (!at && seed.optionPictures?.[index]) || '',
    })),
  }));
  // Where a seed's `delivery` or `award` is spread after the defaults, it replaces just the fields
  // that it names.
  const page: PageText = {
    ...{ subtitle: seed.subtitle ?? '', newtime: seed.fresh ? 1 : 0 },
    pic_url: seed.pictures.map((pic_url) => ({ pic_url })),
    ...{ video_url: seed.video ?? '', detail: seed.detail ?? paragraphs(seed.name) },
    ...{ services: (seed.services ?? ['7天无理由退货', '破损包赔']).map((name) => ({ name })) },
    ...{ guarantee_title: seed.guarantee ?? '', guarantee_pic: '' },
    ...{
      param_name: '商品参数',
      param_content: (seed.params ?? []).map(([label, value]) => ({ label, value })),
    },
    goods_marketing: { limit: '', shipping: '', pickup: '', ...seed.delivery },
    express: seed.express ?? '',
    goods_marketing_award: { integral: '', coupon: [], card: [], balance: '', ...seed.award },
  };
  // `sellIn` is in seconds and counts from the moment of seeding, so the stored start is a fixed
  // time in milliseconds.
  const goods = insert('mall_goods', {
    ...{ category, mch: seed.mch ?? 0, type: seed.type ?? 'goods', name: seed.name, unit: seed.unit ?? '件' },
    ...{
      original: cents(seed.original ?? seed.price),
      sold: seed.sold,
      negotiable: Number(seed.negotiable ?? 0),
    },
    ...{ member: Number(Boolean(seed.member)), vip: seed.vip ?? '', onShelf: Number(!seed.gone) },
    ...{
      sellAt: seed.sellIn ? Date.now() + seed.sellIn * 1000 : 0,
      least: seed.least ?? 0,
      most: seed.most ?? 0,
    },
    ...{ subsidised: Number(seed.subsidised ?? 0), groups: JSON.stringify(groups) },
    ...{ form: seed.form ? JSON.stringify(seed.form) : null, page: JSON.stringify(page) },
  });
  /** Every way to choose one option of each group. */
  const kinds = groups.reduce<number[][]>(
    (all, { attr_list }) => all.flatMap((some) => attr_list.map(({ attr_id }) => [...some, attr_id])),
    [[]],
  );
  // The last group changes fastest. With groups of 2 and 3 options there are 6 combinations, and
  // position 4 is the second option of both. `more` and `soldOut` count in this order.
  kinds.forEach((options, at) => {
    // `more` is a surcharge in yuan on the base price. The member price is a share of the sum: at
    // 0.9, a price of 1999 cents gives 1799.
    const price = cents(seed.price + (seed.more?.[at] ?? 0));
    const member = seed.member ? Math.round(price * seed.member) : price;
    // `soldOut` is either true for all variants or a list of positions, and wins over `stock`.
    // Without a given stock the numbers vary between 24 and 83: 24, 41, 58, 75, then 32.
    const stock =
      seed.soldOut === true || seed.soldOut?.includes(at) ? 0 : (seed.stock ?? 24 + ((at * 17) % 60));
    insert('mall_attrs', { goods, options: JSON.stringify(options), stock, price, member });
  });
}

/** What lists and pages work out for each of the goods. */
type Counted = GoodsRow & { stock: number; cheapest: number; cheapestMember: number };
/**
 * This is an inner join, so goods without any variant are never found. The two minimums are taken
 * separately and may come from different variants.
 */
const counted = `SELECT mall_goods.*, stock, cheapest, cheapestMember FROM mall_goods JOIN (
    SELECT goods, sum(stock) AS stock, min(price) AS cheapest, min(member) AS cheapestMember
    FROM mall_attrs GROUP BY goods
  ) ON goods = mall_goods.id`;

/** Goods by a condition of ours; what comes from outside stands in `values`. */
export const findGoods = (where: string, ...values: (string | number | null)[]) =>
  rows<Counted>(`${counted} WHERE ${where}`, ...values);

/**
 * Closed goods still show up in lists; `shownGoods` only sets `buy_goods_auth` to false.
 */
const isClosedTo = ({ subsidised }: GoodsRow, level: number) => subsidised === 1 && level === levels.partner;

/** As this person's lists have them. */
export function shownGoods(goods: Counted, level: number): MallGoods {
  const { id, mch, type, name, unit, sold: sales, negotiable, stock: goods_stock } = goods;
  // The first picture serves as the cover, so `page` must have at least one.
  const page = JSON.parse(goods.page) as PageText;
  // `price` is the ordinary one even for members; theirs is in `level_price`, and `is_level` is 1
  // only if the goods have such a price and this person is a member.
  return {
    ...{ id, mch_id: mch, type, name, unit, sales, goods_stock, sign: '' },
    page_url: `/pages/goods/goods?id=${id}`,
    ...{ cover_pic: page.pic_url[0]!.pic_url, video_url: page.video_url },
    ...{
      price: centsText(goods.cheapest),
      original_price: centsText(goods.original),
      is_negotiable: negotiable,
    },
    is_level: goods.member && level === levels.member ? 1 : 0,
    level_price: centsText(goods.cheapestMember),
    vip_card_appoint: { discount: goods.vip, is_vip_card_user: 0 },
    buy_goods_auth: !isClosedTo(goods, level),
  };
}

/**
 * Sorted by id, so variants come in the order in which `seedGoods` made the combinations.
 */
export const attrsOf = (goods: number) =>
  rows<AttrRow>('SELECT * FROM mall_attrs WHERE goods = ? ORDER BY id', goods);

/** What somebody needs to choose of some goods, and what the rules ask. */
export function goodsToPick(goods: Counted, level: number): GoodsToPick {
  const groups = JSON.parse(goods.groups) as AttrGroup[];
  const form = formOf(goods);
  const attrs = attrsOf(goods.id);
  // The lowest and the highest price over all variants. `Counted` goods have at least one variant;
  // with none, `Math.min` would give Infinity.
  const limits = (of: 'price' | 'member') => {
    const all = attrs.map((attr) => attr[of]);
    return [centsText(Math.min(...all)), centsText(Math.max(...all))] as const;
  };
  const [price_min, price_max] = limits('price');
  const [price_member_min, price_member_max] = limits('member');
  const attr = attrs.map(({ id, stock, price, member, options }): GoodsAttr => {
    // The ids stand in the order of the groups, so `chosen[at]` belongs to `groups[at]`.
    // Reordering the groups of stored goods would make the search below find nothing.
    const chosen = JSON.parse(options) as number[];
    return {
      ...{ id, goods_id: goods.id, stock, price: centsText(price), price_member: centsText(member) },
      attr_list: groups.map(({ attr_group_id, attr_group_name, attr_list }, at) => {
        const { attr_id, attr_name } = attr_list.find((option) => option.attr_id === chosen[at])!;
        return { attr_group_id, attr_group_name, attr_id, attr_name };
      }),
      ...(form && {
        date: bookableDays(form, { stock, member, price: level === levels.member ? member : price }),
      }),
    };
  });
  // `level_show` is 0 without a price for members, 1 if this person gets it and 2 if others do.
  // `least` may be 0, but at least one piece has to be bought. `sell_time` is the seconds left
  // until the sale starts, 90 for a start 90000 ms ahead, and stays 0 afterwards.
  return {
    ...shownGoods(goods, level),
    ...{ attr_groups: groups, attr, goods_num: goods.stock, ...(form && { form_goods: form }) },
    ...{ price_min, price_max, price_member_min, price_member_max },
    level_show: goods.member ? (level === levels.member ? 1 : 2) : 0,
    min_number: Math.max(1, goods.least),
    limit_buy: {
      ...{ status: goods.most ? 1 : 0, rest_number: goods.most },
      text: goods.most ? `每人限购${goods.most}${goods.unit}` : '',
    },
    is_finish_sell: !goods.onShelf,
    sell_time: Math.max(0, Math.round((goods.sellAt - Date.now()) / 1000)),
    template_message_list: goods.sellAt ? ['sale-start'] : [],
  };
}

/**
 * Goods that are off the shelf are found as well, so their pages still open and report
 * `is_finish_sell`. Only an unknown id is refused.
 */
function goodsOf(id: number) {
  const [goods] = findGoods('mall_goods.id = ?', id);
  if (!goods) throw new Refusal('商品不存在', 404);
  return goods;
}

/** Some goods as somebody finds them when they want to buy. */
export const pickable = (id: number, user?: AccountRow) => goodsToPick(goodsOf(id), levelOf(user));

answerAll(goodsAttr, v.object({ id: id() }), ({ asked, user }) => pickable(asked.id, user));

const isFavourite = (account: number, goods: number) =>
  Boolean(row('SELECT 1 FROM mall_favourites WHERE account = ? AND goods = ?', account, goods));

// Later spreads win: what `saidOf` returns replaces fields of the same name from `page` and
// `picked`, and the fields written out below replace those in turn. Without a user, `favorite` is
// false.
answerAll(goodsDetail, v.object({ id: id() }), ({ asked, user }) => {
  const goods = goodsOf(asked.id);
  const page = JSON.parse(goods.page) as PageText;
  const picked = goodsToPick(goods, levelOf(user));
  return {
    goods: {
      ...{ ...page, ...picked, ...saidOf(goods) },
      is_sales: 1 as const,
      favorite: user ? isFavourite(user.id, goods.id) : false,
      goods_coupon_center: couponsFor(goods, user),
      ...{ app_share_title: '', app_share_pic: '' },
    },
  };
});

answer(addMallFavourite, v.object({ goods_id: id() }), ({ asked, user }) => {
  // Refuses an unknown id before the insert, which would otherwise refer to goods that don't
  // exist.
  const { id } = goodsOf(asked.goods_id);
  run('INSERT OR IGNORE INTO mall_favourites VALUES (?, ?, ?)', user.id, id, Date.now());
});

answer(removeMallFavourite, v.object({ goods_id: id() }), ({ asked, user }) => {
  run('DELETE FROM mall_favourites WHERE account = ? AND goods = ?', user.id, asked.goods_id);
});

/** A category with all that is below it; 0 is everything. */
const inCategory = `(?1 = 0 OR category IN (
  WITH RECURSIVE below(id) AS (
    SELECT ?1 UNION SELECT mall_categories.id FROM mall_categories JOIN below ON parent = below.id
  ) SELECT id FROM below))`;

answerAll(goodsList, v.object({ ...paging, cat_id: id() }), ({ asked: { page, size, cat_id }, user }) => {
  // `?1` appears several times but is bound once. The recursion collects the category and
  // everything under it, and its UNION drops ids already seen, so it ends even if categories
  // formed a loop.
  const where = `onShelf = 1 AND ${inCategory}`;
  const { count } = row<{ count: number }>(
    `SELECT count(*) AS count FROM mall_goods WHERE ${where}`,
    cat_id,
  )!;
  const level = levelOf(user);
  // Page 3 of size 10 skips 20 rows. The id breaks ties between equal sales; without it, goods
  // could repeat or go missing from one page to the next.
  const found = findGoods(
    `${where} ORDER BY sold DESC, mall_goods.id LIMIT ?2 OFFSET ?3`,
    ...[cat_id, size, (page - 1) * size],
  );
  // `count` uses the same condition as the list, so the pages match: 21 goods at size 10 make 3
  // pages, and none make 0.
  return {
    list: found.map((goods) => shownGoods(goods, level)),
    pagination: { page_count: Math.ceil(count / size) },
  };
});

/** The neighbours of some goods first: what is in the same category, then what sells best. */
answerAll(
  recommendedGoods,
  v.object({ goods_id: id(), type: oneOf(['goods', 'order_pay', 'order_comment']) }),
  ({ asked, user }) => {
    // Undefined if the goods don't exist. The 0 used below then matches no category, and the best
    // sellers come first.
    const category = row<{ category: number }>(
      'SELECT category FROM mall_goods WHERE id = ?',
      asked.goods_id,
    );
    const level = levelOf(user);
    // The comparison gives 1 for the same category and 0 for others, so DESC puts the neighbours
    // on top. Others fill up the 8 places when there are too few, and the goods themselves are
    // left out.
    const found = findGoods(
      `onShelf = 1 AND mall_goods.id <> ? ORDER BY category = ? DESC, sold DESC, mall_goods.id LIMIT 8`,
      ...[asked.goods_id, category?.category ?? 0],
    );
    return {
      list: found.map((goods) => shownGoods(goods, level)),
      comment_style: { text: '您或许喜欢', text_color: '', pic_url: '', list_style: 2 },
    };
  },
);
