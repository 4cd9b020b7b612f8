/*
 * Tests the lottery through the same calls that its pages make, with a direct step into the draws
 * or the database where a call would not do. The database is opened once and shared, so a test
 * gets a fresh buyer and refilled shelves, opens draws of its own, moves the clock past their end
 * with `sleep` and then compares entries, codes, points, notices and stock. Draws opened through
 * `open` are closed again after the test. The last tests use the seeded series of draws, and
 * compare with what they find there, since earlier tests have left their traces.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './lottery';
import './lotterySeeds';
import { closeDraw, drawWinners, addEntry as enterAs, neighboursEnter, createDraw } from './lotteryDraws';
import { officeWorks, sleep } from '../../../tests/buyer';
import {
  fillShelves,
  left,
  newBuyer,
  often,
  ours,
  rice,
  unwanted,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { demo, mergeAccounts } from '../../base/accountRecords';
import { insert, openDatabase, row, run } from '../../base/database';
import { closeOrder } from '../orders/orderSteps';
import { DAY, MINUTE } from '@/resources/base/time';
import type { OrderShopForm } from '@/resources/mall/orders/checkout';
import { codeMeaning, posterCallsOf } from '@/resources/mall/posters/poster';
import { requestCancel } from '@/resources/mall/orders/refund';
import {
  drawEntry,
  drawIndex,
  drawOfGoods,
  joinDraw,
  luckyCodes,
  myEntries,
  orderOfPrize,
  type DrawEntry,
  type DrawListed,
  type DrawTold,
  type LuckyCode,
  type Participant,
} from '@/resources/mall/plugins/lotteryDraw';

/** The daily draws end at midnight: the tests begin at noon, so that none ends during a test. */
const noon = new Date().setHours(12, 0, 0, 0);
/**
 * Replaces `Date` alone. Timers stay real, so awaited calls still finish by themselves while the
 * tests set the time.
 */
const startAtNoon = () => vi.useFakeTimers({ toFake: ['Date'], now: noon });

let me: MallBuyer;
// The clock is set before the database opens, so that anything dated while it opens counts from
// noon too.
beforeAll(() => {
  startAtNoon();
  openDatabase();
});
// The clock must be set anew for each test, because `afterEach` gives the real one back.
beforeEach(async () => {
  startAtNoon();
  fillShelves();
  me = await newBuyer();
});
afterEach(() => {
  // `splice(0)` empties the list while handing over its ids, so the next test starts with none.
  // This comes before the return to real time, so the draws are closed at the time in which they
  // were opened.
  opened.splice(0).forEach(closeDraw);
  vi.useRealTimers();
});

/**
 * Ids of the draws that the current test has opened through `open`.
 */
const opened: number[] = [];
/** Opens a draw for a kite, which ends in a minute. */
function open(more: Partial<Parameters<typeof createDraw>[0]> = {}) {
  // The times are read at the call, so a draw opened after a `sleep` starts at the later time.
  // `ends` does not follow an overridden `starts`: a test that moves the start has to pass both.
  // `days` and `place` of 0 keep the draw out of any series.
  const times = { starts: Date.now(), ends: Date.now() + MINUTE, days: 0, place: 0 };
  const id = createDraw({ ...times, attr: ours.id, stock: 1, points: 30, ...more });
  opened.push(id);
  return id;
}
/**
 * `sharer` is the id, as text, of the user whose link was followed; empty means that there was
 * none.
 */
const enter = (lottery_id: number, who = me, sharer = '') => who.askMall(joinDraw, { lottery_id }, sharer);
/**
 * Without `who` the call is made as a guest, who has no entry and no codes of their own.
 */
const look = (lottery_id: number, who?: MallBuyer): Promise<DrawTold> =>
  (who?.askMall ?? askMall)(drawOfGoods, { lottery_id });
const codes = (
  lottery_id: number,
  who?: MallBuyer,
): Promise<Record<'award' | 'own' | 'parent', LuckyCode[]> & { num: number }> =>
  (who?.askMall ?? askMall)(luckyCodes, { lottery_id });
/**
 * An `id` of 0 makes the server look up the entry by draw and user instead.
 */
const own = (lottery_id: number, who = me): Promise<{ list: DrawEntry; user_list: Participant[] }> =>
  who.askMall(drawEntry, { id: 0, lottery_id });
/**
 * Later spreads win: the fields that name the prize replace those of the ordinary form, and `more`
 * can then falsify them for orders that must fail.
 */
const order = (entry: DrawEntry, who = me, more: object = {}) =>
  who.submit(
    [{ ...who.shop(ours, 1), ...orderOfPrize(entry)[0], ...more }] as OrderShopForm[],
    {},
    'lottery',
  );

