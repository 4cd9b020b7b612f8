/*
 * Exercises the captains' group pages and posters by calling their handlers as a captain or a
 * buyer, and comparing the answers. All tests share one database, opened and stocked once, and
 * nothing is rolled back between them. For that reason each test makes its own captains and
 * activities, and the test of the filters first moves all earlier activities out of sight. States
 * that would take time to arise, such as an ended activity or a completed refund, are written
 * straight into the tables.
 */
import { beforeAll, expect, test } from 'vitest';
import './dashboard';
import './poster';
import { openPickupPoint } from './groupCaptains';
import { fillShelves, newBuyer, ours, rice, type MallBuyer } from '../../../tests/mallBuyer';
import { person } from '../../../tests/person';
import { linesOf } from '../orderRecords';
import { insert, openDatabase, row, rows, run } from '../../base/database';
import { HOUR } from '@/resources/base/time';
import { codeMeaning } from '@/resources/mall/posters/poster';
import {
  activityBuyers,
  activityLog,
  captainActivities,
  captainActivity,
  remind,
  switchGoods,
} from '@/resources/mall/community/dashboard';
import { activityPoster, drawnActivityPoster } from '@/resources/mall/community/poster';

let phones = 0;

/** A captain whose groups have no orders yet. */
function newCaptain() {
  // The counter gives every captain a different number: the first gets 13700000001. The padding
  // keeps it at 11 digits.
  const me = person(`1370000${String(++phones).padStart(4, '0')}`);
  // The captain's list leaves out activities that ended before `answered_at`. A date this far back
  // keeps those that ended a few hours ago in the list.
  const at = '2020-01-01 08:00:00';
  insert('mall_captains', {
    account: me.id,
    status: 1,
    name: '陈秀兰',
    mobile: '13800130268',
    district_id: 110101,
    location: '滨江花园南门',
    detail: '3号楼',
    longitude: 116.4,
    latitude: 39.9,
    applied_at: at,
    answered_at: at,
  });
  openPickupPoint(me.id);
  return me;
}

/** An activity with two goods, at 30 and 60 yuan. It starts and ends that many hours from now. */
function newActivity(starts = -1, ends = 1, more = {}) {
  const now = Date.now();
  // `more` is spread last, so it can override any column above it or add one, such as `down`.
  const activity = insert('mall_activities', {
    title: '夜市团',
    starts: now + starts * HOUR,
    ends: now + ends * HOUR,
    condition: 1,
    num: 2,
    ...more,
  });
  // The category follows the position, and the captain's pages sort by category. So `ours` comes
  // before `rice` in the expected lists.
  [ours, rice].forEach(({ id: attr, goods }, at) => {
    insert('mall_activity_goods', { activity, goods, category: at + 1, rate: 850 });
    insert('mall_activity_kinds', { activity, attr, price: 30_00 * (at + 1), pieces: 9 });
  });
  return activity;
}

/**
 * The order goes through the shop's ordinary checkout and only then joins the group. What was paid
 * is therefore the shop's price of 33.33 a piece, not the activity's 30.00.
 */
async function orderIn(buyer: MallBuyer, activity: number, captain: number, num = 1) {
  await buyer.pay(await buyer.order([buyer.shop(ours, num)]));
  insert('mall_activity_orders', { order_id: buyer.last(), activity, captain });
  return buyer.last();
}

beforeAll(() => {
  openDatabase();
  fillShelves();
  // Must come after `fillShelves`, as the update only reaches rows that exist.
  run('UPDATE mall_attrs SET stock = 99');
});

