/*
 * Checks what different people see of goods: prices, favourites, lists, recommendations, reminders
 * and sales. Requests go through `askMall`, either as a visitor or as a `person`, and `findGoods`
 * reads the records directly for comparison. The tests share one database, so changes such as
 * sold-out stock last until the end of the file.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import '../people/favourite';
import { findGoods } from './goods';
import { goodsPageOf } from '../pages/goodsPage';
import '../pages/search';
import './sellTime';
import { sleep } from '../../../tests/buyer';
import { askMall, person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { answerAll } from '../../base/answer';
import { openDatabase, run } from '../../base/database';
import { centsText } from '@/resources/base/format';
import { HOUR, MINUTE } from '@/resources/base/time';
import { addMallFavourite, removeMallFavourite } from '@/resources/mall/people/favourite';
import {
  goodsDetail,
  goodsList,
  hotGoods,
  priceOf,
  recommendedGoods,
  type GoodsDetail,
  type MallGoods,
} from '@/resources/mall/goods/goods';
import { remindOf } from '@/resources/mall/goods/sellTime';

/**
 * The glob gives functions that import the modules; none of them runs until it is called. They are
 * awaited before the database opens, so that whatever they register on loading is in place by
 * then.
 */
const sales = import.meta.glob('../plugins/*.ts');
beforeAll(async () => {
  for (const load of Object.values(sales)) await load();
  openDatabase();
});
// Also runs after a failed test, so that a simulated clock can't affect the next one.
afterEach(() => void vi.useRealTimers());

type Asker = { askMall: ReturnType<typeof person>['askMall'] };
const visitor: Asker = { askMall };
const pageOf = async (who: Asker, id: number): Promise<GoodsDetail> =>
  (await who.askMall(goodsDetail, { id })).goods;

test('members pay their own price, and partners can’t buy goods for residents', async () => {
  const [goods] = findGoods('member = 1 AND subsidised = 1');
  // The member price is 98% of the usual one, rounded to whole cents: 1990 becomes 1950.2 and then
  // 1950.
  const [price, less] = [1, 0.98].map((part) => centsText(Math.round(goods!.cheapest * part)));
  const people = {
    visitor: [visitor, price, 2, 0, true],
    neighbour: [person(demo.tenant), price, 2, 0, true],
    member: [person(demo.recycler), less, 1, 1, true],
    partner: [person(demo.owner), price, 2, 0, false],
  } as const;
  // For very cheap goods, rounding would remove the discount (20 cents give 19.6, so 20 again),
  // and the member's case would prove nothing.
  expect(less).not.toBe(price);
  for (const [name, [who, pays, level_show, is_level, buy_goods_auth]] of Object.entries(people)) {
    const page = await pageOf(who, goods!.id);
    // `name` is on both sides only so that a failure shows whose page was wrong. It replaces the
    // name of the goods here.
    expect({ ...page, name, pays: priceOf(page, page.attr[0]!) }).toMatchObject({
      name,
      pays,
      level_show,
      is_level,
      buy_goods_auth,
    });
  }
});

test('goods are added to the favourites once, however often the request is sent', async () => {
  const me = person('13900000031');
  for (const [call, favorite] of [
    [addMallFavourite, true],
    [removeMallFavourite, false],
  ] as const) {
    // Sent twice, as by an impatient tap: the second request must leave the state as the first one
    // made it.
    for (const _ of [1, 2]) await me.askMall(call, { goods_id: 1 });
    expect((await pageOf(me, 1)).favorite).toBe(favorite);
  }
  expect(await me.askMall(addMallFavourite, { goods_id: 99999 })).toBe('商品不存在');
});

test('the pages of a list have all goods on the shelf once, also when loaded in parallel', async () => {
  const page = (page: number, size: number, cat_id = 0) => askMall(goodsList, { page, size, cat_id });
  const ids = ({ list }: { list: MallGoods[] }) => list.map(({ id }) => id);
  const { pagination } = await page(1, 3);
  // Pages count from 1 but `at` from 0. With 7 goods and 3 on a page, this asks for pages 1, 2 and
  // 3 at once.
  const pages = await Promise.all(Array.from({ length: pagination.page_count }, (_, at) => page(at + 1, 3)));
  const all = pages.flatMap(ids);
  // Comparing the ordered ids reveals gaps, repetitions and a wrong order alike.
  expect(all).toEqual(findGoods('onShelf = 1 ORDER BY id').map(({ id }) => id));
  expect(ids(await page(1, 9))).toEqual(all.slice(0, 9));
  // A page after the last one is an empty list, not a refusal.
  expect(ids(await page(pagination.page_count + 1, 3))).toEqual([]);

  // The first category's goods are two levels below it.
  const some = ids(await page(1, 1000, 1));
  expect(some.length).toBeGreaterThan(0);
  expect(some.length).toBeLessThan(all.length);
});

