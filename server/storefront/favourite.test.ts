/*
 * Checks the lists of favourites and of viewed goods through requests by one user, who is shared
 * by both tests. The database has to be open before that user is made.
 */
import { beforeAll, expect, test } from 'vitest';
import './favourite';
import { addFootprint } from './goods';
import { person } from '../../tests/person';
import { demo } from '../base/accountRecords';
import { openDatabase } from '../base/database';
import { dateText } from '@/resources/base/format';
import type { Favourite } from '@/resources/storefront/favourite';

let me: ReturnType<typeof person>;
beforeAll(() => {
  openDatabase();
  me = person('13900000015');
});

test('favourites are listed latest first, each with the number of users who have it', async () => {
  const add = (goodsId: number) => me.ask('/collection/addGoodsCollection', { goodsId, type: '' });
  const page = async (page: number) => {
    const found = await me.ask(`/collection/getGoodsCollection?page=${page}&size=2`, {});
    return { ...found, list: found.list.map((one: Favourite) => one.pointGoodsEntityList[0]) };
  };
  // The second 2 is ignored, so that favourite keeps its row and its place: 3, 2, 1, over two
  // pages of 2.
  for (const goods of [1, 2, 3, 2]) await add(goods);
  expect(await page(1)).toMatchObject({ list: [{ id: 3 }, { id: 2 }], lastPage: 2 });
  const [{ collect }] = (await page(2)).list;
  await person('13900000016').ask('/collection/addGoodsCollection', { goodsId: 1, type: '' });
  expect((await page(2)).list).toMatchObject([{ id: 1, collect: collect + 1 }]);

  // Removal is limited to the sender's own rows, so the 2 of `me` stays.
  await person(demo.resident).ask('/collection/delGoodsCollection', [{ goodsId: 2 }]);
  await me.ask('/collection/delGoodsCollection', [{ goodsId: 1 }, { goodsId: 3 }]);
  expect((await page(1)).list).toMatchObject([{ id: 2 }]);
});

test('the viewed goods of each day are listed once, latest first', async () => {
  const footprint = () => me.ask('/pointGoods/footprint', {});
  expect(await footprint()).toMatchObject({ data: null });
  addFootprint(me.id, 1, '2026-01-02');
  // Viewing 1 again puts it ahead of 3 and 2 instead of listing it twice.
  for (const id of [1, 2, 3, 1]) await me.ask('/pointGoods/getGoodOne', { id });
  // `Object.entries` keeps the order in which the days were added, so the comparison below checks
  // that order too.
  const days = Object.entries<{ id: number }[]>(await footprint());
  expect(days.map(([day, goods]) => [day, goods.map(({ id }) => id)])).toEqual([
    [dateText(new Date()), [1, 3, 2]],
    ['2026-01-02', [1]],
  ]);
});