test('entering several times takes the points once, and gives one code', async () => {
  const draw = open();
  // The shelves hold 3 kites, and opening the draw has already set its prize aside.
  expect(left(ours)).toBe(2);
  expect((await look(draw)).user_log).toBeNull();
  expect(await askMall(joinDraw, { lottery_id: draw })).toBe('请先登录');
  // The user comes by their own link here, which must not count as an invitation: `num` stays 0
  // below.
  const told = await often(() => enter(draw, me, String(me.id)));
  expect(new Set(told.map(({ code }) => code)).size).toBe(1);
  expect(me.has().points).toBe(470);
  expect(await codes(draw, me)).toMatchObject({
    own: [{ code: told[0].code }],
    num: 0,
    parent: [],
    award: [],
  });
  expect(await look(draw, me)).toMatchObject({
    user_log: { status: 0 },
    lucky_list: [{ lucky_num: 1 }],
    new_status: 1,
    lottery: { stock: 1, type: 0, status: 1 },
    goods: { num: 1, price: '0.00', original_price: '33.33' },
  });
  // The one entry has left 500 - 30 = 470 points, so a price of 471 is exactly one too high.
  expect(await enter(open({ points: 471 }))).toBe('商城积分不足，还差1积分');
  expect(await enter(open({ starts: Date.now() + MINUTE, ends: Date.now() + 2 * MINUTE }))).toBe(
    '抽奖尚未开始',
  );
  expect(await enter(0)).toBe('抽奖活动不存在');
});

test('a poster shows a free price, and its code names the user who shares it', async () => {
  const draw = open();
  // The poster is requested by goods, not by draw, so this also checks that it leads to the draw
  // just opened.
  const { info } = await me.askMall(posterCallsOf('lottery').config, { goods_id: ours.goods });
  expect(info).toMatchObject({ price: '免费', original_price: '¥33.33' });
  const { detail } = await askMall(codeMeaning, { token: info.qrcode_url.split('scene=')[1] });
  expect(detail).toMatchObject({
    path: 'plugins/lottery/goods/goods',
    data: { lottery_id: String(draw), user_id: me.id },
  });
});

test('each friend who enters by a user’s link brings that user one code, even before they enter themselves', async () => {
  const draw = open();
  const friends = [await newBuyer(), await newBuyer()];
  for (const friend of friends) await often(() => enter(draw, friend, String(me.id)));
  // This friend has already entered by another link. Following a second one must not bring its
  // owner a code.
  await enter(draw, friends[0], String(friends[1]!.id));
  expect((await codes(draw, friends[1])).num).toBe(0);
  // An id that belongs to no user must not keep the entry from being made.
  await enter(draw, me, '999999');
  const told = await codes(draw, me);
  expect([told.own.length, told.num, told.parent.length]).toEqual([1, 2, 2]);
  // Other participants are shown with name and picture alone.
  expect((await own(draw)).user_list.map((one) => Object.keys(one))).toEqual(
    Array(3).fill(['nickname', 'userInfo']),
  );
});

test.each([1, 5])(
  'three users enter a draw with %i prizes: each wins once at most, and left-over prizes return to the stock',
  async (stock) => {
    // The usual 3 kites would not be enough for a draw with 5 prizes.
    run('UPDATE mall_attrs SET stock = 9 WHERE id = ?', ours.id);
    const draw = open({ stock });
    const people = [me, await newBuyer(), await newBuyer()];
    await enter(draw);
    // Both friends come by the first user's link, so that user holds 3 of the 5 codes. With 5
    // prizes every code could be drawn, yet one user must not win twice: 3 prizes go out and 2
    // return, which leaves 9 - 3 = 6.
    for (const friend of people.slice(1)) await enter(draw, friend, String(me.id));
    // One second past the end, so that the draw is over when the entries are read.
    sleep(MINUTE + 1000);
    const winners = Math.min(3, stock);
    const entries = await Promise.all(people.map((who) => own(draw, who)));
    expect(entries.filter(({ list }) => list.status === 3)).toHaveLength(winners);
    expect(entries.filter(({ list }) => list.status === 2)).toHaveLength(3 - winners);
    expect(left(ours)).toBe(9 - winners);
    people.forEach((who, at) => {
      const result = entries[at]!.list.status === 3 ? '恭喜您' : '您没有抽中';
      expect(who.heard()).toEqual([expect.stringMatching(`${result}.*lottery_id=${draw}"`)]);
    });
    const { award } = await codes(draw);
    // Entries that lost have an empty `lucky_code`, which `|| []` drops from the flattened list.
    expect(award.map(({ code }) => code).sort()).toEqual(
      entries.flatMap(({ list }) => list.lucky_code || []).sort(),
    );
    expect(await look(draw)).toMatchObject({ lottery: { type: 1 }, user_log: null });
    expect(await enter(draw, await newBuyer())).toBe('抽奖已结束');
  },
);

