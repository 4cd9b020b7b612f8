import * as v from 'valibot';
import { findGoods, goodsOf, shownGoods, type GoodsWithStock, type CompleteGoods } from '../goods/goods';
import { inCategoriesSql } from '../goods/shelves';
import { shopOf, shopToVisit, shownShops } from '../goods/shops';
import { accountByPhone, demo, type AccountRow } from '../../base/accountRecords';
import { answer } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { mallPageOf } from '../../base/paging';
import { id, sizedPaging } from '../../base/shapes';
import { centsOf, centsText } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import {
  addMallFavourite,
  favouriteGoods,
  favouriteShops,
  FEW_LEFT,
  removeMallFavourite,
  type FavouriteGoods,
} from '@/resources/mall/people/favourite';
import type { MallGoods } from '@/resources/mall/goods/goods';
import { followStore, unfollowStore } from '@/resources/mall/pages/storePage';

// The goods and shops among users' favourites. `price` is what the user would have paid when they added the goods, in
// cents; `at` is that time, in milliseconds since 1970.
table(
  `CREATE TABLE mall_favourites (
    account INTEGER NOT NULL REFERENCES accounts, goods INTEGER NOT NULL REFERENCES mall_goods,
    price INTEGER NOT NULL, at INTEGER NOT NULL, PRIMARY KEY (account, goods)
  );
  CREATE TRIGGER mall_favourites_gone AFTER UPDATE OF gone ON mall_goods WHEN new.gone
  BEGIN DELETE FROM mall_favourites WHERE goods = new.id; END;
  CREATE TABLE mall_shop_favourites (
    account INTEGER NOT NULL REFERENCES accounts, mch INTEGER NOT NULL, at INTEGER NOT NULL, PRIMARY KEY (account, mch)
  );`,
  () => {
    const resident = accountByPhone(demo.resident)!;
    // The demo resident's favourites, the latest first, each with the cents by which it has become cheaper since.
    const discounts = {
      护眼台灯: 20_00,
      水培风信子: 0,
      茶壶: 0,
      时令果篮: 0,
      香薰蜡烛: 0,
      抱抱熊: 0,
      奶油草莓: 0,
      当季新米: 0,
      蜂蜜: 0,
      郁金香: 0,
      菜刀: 0,
    };
    Object.entries(discounts).forEach(([name, discount], index) => {
      const [goods] = findGoods('instr(name, ?)', name);
      addFavourite(resident, goods!, Date.now() - index * 4 * DAY, discount);
    });
    // The shops have different times, so that their order is certain.
    for (const mch of [1, 2])
      insert('mall_shop_favourites', { account: resident.id, mch, at: Date.now() - mch });
  },
);

export const isFavourite = (goods: number, user?: AccountRow) =>
  Boolean(user && row('SELECT 1 FROM mall_favourites WHERE account = ? AND goods = ?', user.id, goods));

/**
 * The shops that a user follows, in SQL; the parameter is the user's id. Shops that the mall has closed are left out.
 */
const FOLLOWED_SQL =
  'mall_shop_favourites WHERE account = ?1 AND mch NOT IN (SELECT id FROM mall_shops WHERE shut)';

/** The number of goods, topics and shops among a user's favourites. */
export const countFavourites = (account: number) =>
  row<{ count: number }>(
    `SELECT (SELECT count(*) FROM mall_favourites WHERE account = ?1)
       + (SELECT count(*) FROM mall_topic_favourites WHERE account = ?1)
       + (SELECT count(*) FROM ${FOLLOWED_SQL}) AS count`,
    account,
  )!.count;

/** The price that the user pays, in yuan: with `is_level` 1 the member price. */
const priceFor = ({ is_level, level_price, price }: CompleteGoods<MallGoods>) =>
  is_level ? level_price : price;

/**
 * Adds goods to a user's favourites with their present price; if they are there already, the earlier price stays. Demo
 * data were added at another time (`at`), when the goods cost `discount` cents more.
 */
function addFavourite(user: AccountRow, goods: GoodsWithStock, at = Date.now(), discount = 0) {
  const price = centsOf(priceFor(shownGoods([goods], user)[0]!)) + discount;
  run('INSERT OR IGNORE INTO mall_favourites VALUES (?, ?, ?, ?)', user.id, goods.id, price, at);
}

