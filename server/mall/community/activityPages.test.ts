/*
 * Calls the mall's functions for group buys against a real database and checks their answers, from
 * the choice of a captain through activities, goods and posters to the cart. `ask` makes a call as
 * a visitor unless it gets a token, while `me` is a user made anew before each test. The tests
 * share one database and its seeds, so they run in order, and changes to activities or
 * switched-off goods that would disturb later steps are put back. Refusals arrive as plain
 * strings, which is why many expectations compare an answer with a message.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './activityPages';
// Draws the codes on posters.
import '../../storefront/goods';
import { accountByPhone, demo } from '../../base/accountRecords';
import { openDatabase, row, run } from '../../base/database';
import { runDueJobs } from '../../base/due';
import { askMall, person } from '../../../tests/person';
import { often } from '../../../tests/mallBuyer';
import type { Call } from '@/resources/base/call';
import { DAY } from '@/resources/base/time';
import type { MallPage } from '@/resources/mall/goods/goods';
import {
  activityCart,
  activityGoods,
  activityGoodsDetail,
  activityList,
  activityPage,
  addedToActivityCart,
  addToActivityCart,
  clearActivityCart,
  editActivityCart,
  type ActivityCartLine,
  type ActivityGoods,
  type ActivityPage,
  type GroupTold,
  type ListedActivity,
} from '@/resources/mall/community/goods';
import { posterCallsOf, type PosterConfig } from '@/resources/mall/posters/poster';

/** Makes a call of the mall, by default as a visitor. */
const ask = <Told>(call: Call<never, Told>, asked: object, token?: string) =>
  askMall(call as Call<object, Told>, asked, token) as Promise<Told>;

beforeAll(openDatabase);
/**
 * Keeps counting across tests, so that the first user gets 13600000001, the next 13600000002. A
 * new account has no cart lines or stored captain from an earlier test.
 */
let phones = 0;
let me: ReturnType<typeof person>;
beforeEach(() => {
  me = person(`136${String(++phones).padStart(8, '0')}`);
});
const captain = (phone = demo.resident) => accountByPhone(phone)!.id;
/**
 * If several activities have the title, the one with the highest id counts. An aggregate returns a
 * row even without a match, so an unknown title gives a null id here instead of an error.
 */
const activityCalled = (title: string) =>
  row<{ id: number }>('SELECT max(id) AS id FROM mall_activities WHERE title = ?', title)!.id;

test('a user’s captain is the one of the link, else the chosen one, else themselves, else the nearest', async () => {
  const nearOwner = row<{ longitude: number; latitude: number }>(
    'SELECT longitude, latitude FROM mall_captains WHERE account = ?',
    captain(demo.owner),
  )!;
  // Reads `me` at the time of the call, so the same helper asks for another user once `me` is
  // reassigned below. The second value is 0 when a link names the captain.
  const groupOf = async (asked: object) => {
    const { middleman } = (await me.askMall(activityList, { page: 1, ...asked })) as GroupTold;
    return [middleman!.user_id, middleman!.is_allow_change];
  };
  // This user has neither a link, a stored choice nor a group of their own, so the position
  // decides: it is exactly the owner's.
  expect(await groupOf(nearOwner)).toEqual([captain(demo.owner), 1]);
  // From here on the stored choice competes with the position, which still points to the owner.
  run('INSERT INTO mall_captain_choices VALUES (?, ?)', me.id, captain());
  expect(await groupOf(nearOwner)).toEqual([captain(), 1]);
  expect(await groupOf({ middleman_id: captain(demo.owner) })).toEqual([captain(demo.owner), 0]);
  // A captain is in their own group, even if another captain is nearer: links that they share earn for themselves.
  me = person(demo.resident);
  expect(await groupOf(nearOwner)).toEqual([captain(), 1]);
  expect(await groupOf({ middleman_id: captain(demo.owner) })).toEqual([captain(demo.owner), 0]);
  // A visitor's choice is stored on the phone, and sent as `bind`.
  const visitor = await ask(activityList, { page: 1, bind: captain(), ...nearOwner });
  expect(visitor.middleman).toMatchObject({ user_id: captain(), is_allow_change: 1 });
});