test('only the winner can order a prize, once, free of charge, and no other goods', async () => {
  const draw = open();
  const other = await newBuyer();
  await enter(draw);
  await enter(open({ attr: rice.id }), other);
  sleep(MINUTE + 1000);
  // Opened after the `sleep`, so this draw still runs and its entry has not won anything.
  await enter(open(), other);
  const { list: won } = await own(draw);
  const before = me.has();

  const [piece] = orderOfPrize(won)[0]!.goods_list;
  // An id of 0 and one that is no number end alike: `prizeIn` turns both into 0, which finds no
  // entry.
  for (const [who, wrong, why] of [
    [other, {}, '奖品不存在'],
    [me, { lottery_log_id: 0 }, '奖品不存在'],
    [me, { lottery_log_id: 'x' }, '奖品不存在'],
    [me, { goods_list: [{ ...piece, num: 2 }] }, '商品和奖品不一致'],
    [me, { goods_list: [piece, piece] }, '商品和奖品不一致'],
    [me, { goods_list: me.shop(rice, 1).goods_list }, '商品不存在'],
  ] as const)
    expect(await order(won, who, wrong)).toBe(why);
  expect(me.has()).toEqual(before);

  const told = await often(() => order(won));
  expect(told.filter((one) => typeof one === 'object')).toHaveLength(1);
  // Points and shelves stay as they were, since the prize left the stock when the draw was opened.
  // Only the number of orders grows.
  expect(me.has()).toEqual({ ...before, orders: 1 });
  expect((await own(draw)).list).toMatchObject({ status: 4, order_id: me.last() });
  expect((await me.detail()).total_pay_price).toBe('0.00');
  // Closing the order gives the winner the right to order again, so the status falls from 4 to 3.
  // The piece stays reserved and does not go back to the shelves.
  closeOrder(me.last());
  expect((await own(draw)).list.status).toBe(3);
  expect(left(ours)).toBe(before.ours);
  // The entry read earlier still serves for the form, as it is the same win. This time the order
  // is paid and then cancelled by request, with the same result.
  const form = { ...me.shop(ours, 1), ...orderOfPrize(won)[0] } as OrderShopForm;
  await me.pay(await me.order([form], {}, 'lottery'));
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks(2);
  expect((await own(draw)).list.status).toBe(3);
  expect(left(ours)).toBe(before.ours);
});

test('closing a draw returns points and goods, once', async () => {
  const draw = open();
  await enter(draw);
  closeDraw(draw);
  closeDraw(draw);
  // Passing the planned end shows that a closed draw is not drawn afterwards.
  sleep(MINUTE + 1000);
  expect([left(ours), me.has().points]).toEqual([3, 500]);
  expect(me.heard()).toEqual([
    expect.stringMatching(`^“彩虹风筝.*”抽奖关闭，30积分已退回。.*lottery_id=${draw}"`),
  ]);
  // Status 2 stands for a lost entry as well as for a draw closed early; `is_closed` tells them
  // apart.
  expect(await look(draw, me)).toMatchObject({ lottery: { type: 0, status: 0 }, user_log: { status: 2 } });
  expect((await own(draw)).list.is_closed).toBe(1);
  expect(await enter(draw, await newBuyer())).toBe('该抽奖已关闭');
});

test('after a merge of two accounts the user takes part once, and wins once', async () => {
  const other = await newBuyer();
  // The two draws take 1 + 2 kites, all that the shelves have. After the first `sleep` one still
  // runs, while the other has ended with a prize for both users.
  const [running, over] = [open({ ends: Date.now() + 2 * MINUTE }), open({ stock: 2 })];
  for (const draw of [running, over]) {
    await enter(draw);
    await enter(draw, other, String(me.id));
  }
  sleep(MINUTE + 1000);
  expect(left(ours)).toBe(0);
  const { list: ordered } = await own(over, other);
  await order(ordered, other);
  mergeAccounts(other.id, me.id);
  // Both together had 1000 points. The running draw has cost 30, the ended one 30 for each.
  expect(me.has().points).toBe(910);
  // The friend's entry had brought a code, but friend and owner are now the same person, so just
  // the code for the own entry remains.
  expect(await codes(running, me)).toMatchObject({ num: 0, own: [{}] });
  // Of the two wins the ordered one is kept. The other, not yet ordered, puts its kite back on the
  // shelves.
  expect((await own(over)).list).toMatchObject({ id: ordered.id, status: 4 });
  expect(left(ours)).toBe(1);
  sleep(MINUTE);
  expect((await codes(running)).award).toHaveLength(1);
});

