/*
 * Keeps which goods each account likes, as one row per pair of account and goods. The two answers
 * add and remove rows, while `isFavourite` and `favouritesOf` read them for a single item and for
 * a total. `isFavourite` is false without a user.
 */
import { join } from './plugins';
import * as v from 'valibot';
import { goodsOf } from './goods';
import type { AccountRow } from '../base/accounts';
import { answer } from '../base/answer';
import { row, run, table } from '../base/database';
import { id } from '../base/shapes';
import { addMallFavourite, removeMallFavourite } from '@/resources/mall/favourite';

table(`CREATE TABLE mall_favourites (
  account INTEGER NOT NULL REFERENCES accounts, goods INTEGER NOT NULL REFERENCES mall_goods, at INTEGER NOT NULL,
  PRIMARY KEY (account, goods)
);`);

join({
  menu: () => [{ name: '我的收藏', picture: 'favourite', page: '/pages/favorite/favorite', place: 30 }],
});

export const isFavourite = (goods: number, user?: AccountRow) =>
  Boolean(user && row('SELECT 1 FROM mall_favourites WHERE account = ? AND goods = ?', user.id, goods));

/** How many goods somebody likes. */
export const favouritesOf = (account: number) =>
  row<{ count: number }>('SELECT count(*) AS count FROM mall_favourites WHERE account = ?', account)!.count;

answer(addMallFavourite, v.object({ goods_id: id() }), ({ asked, user }) => {
  // The key is the pair, so liking the same goods again changes nothing and keeps the first time.
  // `goodsOf` looks the goods up before anything is written.
  run(
    'INSERT OR IGNORE INTO mall_favourites VALUES (?, ?, ?)',
    user.id,
    goodsOf(asked.goods_id).id,
    Date.now(),
  );
});

answer(removeMallFavourite, v.object({ goods_id: id() }), ({ asked, user }) => {
  run('DELETE FROM mall_favourites WHERE account = ? AND goods = ?', user.id, asked.goods_id);
});