answer(addMallFavourite, v.object({ goods_id: id() }), ({ asked, user }) =>
  addFavourite(user, goodsOf(asked.goods_id)),
);

answer(removeMallFavourite, v.object({ goods_id: id() }), ({ asked, user }) => {
  run('DELETE FROM mall_favourites WHERE account = ? AND goods = ?', user.id, asked.goods_id);
});

/**
 * How favourite goods have changed since the user added them. 1: they are cheaper, by `discount` cents, however many
 * are left. 2: only a few are left. 3: they aren't for sale any more. 0: none of these, also if they are sold out at
 * present.
 */
function stateOf({ onShelf, type, stock }: GoodsWithStock, discount: number) {
  if (!onShelf) return 3;
  if (discount > 0) return 1;
  // Goods that are booked by the day have their stock on each day, so it says nothing here.
  return type !== 'form-goods' && stock > 0 && stock <= FEW_LEFT ? 2 : 0;
}

/** A user's favourite goods, the latest first: all, or those of one category. */
function favouritesIn(user: AccountRow, category = 0) {
  const favourites = rows<{ goods: number; price: number }>(
    'SELECT goods, price FROM mall_favourites WHERE account = ?',
    user.id,
  );
  const earlierPrices = new Map(favourites.map(({ goods, price }) => [goods, price]));
  const found = findGoods(
    `id IN (SELECT goods FROM mall_favourites WHERE account = ?1)
     AND ${category ? inCategoriesSql(category) : 'TRUE'}
     ORDER BY (SELECT at FROM mall_favourites WHERE account = ?1 AND goods = mall_goods.id) DESC`,
    user.id,
  );
  return shownGoods(found, user).map((goods, index): FavouriteGoods => {
    // Negotiable goods show no price, so they can't become cheaper.
    const discount = goods.is_negotiable ? 0 : earlierPrices.get(goods.id)! - centsOf(priceFor(goods));
    return {
      ...goods,
      // The list shows a single price, the one that the user pays.
      price: priceFor(goods),
      is_level: 0,
      status_type: stateOf(found[index]!, discount),
      low_price: centsText(Math.max(0, discount)),
    };
  });
}

/** The first-level categories of a user's favourite goods. */
const favouriteCategories = (account: number) =>
  rows<{ id: number; name: string }>(
    `WITH RECURSIVE above(id) AS (
       SELECT category FROM mall_favourites JOIN mall_goods_categories USING (goods) WHERE account = ?
       UNION SELECT parent FROM mall_categories JOIN above USING (id) WHERE parent IS NOT NULL
     ) SELECT id, name FROM mall_categories JOIN above USING (id)
     WHERE parent IS NULL AND mch = 0 AND is_show = 1 ORDER BY sort, id`,
    account,
  );

// `status_type` is a state of `stateOf`; 0: all goods.
answer(favouriteGoods, v.object({ ...sizedPaging, cat_id: id(), status_type: id() }), ({ asked, user }) => {
  const { cat_id, status_type: state } = asked;
  const all = favouritesIn(user, cat_id);
  const wanted = state ? all.filter(({ status_type }) => status_type === state) : all;
  return { ...mallPageOf(wanted, asked), cat_list: favouriteCategories(user.id) };
});

answer(favouriteShops, v.object(sizedPaging), ({ asked, user }) => {
  const followed = rows<{ mch: number }>(`SELECT mch FROM ${FOLLOWED_SQL} ORDER BY at DESC`, user.id);
  const { list, pagination } = mallPageOf(followed, asked);
  return {
    list: shownShops(
      list.map(({ mch }) => shopOf(mch)),
      user,
    ),
    pagination,
  };
});

/** Whether the user follows a shop. */
export const isFollowed = (mch: number, user?: AccountRow) =>
  Boolean(user && row('SELECT 1 FROM mall_shop_favourites WHERE account = ? AND mch = ?', user.id, mch));

answer(followStore, v.object({ mch_id: id() }), ({ asked, user }) => {
  const { mch_id } = shopToVisit(asked.mch_id);
  run('INSERT OR IGNORE INTO mall_shop_favourites VALUES (?, ?, ?)', user.id, mch_id, Date.now());
  return '关注成功';
});

answer(unfollowStore, v.object({ mch_id: id() }), ({ asked, user }) => {
  run('DELETE FROM mall_shop_favourites WHERE account = ? AND mch = ?', user.id, asked.mch_id);
  return '已取消关注';
});