test('the figures are those of one captain’s group, without closed and returned orders', async () => {
  const [captain, other, activity] = [newCaptain(), newCaptain(), newActivity()];
  const [first, second] = [await newBuyer(), await newBuyer()];
  // The list of buyers shows only the first character of a name, here 赵. The second buyer keeps
  // the name from sign-up, which begins with 居.
  run(`UPDATE accounts SET name = '赵明辉' WHERE id = ?`, first.id);
  const group = [activity, captain.id] as const;
  await orderIn(first, ...group, 2);
  const closed = await orderIn(first, ...group);
  await orderIn(second, ...group);
  // The same buyer and activity, but another captain: this order must not show up in any figure
  // below.
  await orderIn(second, activity, other.id);
  for (const account of [first.id, captain.id])
    insert('mall_activity_visits', { activity, captain: captain.id, account });

  const log = () => captain.askMall(activityLog, { id: activity });
  // Three visitors: both buyers and the captain, with the first buyer counted once despite having
  // ordered and visited. The group's orders have 2 + 1 + 1 = 4 pieces, and 4 × 33.33 = 133.32.
  expect(await log()).toMatchObject({
    log_num: '3',
    user_num: '2',
    order_num: '3',
    order_price: '133.32',
    list: [{ id: ours.goods, num: 4, price: '133.32' }],
  });
  run('UPDATE mall_orders SET cancel_status = 1 WHERE id = ?', closed);
  // Three pieces are left, for 99.99. There are still two buyers, as the first one also has the
  // order of two pieces.
  expect(await log()).toMatchObject({ user_num: '2', order_num: '2', order_price: '99.99' });

  // A buyer has returned all pieces of an order.
  const returned = await orderIn(second, ...group, 3);
  // The refund covers the whole order, 3 × 33.33 = 99.99, so it adds neither pieces nor money to
  // the totals.
  const back = { order_id: returned, line: linesOf(returned)[0]!.id, pieces: 3, price: 99_99 };
  const why = { type: 1, goods_status: '', cause: '', asked: 99_99, remark: '', mobile: '', pic_list: '' };
  insert('mall_refunds', { ...back, ...why, is_refund: 1, asked_at: '' });
  expect(await log()).toMatchObject({ order_price: '99.99', list: [{ num: 3, price: '99.99' }] });
  expect((await captain.askMall(captainActivity, { id: activity })).list[0].sales).toMatch('已售3');

  const told = await captain.askMall(activityBuyers, { id: activity });
  expect(told.list.map(({ name }: { name: string }) => name)).toEqual(['赵', '居']);
  // The second buyer's two orders are of the same kind and merge into one entry: 1 piece kept and
  // 0 of the returned 3.
  expect(told.list.map(({ goods }: { goods: object[] }) => goods)).toMatchObject([
    [{ num: 2 }],
    [{ num: 1 }],
  ]);
  // Searches the whole answer as text, so a phone number in any field would fail the test.
  expect(JSON.stringify(told)).not.toContain(first.phone);
});

test('switching goods off affects one group, and no orders that were made before', async () => {
  const [captain, other, activity] = [newCaptain(), newCaptain(), newActivity()];
  const order = await orderIn(await newBuyer(), activity, captain.id);
  const switchTo = (on: 0 | 1, id = activity, goods_id = ours.goods) =>
    captain.askMall(switchGoods, { id, goods_id, switch: on });
  const stateOf = async (who = captain) =>
    (await who.askMall(captainActivity, { id: activity })).list.map((one: { switch: 0 | 1 }) => one.switch);

  // Asked twice on purpose: an explicit 0 must leave the goods off, whereas a call without a state
  // would toggle them back on.
  await switchTo(0);
  await switchTo(0);
  expect([await stateOf(), await stateOf(other)]).toEqual([
    [0, 1],
    [1, 1],
  ]);
  expect(row('SELECT cancel_status FROM mall_orders WHERE id = ?', order)).toEqual({ cancel_status: 0 });
  // A `middleman_id` of 0 stands for the asking user's own group.
  const { activity: onPoster } = await captain.askMall(activityPoster, {
    activity_id: activity,
    middleman_id: 0,
  });
  expect(onPoster.goods_list).toMatchObject([{ id: rice.goods, min_price: '60.00' }]);
  await switchTo(1);
  expect(await stateOf()).toEqual([1, 1]);

  // A refusal comes back from `askMall` as its message, not as an exception.
  expect(await switchTo(0, activity, -1)).toBe('该商品不在本次活动中');
  expect(await switchTo(0, newActivity(-2, -1))).toBe('活动已经结束，不能再调整商品');
});