test('weeks later the seeds still have running activities and a coming one, without goods that are no longer sold', async () => {
  const open = async () => {
    const { list } = (await ask(activityList, { page: 1 })) as MallPage<ListedActivity>;
    return list.map(({ title, activity_status }) => `${title} ${activity_status}`);
  };
  // Running activities (status 1) come first, sorted by their end, and the coming one (status 0)
  // is last.
  const first = await open();
  expect(first).toEqual(['当季鲜货团 1', '家庭囤货团 1', '整箱分装团 1', '天天早餐团 1', '晨市尝鲜团 0']);
  const setSold = (sold: 0 | 1) => {
    run(`UPDATE mall_goods SET shelved = ? WHERE instr(called, '奶油草莓') = 1`, sold);
    run(`UPDATE mall_goods SET gone = ? WHERE instr(called, '茉莉花茶') = 1`, 1 - sold);
  };
  // Has to happen before the jobs run, so that they meet goods that are off the shelf or deleted.
  setSold(0);
  // Only `Date` is faked. Real timers keep working, so asynchronous calls can still finish.
  vi.useFakeTimers({ now: Date.now() + 24 * DAY, toFake: ['Date'] });
  runDueJobs();
  expect(await open()).toEqual(first);
  setSold(1);
  // Moves the activities back by the same 24 days, so that those running at the faked time are
  // running at the real time too. Later tests need them open.
  run(`UPDATE mall_activities SET starts = starts - ?, ends = ends - ?`, 24 * DAY, 24 * DAY);
  run('DELETE FROM due');
  vi.useRealTimers();
});

test('an activity has its goods by category, at its own prices, without those that the captain has switched off', async () => {
  const id = activityCalled('当季鲜货团');
  const page = (await ask(activityPage, { id, middleman_id: captain() })) as ActivityPage;
  expect(page.nav_list.map(({ name }) => name)).toEqual(['水果', '生鲜', '早餐', '点心']);
  const goods = async (of: number, cat_id = 1) => {
    const asked = { activity_id: id, middleman_id: of, cat_id, page: 1 };
    return ((await ask(activityGoods, asked)) as MallPage<ActivityGoods>).list;
  };
  // Goods are sorted by category and then by their place in the activity, so the oranges are the
  // first of category 1.
  const [oranges] = await goods(captain());
  expect(oranges).toMatchObject({ min_price: '26.90', goodsWarehouse: { unit: '箱' } });
  expect(
    (await goods(captain(), 3)).find(({ name }) => name.startsWith('枣花蜂蜜'))!.goods_stock,
  ).toBeLessThan(4);
  // The values are activity, captain and goods. The row concerns one captain only, so the owner's
  // group still gets the oranges.
  run('INSERT INTO mall_activity_off VALUES (?, ?, ?)', id, captain(), oranges!.id);
  expect((await goods(captain())).map((one) => one.id)).not.toContain(oranges!.id);
  expect((await goods(captain(demo.owner))).map((one) => one.id)).toContain(oranges!.id);

  const detail = (asked: object) => ask(activityGoodsDetail, { goods_id: oranges!.id, ...asked });
  expect(await detail({ activity_id: id, middleman_id: captain() })).toBe('所选商品不在活动中');
  run('DELETE FROM mall_activity_off');
  // Without `activity_id`, the server looks for an open activity that offers the goods to this
  // group, trying running ones first.
  const { goods: shown, activity } = await detail({ middleman_id: captain() });
  expect(activity.id).toBe(id);
  expect(shown).toMatchObject({ price: '26.90', original_price: '29.90', sign: 'community' });
  expect(shown.page_url).toContain(`activity_id=${id}&middleman_id=${captain()}`);
  const poster = { goods_id: oranges!.id, activity_id: id, middleman_id: captain() };
  const { usual, config } = posterCallsOf('community');
  expect(await me.askMall(usual, { ...poster, sign: 'community' })).toHaveProperty('pic_url');
  const ofGoods = 'plugins/community/goods/goods';
  // The scene stored for the poster's code must hold all three ids, so that whoever scans it lands
  // in the same activity and the same captain's group.
  const { data } = row<{ data: string }>('SELECT data FROM mall_scenes WHERE path = ?', ofGoods)!;
  expect(JSON.parse(data)).toMatchObject(poster);
  const { info } = (await me.askMall(config, poster)) as PosterConfig;
  expect(info).toMatchObject({ price: '¥26.90', original_price: '¥29.90' });
  expect(await detail({ activity_id: 999 })).toBe('所选活动不存在');
  // Withdrawn only for this one check: the next test fills a cart in the same activity.
  run('UPDATE mall_activities SET down = 1 WHERE id = ?', id);
  expect(await detail({ activity_id: id })).toBe('所选活动已下架');
  run('UPDATE mall_activities SET down = 0 WHERE id = ?', id);
});