test('over many draws only prizes of real users are missing from the stock, not those of simulated neighbours', async () => {
  run('UPDATE mall_attrs SET stock = 99 WHERE id = ?', ours.id);
  // A user who has logged in by WeChat has no phone number, as simulated neighbours, but is a real user.
  const other = insert('accounts', { name: '小满' });
  insert('outside_accounts', { provider: 'weixin', key: 'xiaoman', account: other });
  const won = () =>
    row<{ count: number }>(
      'SELECT count(*) AS count FROM lottery_entries WHERE won IS NOT NULL AND account IN (?, ?)',
      me.id,
      other,
    )!.count;
  // The most that the buyer can pay for: 16 × 30 = 480 of 500 points.
  const draws = 16;
  for (let place = 0; place < draws; place++) {
    const draw = open({ stock: 5 });
    await enter(draw);
    enterAs(draw, other);
    neighboursEnter({ id: draw, days: 1, place });
    // Each draw sets 5 of the 99 pieces aside; earlier draws may have cost no more than what the
    // two real users won.
    expect(left(ours)).toBe(94 - won());
    // The server was off at the end of the draw, which is then ended twice.
    sleep(place * MINUTE + MINUTE);
    drawWinners(draw);
    closeDraw(draw);
    expect(left(ours)).toBe(99 - won());
  }
  // Without a single win by a real user, the sums above would prove little.
  expect(won()).toBeGreaterThan(0);
  expect(me.has().points).toBe(500 - 30 * draws);
  mergeAccounts(other, me.id);
  expect(left(ours)).toBe(99 - won());
});

const list = async (type: number) =>
  ((await askMall(drawIndex, { type, page: 1 })) as { list: DrawListed[] }).list;

test('the seeds always have running, coming and ended draws, and entries in each state', async () => {
  const resident = () => person(demo.resident);
  const mine = async (type: number) =>
    (await resident().askMall(myEntries, { type, page: 1 })).list as DrawEntry[];
  expect((await mine(2)).map(({ status }) => status)).toEqual([3, 4]);
  // Draws of the seeds send no notices.
  expect(resident().heard().join()).not.toContain('抽');
  // Checked at once and after a jump of 40 days, for which the series must have caught up.
  for (const days of [0, 40]) {
    sleep(days * DAY);
    // Hour 24 rolls over to the coming midnight.
    const tonight = new Date().setHours(24, 0, 0, 0);
    const [running, coming, over] = [await list(1), await list(2), await list(3)];
    expect(new Date(running[0]!.end_at).getTime()).toBe(tonight);
    expect([running.length, coming.length, over.length]).toEqual([3, 3, 10]);
    expect(coming[0]!.begin_at).toBe(running[0]!.end_at);
    expect(running.every(({ num }) => num > 10)).toBe(true);
    expect([(await mine(1)).length, (await mine(3)).length]).toEqual([1, 10]);
  }
});

test('a series goes on if its next prize is sold out, or if a coming draw is closed', async () => {
  const [next, later] = await list(2);
  // The closed draw must be replaced by a new one, with another id but the same beginning.
  closeDraw(later!.id);
  const [, replacement] = await list(2);
  expect([replacement!.id === later!.id, replacement!.begin_at]).toEqual([false, later!.begin_at]);

  // Sells out every variant of the goods. The draw then keeps its id but begins with a different
  // prize.
  run('UPDATE mall_attrs SET stock = 0 WHERE goods = ?', next!.goods.id);
  sleep(new Date(next!.begin_at).getTime() - Date.now() + 1000);
  const running = (await list(1)).find(({ id }) => id === next!.id);
  expect(running?.num).toBeGreaterThan(10);
  expect(running!.goods.id).not.toBe(next!.goods.id);
});

test('after 90 days of draws only prizes that real users have won are missing from the stock', () => {
  // Adds up the shelves, the prizes held by draws in state 1 and the wins of accounts with a phone
  // number. Pieces only move between these, so the sum must not change; a neighbour's win that
  // failed to return would lower it.
  const pieces = () =>
    row<{ sum: number }>(
      `SELECT (SELECT sum(stock) FROM mall_attrs) + (SELECT sum(stock) FROM lotteries WHERE state = 1)
         + (SELECT count(*) FROM lottery_entries JOIN accounts ON accounts.id = account
            WHERE won IS NOT NULL AND phone IS NOT NULL) AS sum`,
    )!.sum;
  const before = pieces();
  // Goes day by day, unlike the single long jump in the test of the seeds.
  for (let day = 0; day < 90; day++) sleep(DAY);
  expect(pieces()).toBe(before);
});