test('the commission for a piece is rounded down', async () => {
  const { list } = await newCaptain().askMall(captainActivity, { id: newActivity() });
  // 8.5% of 3000 cents is 255, and of 6000 cents 510. Each of the goods has one kind here, so the
  // commission is a single text and not a range.
  expect(list.map((one: { profit_price: string }) => one.profit_price)).toEqual(['2.55', '5.10']);
});

test('captains filter their activities by status, and those with something to do come first', async () => {
  // An end of 0 lies in 1970, before the new captain's `answered_at`, so the activities of earlier
  // tests drop out under every status.
  run('UPDATE mall_activities SET starts = 0, ends = 0');
  const captain = newCaptain();
  const groups = {
    failed: newActivity(-9, -1),
    later: newActivity(1, 2),
    waits: newActivity(-9, -3),
    down: newActivity(-1, 2, { down: 1 }),
    runs: newActivity(),
  };
  for (const [activity, status] of [
    [groups.waits, 1],
    [groups.failed, 2],
  ] as const)
    insert('mall_activity_groups', { activity, captain: captain.id, status });
  const found = async (status: number) =>
    (await captain.askMall(captainActivities, { status, page: 1 })).list.map(
      ({ id, statusText }: { id: number; statusText: string }) => [id, statusText],
    );
  const [runs, later] = [
    [groups.runs, '进行中'],
    [groups.later, '未开始'],
  ];
  expect([await found(0), await found(1)]).toEqual([[later], [runs]]);
  // The withdrawn activity counts as ended, although its end is still two hours away.
  expect(await found(2)).toHaveLength(3);
  // The successful group comes second because its buyers haven't been notified, even though it
  // ended earlier than the failed one. The last two are sorted by distance from now: one hour,
  // then two.
  expect(await found(3)).toEqual([
    runs,
    [groups.waits, '已成团'],
    later,
    [groups.failed, '活动失败'],
    [groups.down, '已下架'],
  ]);
});

test('only captains can read these figures, each those of their own group', async () => {
  const [captain, other, buyer, activity] = [newCaptain(), newCaptain(), await newBuyer(), newActivity()];
  await orderIn(buyer, activity, captain.id);
  const asked = { id: activity, goods_id: ours.goods };
  // One set of fields serves all five calls, hence the casts.
  for (const call of [captainActivities, captainActivity, activityBuyers, activityLog, switchGoods])
    expect(await buyer.askMall(call as typeof remind, { status: 3, page: 1, ...asked } as never)).toBe(
      '您还不是团长',
    );
  expect(await other.askMall(activityBuyers, asked)).toEqual({ list: [] });
  expect(await other.askMall(activityLog, asked)).toMatchObject({ order_num: '0', list: [] });
  // The buyer's call of `switchGoods` named no state, which would have switched the goods off for
  // a captain. No row means that the refusal came before the write.
  expect(rows('SELECT * FROM mall_activity_off WHERE activity = ?', activity)).toEqual([]);
});

test('the code on a poster opens the captain’s group, and unknown styles and colours are refused', async () => {
  const [captain, buyer, activity] = [newCaptain(), await newBuyer(), newActivity()];
  const group = { activity_id: activity, middleman_id: captain.id };
  const { config, info } = await buyer.askMall(activityPoster, group);
  const token = new URL(info.qrcode_url).searchParams.get('scene')!;
  expect((await buyer.askMall(codeMeaning, { token })).detail).toEqual({
    path: 'plugins/community/activity/activity',
    data: { id: activity, middleman_id: captain.id, user_id: buyer.id },
  });
  const draw = (style: number, type: number, color = config.color[0]) =>
    buyer.askMall(drawnActivityPoster, { ...group, style, type, color });
  // Each call has just one wrong value, so the message shows which check refused it.
  expect([await draw(5, 1), await draw(1, 2), await draw(1, 1, '#123456')]).toEqual([
    '请选择海报样式',
    '请选择背景类型',
    '请选择海报颜色',
  ]);
  expect(await buyer.askMall(activityPoster, { ...group, middleman_id: 0 })).toBe('您还不是团长');
});