test('the cart of a running activity takes no more pieces than the stock', async () => {
  const id = activityCalled('当季鲜货团');
  const kindOf = (name: string) =>
    row<{ goods_id: number; goods_attr_id: number }>(
      `SELECT goods AS goods_id, mall_attrs.id AS goods_attr_id FROM mall_attrs JOIN mall_goods ON mall_goods.id = goods
       WHERE instr(name, ?) = 1 ORDER BY mall_attrs.id`,
      name,
    )!;
  const [oranges, honey, kite] = [kindOf('现摘蜜橘'), kindOf('枣花蜂蜜'), kindOf('彩虹风筝')];
  // Adding takes two calls: the first answers a ticket or a refusal, and the second hands the
  // ticket in. A refusal is returned as it is, and success is an empty object.
  const add = async (kind: object, num: unknown, activity_id = id) => {
    const ticket = await me.askMall(addToActivityCart, { activity_id, ...kind, num } as never);
    return typeof ticket === 'string' ? ticket : me.askMall(addedToActivityCart, ticket);
  };
  const cart = async (who = me) =>
    (await who.askMall(activityCart, { activity_id: id, middleman_id: captain() })) as {
      list: ActivityCartLine[];
      total: string;
      minus: string;
    };

  // With 3 pieces in stock and 1 jar in the cart, asking for 3 more makes 4 and is refused below.
  // The limit of 99 counts the cart as well: 2 boxes and 98 more make 100.
  run('UPDATE mall_activity_kinds SET pieces = 3 WHERE activity = ? AND attr = ?', id, honey.goods_attr_id);
  expect(await add(oranges, 1)).toEqual({});
  expect(await add(oranges, 1)).toEqual({});
  expect(await add(honey, 1)).toEqual({});
  const refused: [string, object, unknown, number?][] = [
    ['库存不足', honey, 3],
    ['商品数量有误', honey, -1],
    ['商品数量有误', honey, 1.5],
    ['商品数量有误', honey, 100],
    ['每种商品最多99箱', oranges, 98],
    ['所选商品不在活动中', kite, 1],
    ['活动未开始', oranges, 1, activityCalled('晨市尝鲜团')],
    ['活动已结束', oranges, 1, activityCalled('冬至水饺团')],
  ];
  // Runs one after the other against the same cart. The total checked next also proves that no
  // refused call has changed it.
  for (const [reason, kind, num, activity] of refused) expect(await add(kind, num, activity)).toBe(reason);

  // Two boxes at 26.90 and a jar at 50.00, of which 12 come off.
  expect(await cart()).toMatchObject({ total: '91.80', minus: '12.00', list: [{ num: 2 }, { num: 1 }] });
  const [first, second] = (await cart()).list;
  const other = person('13600009999');
  expect(await other.askMall(editActivityCart, { id: first!.id, num: 9 })).toBe('购物车有变动，请刷新后再试');
  // The answer isn't checked, only the effect: a line can't be removed by another user, so both
  // are still there.
  await other.askMall(editActivityCart, { id: first!.id, num: 0 });
  expect((await cart()).list).toHaveLength(2);

  // Goods that the captain switches off stay in the cart as a line with `is_exist` 0, but no
  // longer count. Only the two boxes remain, 2 × 26.90 = 53.80, and the 12.00 off goes with the
  // jar.
  run('INSERT INTO mall_activity_off VALUES (?, ?, ?)', id, captain(), honey.goods_id);
  expect(await cart()).toMatchObject({
    total: '53.80',
    minus: '0.00',
    list: [{ is_exist: 1 }, { is_exist: 0 }],
  });
  run('DELETE FROM mall_activity_off');
  // A `num` of 0 removes the line, and asking for it again must do no harm.
  await often(() => me.askMall(editActivityCart, { id: second!.id, num: 0 }));
  await me.askMall(editActivityCart, { id: first!.id, num: 1 });
  expect((await cart()).list).toMatchObject([{ id: first!.id, num: 1 }]);
  await me.askMall(clearActivityCart, { activity_id: id });
  expect((await cart()).list).toEqual([]);
});
