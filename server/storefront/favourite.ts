// The goods that users have marked as favourites, and those that they have viewed (their footprint).

import * as v from 'valibot';
import { findGoods, addFootprint, shownGoods } from './goods';
import { accountByPhone, demo } from '../base/accountRecords';
import { answer, answerAll, Refusal } from '../base/answer';
import { row, rows, run, table } from '../base/database';
import { pageOfRows } from '../base/paging';
import { id, sizedPaging, unread } from '../base/shapes';
import { dayIn } from '../base/days';
import {
  addFavourite,
  dropFavourites,
  favourites,
  footprint,
  isFavourite,
} from '@/resources/storefront/favourite';
import type { StorefrontGoods } from '@/resources/storefront/goods';

table(
  `CREATE TABLE favourites (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, goods INTEGER NOT NULL REFERENCES goods,
    UNIQUE (account, goods)
  );
  CREATE INDEX favourites_of ON favourites (goods);`,
  () => {
    const ids = rows<{ id: number }>('SELECT id FROM goods').map(({ id }) => id);
    /** Picks `count` goods for the seeds: every ninth of all from the position `from` on. */
    const pickGoods = (from: number, count: number) =>
      Array.from({ length: count }, (_, n) => ids[(from + n * 9) % ids.length]!);
    // Each demo account has 14 favourites, some of them in common with other accounts.
    Object.values(demo).forEach((phone, index) => {
      const { id } = accountByPhone(phone)!;
      pickGoods(index * 18, 14).forEach((goods) => markFavourite(id, goods));
    });
    const { id: resident } = accountByPhone(demo.resident)!;
    // The demo resident has viewed goods on each of these days, counted back from today. The first ones are always in
    // an earlier month.
    [45, 38, 33, 20, 12, 5, 2, 1, 0].forEach((days, index) => {
      const day = dayIn(-days);
      pickGoods(index * 11, 2 + ((index * 5) % 7)).forEach((goods) => addFootprint(resident, goods, day));
    });
  },
);

const markFavourite = (account: number, goods: number) =>
  run('INSERT OR IGNORE INTO favourites (account, goods) VALUES (?, ?)', account, goods);

/** The goods with these ids as the app gets them, by their id. Those that are no longer sold are left out. */
const shownGoodsById = (ids: number[]) =>
  new Map(findGoods(`id IN (${ids.join()})`).map((goods) => [goods.id, shownGoods(goods)]));

answerAll(isFavourite, v.object({ id: id(), token: unread }), ({ asked, user }) =>
  Boolean(row('SELECT 1 FROM favourites WHERE goods = ? AND account = ?', asked.id, user?.id ?? 0)),
);

answer(
  addFavourite,
  v.object({ goodsId: id(), userId: unread, type: unread }),
  ({ asked: { goodsId }, user }) => {
    if (!row('SELECT 1 FROM goods WHERE id = ?', goodsId)) throw new Refusal('该商品已下架', 404);
    markFavourite(user.id, goodsId);
  },
);

// The types of `answer` don't cover lists, so the schema and `asked` are cast.
answer(dropFavourites, v.array(v.object({ goodsId: id() })) as never, ({ asked, user }) => {
  const goods = (asked as { goodsId: number }[]).map(({ goodsId }) => goodsId);
  run(`DELETE FROM favourites WHERE account = ? AND goods IN (${goods.join()})`, user.id);
});

/**
 * The user's favourites, the latest first. The app expects the goods of each in a list of their own. `collect` is the
 * number of users who have marked the same goods.
 */
answer(favourites, v.object(sizedPaging), ({ asked, user }) => {
  const { list: found, lastPage } = pageOfRows<{ id: number; goods: number; collect: number }>(
    asked,
    `SELECT id, goods, (SELECT count(*) FROM favourites AS others WHERE others.goods = mine.goods) AS collect
     FROM favourites AS mine WHERE account = ? ORDER BY id DESC`,
    user.id,
  );
  const goodsById = shownGoodsById(found.map(({ goods }) => goods));
  const list = found.flatMap(({ id, goods, collect }) => {
    const shown = goodsById.get(goods);
    return shown ? [{ id, pointGoodsEntityList: [{ ...shown, collect }] }] : [];
  });
  return { list, lastPage };
});

/** The goods that the user has viewed, by day; null if there are none. */
answer(footprint, ({ user }) => {
  const views = rows<{ day: string; goods: number }>(
    'SELECT day, goods FROM footprints WHERE account = ? ORDER BY day DESC, rowid DESC',
    user.id,
  );
  const goodsById = shownGoodsById([...new Set(views.map(({ goods }) => goods))]);
  const days: Record<string, StorefrontGoods[]> = {};
  for (const { day, goods } of views) {
    const shown = goodsById.get(goods);
    if (shown) (days[day] ??= []).push(shown);
  }
  return Object.keys(days).length ? days : null;
});
