import * as v from 'valibot';
import { findGoods, goodsOf, shownGoods, type Counted, type Whole } from '../goods/goods';
import { standIn } from '../goods/shelves';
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
import { followStore, leaveStore } from '@/resources/mall/pages/storePage';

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
    /** The latest first, with what each has become cheaper by since. */
    const kept = {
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
    Object.entries(kept).forEach(([name, less], at) => {
      const [goods] = findGoods('instr(name, ?)', name);
      keep(resident, goods!, Date.now() - at * 4 * DAY, less);
    });
    for (const mch of [1, 2])
      insert('mall_shop_favourites', { account: resident.id, mch, at: Date.now() - mch });
  },
);

export const isFavourite = (goods: number, user?: AccountRow) =>
  Boolean(user && row('SELECT 1 FROM mall_favourites WHERE account = ? AND goods = ?', user.id, goods));

/** Those of shops that the mall has closed come back with them. */
const FOLLOWED =
  'mall_shop_favourites WHERE account = ?1 AND mch NOT IN (SELECT id FROM mall_shops WHERE shut)';

/** How many goods, topics and shops somebody likes. */
export const favouritesOf = (account: number) =>
  row<{ count: number }>(
    `SELECT (SELECT count(*) FROM mall_favourites WHERE account = ?1)
       + (SELECT count(*) FROM mall_topic_favourites WHERE account = ?1)
       + (SELECT count(*) FROM ${FOLLOWED}) AS count`,
    account,
  )!.count;

/** What this person pays, in yuan. */
const paid = ({ is_level, level_price, price }: Whole<MallGoods>) => (is_level ? level_price : price);

/** Goods that are kept already stay as they were kept. */
function keep(user: AccountRow, goods: Counted, at = Date.now(), less = 0) {
  const price = centsOf(paid(shownGoods([goods], user)[0]!)) + less;
  run('INSERT OR IGNORE INTO mall_favourites VALUES (?, ?, ?, ?)', user.id, goods.id, price, at);
}

answer(addMallFavourite, v.object({ goods_id: id() }), ({ asked, user }) =>
  keep(user, goodsOf(asked.goods_id)),
);

answer(removeMallFavourite, v.object({ goods_id: id() }), ({ asked, user }) => {
  run('DELETE FROM mall_favourites WHERE account = ? AND goods = ?', user.id, asked.goods_id);
});

function stateOf({ onShelf, type, stock }: Counted, less: number) {
  if (!onShelf) return 3;
  if (less > 0) return 1;
  // Bookings have so many for each day.
  return type !== 'form-goods' && stock > 0 && stock <= FEW_LEFT ? 2 : 0;
}

/** All that somebody has kept, or of a category, the latest first. */
function keptGoods(user: AccountRow, category = 0) {
  const kept = rows<{ goods: number; price: number }>(
    'SELECT goods, price FROM mall_favourites WHERE account = ?',
    user.id,
  );
  const prices = new Map(kept.map(({ goods, price }) => [goods, price]));
  const found = findGoods(
    `id IN (SELECT goods FROM mall_favourites WHERE account = ?1)
     AND ${category ? standIn(category) : 'TRUE'}
     ORDER BY (SELECT at FROM mall_favourites WHERE account = ?1 AND goods = mall_goods.id) DESC`,
    user.id,
  );
  return shownGoods(found, user).map((goods, at): FavouriteGoods => {
    const less = goods.is_negotiable ? 0 : prices.get(goods.id)! - centsOf(paid(goods));
    return {
      ...goods,
      price: paid(goods),
      is_level: 0,
      status_type: stateOf(found[at]!, less),
      low_price: centsText(Math.max(0, less)),
    };
  });
}

/** The first-level categories of what somebody has kept. */
const categoriesKept = (account: number) =>
  rows<{ id: number; name: string }>(
    `WITH RECURSIVE above(id) AS (
       SELECT category FROM mall_favourites JOIN mall_goods_categories USING (goods) WHERE account = ?
       UNION SELECT parent FROM mall_categories JOIN above USING (id) WHERE parent IS NOT NULL
     ) SELECT id, name FROM mall_categories JOIN above USING (id)
     WHERE parent IS NULL AND mch = 0 AND is_show = 1 ORDER BY sort, id`,
    account,
  );

answer(favouriteGoods, v.object({ ...sizedPaging, cat_id: id(), status_type: id() }), ({ asked, user }) => {
  const { cat_id, status_type: state } = asked;
  const all = keptGoods(user, cat_id);
  const wanted = state ? all.filter(({ status_type }) => status_type === state) : all;
  return { ...mallPageOf(wanted, asked), cat_list: categoriesKept(user.id) };
});

answer(favouriteShops, v.object(sizedPaging), ({ asked, user }) => {
  const kept = rows<{ mch: number }>(`SELECT mch FROM ${FOLLOWED} ORDER BY at DESC`, user.id);
  const { list, pagination } = mallPageOf(kept, asked);
  return {
    list: shownShops(
      list.map(({ mch }) => shopOf(mch)),
      user,
    ),
    pagination,
  };
});

export const isFollowed = (mch: number, user?: AccountRow) =>
  Boolean(user && row('SELECT 1 FROM mall_shop_favourites WHERE account = ? AND mch = ?', user.id, mch));

answer(followStore, v.object({ mch_id: id() }), ({ asked, user }) => {
  const { mch_id } = shopToVisit(asked.mch_id);
  run('INSERT OR IGNORE INTO mall_shop_favourites VALUES (?, ?, ?)', user.id, mch_id, Date.now());
  return '关注成功';
});

answer(leaveStore, v.object({ mch_id: id() }), ({ asked, user }) => {
  run('DELETE FROM mall_shop_favourites WHERE account = ? AND mch = ?', user.id, asked.mch_id);
  return '已取消关注';
});