test('neither the goods themselves nor goods off the shelf are recommended, and sold-out ones come last', async () => {
  // Bestsellers are the likeliest to turn up among their own recommendations.
  for (const { id } of findGoods('1 ORDER BY sold DESC LIMIT 10')) {
    const { list } = await askMall(recommendedGoods, { goods_id: id, type: 'goods' });
    const ids = (list as MallGoods[]).map((goods) => goods.id);
    expect(new Set(ids).size).toBe(8);
    expect(ids).not.toContain(id);
    expect(findGoods(`onShelf = 0 AND id IN (${ids.join()})`)).toEqual([]);
  }

  const ask = async (): Promise<MallGoods[]> => (await askMall(recommendedGoods, { type: 'goods' })).list;
  const [best, next] = (await ask()) as [MallGoods, MallGoods];
  // Empties every kind of these goods, since a single kind in stock would keep them available. The
  // former second must then lead, and the sold-out goods stay in the list, at its end.
  run('UPDATE mall_attrs SET stock = 0 WHERE goods = ?', best.id);
  const now = await ask();
  expect(now[0]!.id).toBe(next.id);
  expect(now.at(-1)!.goods_stock).toBe(0);
});

test('users who asked for it are reminded before a sale starts; a day later the next lot is announced', async () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const me = person('13900000032');
  const { id, name } = findGoods('sellAt > 0')[0]!;
  const remind = () => me.askMall(remindOf, { goods_id: id });
  // `sell_time` is in seconds; rounding to minutes hides the moments that the test itself takes.
  const left = async () => Math.round((await pageOf(visitor, id)).sell_time! / 60);
  expect(await left()).toBe(60);
  for (const _ of [1, 2]) await remind();
  expect([(await pageOf(me, id)).is_remind, (await pageOf(visitor, id)).is_remind]).toEqual([1, 0]);
  // The sale starts after 60 minutes. At 54 nothing has been sent, at 56 the reminder is out, and
  // at 61 the sale is on, so that asking for a reminder is refused.
  sleep(54 * MINUTE);
  expect(log).not.toHaveBeenCalled();
  sleep(2 * MINUTE);
  // Exactly one message, although the reminder was requested twice.
  expect(log.mock.calls).toEqual([[expect.stringMatching(`SMS to 13900000032: 您关注的“${name}”..:..开售`)]]);
  sleep(5 * MINUTE);
  expect([await left(), await remind()]).toEqual([0, '该商品已经开售']);
  sleep(24 * HOUR);
  expect(await left()).toBe(60);
});

test('goods show a running sale, a coming one, and what bundles save', async () => {
  const pages = await Promise.all(findGoods('onShelf = 1').map(({ id }) => pageOf(visitor, id)));
  const flashed = pages.filter(({ plugin_extra }) => plugin_extra?.flash_sale);
  const flash = flashed.flatMap(({ plugin_extra }) => plugin_extra?.flash_sale ?? []);
  // Status 1 is a sale still to come, 2 a running one; the seeds must offer both. The loop below
  // checks each status against the clock.
  expect(new Set(flash.map(({ time_status }) => time_status))).toEqual(new Set([1, 2]));
  for (const { time_status, start_at, end_at } of flash) {
    expect(Date.parse(start_at) > Date.now()).toBe(time_status === 1);
    expect(Date.parse(end_at)).toBeGreaterThan(Date.now());
  }
  // In a sale with its own price, no other sale is announced.
  const gifts = flashed.map(({ id }) => goodsPageOf(id, undefined, { sign: 'gift' }));
  expect(gifts.flatMap(({ plugin_extra }) => plugin_extra?.flash_sale ?? [])).toEqual([]);
  const bundles = pages.flatMap(({ plugin_extra }) => plugin_extra?.composition?.list ?? []);
  // Bundles are counted by id, because the same one can show up on the pages of several goods.
  expect(new Set(bundles.map(({ id }) => id)).size).toBe(8);
  expect(pages.some(({ goods_activity }) => goods_activity?.full_reduce)).toBe(true);
});

test('goods that are ordered from pages of their own have no goods page', async () => {
  for (const name of ['超级会员卡', '邻里客厅'])
    expect(await askMall(goodsDetail, findGoods('name = ?', name)[0]!)).toBe('商品不存在');
});

test('the server doesn’t start if two files answer the same call', () => {
  // The call already has its answer, so the second registration throws at once rather than
  // replacing the first.
  expect(() => answerAll(hotGoods, () => ({ list: [] }))).toThrow('Two files');
});
