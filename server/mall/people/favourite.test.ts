/*
 * Keeps goods, topics and shops as test users, changes goods directly in the database, and checks
 * what the favourites lists then report. `keep` adds goods and `keptBy` reads the list back, both
 * through `askMall`. The tests share one database, so each has its own users, while changes to
 * goods stay for the next test.
 */
import { beforeAll, expect, test } from 'vitest';
import './favourite';
import '../pages/topic';
import '../pages/user';
import { findGoods } from '../goods/goods';
import { raiseLevel } from '../member';
import { askMall, person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { openDatabase, run } from '../../base/database';
import type { MallGoods } from '@/resources/mall/goods/goods';
import {
  addMallFavourite,
  favouriteGoods,
  favouriteShops,
  favouriteTopics,
  removeMallFavourite,
  type FavouriteGoods,
} from '@/resources/mall/people/favourite';
import { keepTopic } from '@/resources/mall/pages/topic';
import { mallUser } from '@/resources/account/mallUser';

beforeAll(openDatabase);

const all = { page: 1, size: 100, cat_id: 0, status_type: 0 };
type Person = ReturnType<typeof person>;
const keptBy = async (who: Person, asked = {}): Promise<FavouriteGoods[]> =>
  (await who.askMall(favouriteGoods, { ...all, ...asked })).list;
/**
 * The requests run side by side, so the order in which goods are stored isn't certain; the tests
 * compare sorted ids or look goods up by id.
 */
const keep = (who: Person, ...goods: number[]) =>
  Promise.all(goods.map((goods_id) => who.askMall(addMallFavourite, { goods_id })));

test('favourites show how goods have changed since they were added', async () => {
  const me = person('13900000081');
  // The first four have no member price and aren't negotiable, so only the updates below can
  // change their state.
  const [cheaper, dearer, few, gone, member] = findGoods(
    "onShelf = 1 AND negotiable = 0 AND type = 'goods' AND member = 0 LIMIT 4",
  ).concat(findGoods('member = 1 LIMIT 1'));
  const ids = [cheaper, dearer, few, gone, member].map((goods) => goods!.id);
  await keep(me, ...ids);
  const states = async () =>
    Object.fromEntries(
      (await keptBy(me)).map(({ id, status_type, low_price }) => [id, [status_type, low_price]]),
    );
  expect(Object.values(await states())).toEqual(ids.map(() => [0, '0.00']));

  // Prices are in cents, so 150 less shows as '1.50'. The rise below gives -150, which is cut to
  // '0.00'.
  run('UPDATE mall_attrs SET price = price - 150 WHERE goods = ?', cheaper!.id);
  run('UPDATE mall_attrs SET price = price + 150 WHERE goods = ?', dearer!.id);
  // With no stock at all the state would be 0, so one row gets 2 pieces back to make the goods
  // scarce.
  run('UPDATE mall_attrs SET stock = 0 WHERE goods = ?', few!.id);
  run('UPDATE mall_attrs SET stock = 2 WHERE id = (SELECT min(id) FROM mall_attrs WHERE goods = ?)', few!.id);
  run('UPDATE mall_goods SET shelved = 0 WHERE id = ?', gone!.id);
  // The fifth goods keep their prices, but the user now pays the member price, which is below the
  // one stored earlier.
  raiseLevel(me.id, 1);
  // Adding the goods again keeps the price of the first day.
  await keep(me, cheaper!.id);
  const now = await states();
  expect(now).toMatchObject({
    [cheaper!.id]: [1, '1.50'],
    [dearer!.id]: [0, '0.00'],
    [few!.id]: [2, '0.00'],
    [gone!.id]: [3, '0.00'],
    [member!.id]: [1, expect.any(String)],
  });
  expect((await keptBy(me, { status_type: 1 })).map(({ id }) => id).sort()).toEqual(
    [cheaper!.id, member!.id].sort(),
  );
});

test('the list works with any page size and by category, and goods are removed one by one', async () => {
  const me = person('13900000082');
  const some = findGoods('onShelf = 1 ORDER BY id LIMIT 25').map(({ id }) => id);
  await keep(me, ...some);
  const { cat_list, pagination } = await me.askMall(favouriteGoods, { ...all, size: 10 });
  expect(pagination.page_count).toBe(3);
  const pages = await Promise.all([1, 2, 3].map((page) => keptBy(me, { page, size: 10 })));
  expect(
    pages
      .flat()
      .map(({ id }) => id)
      .sort(),
  ).toEqual([...some].sort());
  const byCategory = await Promise.all(
    (cat_list as { id: number }[]).map(({ id }) => keptBy(me, { cat_id: id })),
  );
  expect(byCategory.every((goods) => goods.length)).toBe(true);
  // Goods under two first-level categories would push the sum above 25, and goods under none would
  // leave it short.
  expect(byCategory.flat()).toHaveLength(some.length);

  // Both users keep the same goods, so a removal that ignored the account would empty the
  // neighbour's list too.
  const neighbour = person('13900000083');
  await keep(neighbour, some[0]!);
  for (const goods_id of some.slice(0, 24)) await me.askMall(removeMallFavourite, { goods_id });
  expect((await keptBy(me)).map(({ id }) => id)).toEqual([some[24]]);
  expect(await keptBy(neighbour)).toHaveLength(1);
});

test('topics and shops are favourites beside goods, and counted with them', async () => {
  const resident = person(demo.resident);
  const count = async () => (await resident.askMall(mallUser, undefined)).favorite;
  const lists = async () => {
    const [topics, shops] = await Promise.all(
      [favouriteTopics, favouriteShops].map((call) => resident.askMall(call, { page: 1, size: 10 })),
    );
    return { goods: await keptBy(resident), topics: topics.list, shops: shops.list };
  };
  const { goods, topics, shops } = await lists();
  // Topics and shops are read with a page of 10, so the sum holds only while the resident has at
  // most 10 of each.
  expect(await count()).toBe(goods.length + topics.length + shops.length);
  expect(new Set(goods.map(({ status_type }) => status_type))).toEqual(new Set([0, 1, 2, 3]));
  for (const { mch_id, goods } of shops as { mch_id: number; goods: MallGoods[] }[])
    expect(new Set(goods.map((one) => one.mch_id))).toEqual(new Set([mch_id]));

  await resident.askMall(keepTopic, { id: topics[0].id, is_favorite: 'no_love' });
  expect((await lists()).topics).toEqual(topics.slice(1));
  expect(await askMall(favouriteTopics, { page: 1, size: 10 })).toBe('请先登录');
});
