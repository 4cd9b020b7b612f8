/*
 * Runs the shared packets through the mall's own requests, from starting or joining one to the
 * coupons that it pays out. The helpers act as one buyer each, and the tests pass a packet's id
 * from one buyer to the next as a shared link would. A new packet takes three people here, so the
 * third to join divides it. Reading a packet's detail is not neutral: once it is divided, that
 * marks the result as seen for this buyer, so the order of `look` and `packetShownTo` matters.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import './fxhb';
import { fillShelves, newBuyer, often, rice, type MallBuyer } from '../../../tests/mallBuyer';
import { sleep } from '../../../tests/buyer';
import { askMall } from '../../../tests/person';
import { mergeAccounts } from '../../base/accountRecords';
import { openDatabase, run } from '../../base/database';
import { unusedCouponsOf } from '../people/coupon';
import { HOUR } from '@/resources/base/time';
import {
  joinPacket,
  packetConfig,
  packetDetail,
  packetJoined,
  type Packet,
} from '@/resources/mall/plugins/fxhb';

beforeAll(() => {
  openDatabase();
  fillShelves();
});
// Tests that call `sleep` move the clock, and the next test has to start at the real time again.
afterEach(() => void vi.useRealTimers());

const people = (count: number) => Promise.all(Array.from({ length: count }, newBuyer));

/** Starts a packet, or joins the one with this id; answers the packet's id, or the refusal. */
async function open({ askMall }: MallBuyer, user_activity_id = 0) {
  // Joining answers a ticket, and the second request fetches its result. A refusal has no
  // `user_activity_id`, so it is returned as it is and tests can compare its text.
  const told = await askMall(packetJoined, await askMall(joinPacket, { user_activity_id }));
  return told.user_activity_id ?? told;
}
const look = ({ askMall }: MallBuyer, user_activity_id: number): Promise<Packet> =>
  askMall(packetDetail, { user_activity_id });
/**
 * Read from the coupon records, not from the packet, so this shows what was really paid out.
 * Coupons with other names are left out.
 */
const sharesOf = ({ id }: MallBuyer) => unusedCouponsOf(id).filter(({ name }) => name === '拆红包满减券');
/** The packet that the page opens for a user; undefined if it offers to start or to join one. */
const packetShownTo = async ({ askMall }: MallBuyer, user_activity_id: number | '' = '') =>
  (await askMall(packetConfig, { user_activity_id })).user_activity_id;

test('each user counts once in a packet; the last one completes it, and each share can be used as a coupon', async () => {
  const [first, second, third, late] = (await people(4)) as [MallBuyer, MallBuyer, MallBuyer, MallBuyer];
  // Without an id, a user who waits in an open packet gets that packet back, so repeated starts
  // give a single id.
  const all = new Set(await often(() => open(first)));
  const [packet] = [...all] as [number];
  expect(all.size).toBe(1);
  await often(() => open(first, packet));
  await often(() => open(second, packet));
  expect(await look(second, packet)).toMatchObject({ status: 0, is_join: 1, user_num: 1 });
  expect([
    await packetShownTo(first),
    await packetShownTo(second, packet),
    await packetShownTo(third, packet),
  ]).toEqual([packet, packet, undefined]);

  await often(() => open(third, packet));
  const { list, coupon_total_money } = await look(third, packet);
  const cents = ({ get_price }: { get_price: string }) => Math.round(Number(get_price) * 100);
  // Shares are added up in whole cents, as sums of decimal yuan could be off by a fraction.
  expect(list.reduce((sum, one) => sum + cents(one), 0)).toBe(Number(coupon_total_money) * 100);
  const best = list.filter(({ is_best }) => is_best);
  // Exactly one person is marked as the luckiest, even if two have the same largest share.
  expect(best.map(cents)).toEqual([Math.max(...list.map(cents))]);

  for (const me of [first, second, third]) {
    const { status, user_price } = await look(me, packet);
    expect(status).toBe(1);
    const held = sharesOf(me);
    expect(held).toHaveLength(1);
    // The id 0 stands for an order without a coupon, so the difference between both totals is what
    // the coupon takes off.
    const sum = async (coupon: number) =>
      Number((await me.preview([me.shop(rice, 1, { user_coupon_id: coupon })])).total_price);
    expect((await sum(0)) - (await sum(held[0]!.id))).toBeCloseTo(Number(user_price));
  }

  expect(await open(late, packet)).toBe('很遗憾，该红包已被瓜分完了');
  expect(await look(late, packet)).toMatchObject({ status: 1, is_join: 0 });
  // The divided packet is shown even to someone outside it, while the first user has already seen
  // the result in the loop above.
  expect([await packetShownTo(late, packet), await packetShownTo(first)]).toEqual([packet, undefined]);
  expect([packet, '很遗憾，该红包已被瓜分完了']).not.toContain(await open(late));
});

test('packets can’t be found by guessing ids', async () => {
  const [first, friend, stranger] = (await people(3)) as [MallBuyer, MallBuyer, MallBuyer];
  const packets = [await open(first), await open(friend)];
  const counted = packets.flatMap((packet) => [packet - 1, packet + 1]);
  // The guesses are the ids next to real ones and 2 to 31. 1 is left out because the demo packet
  // has it.
  for (const id of [...counted, ...Array.from({ length: 30 }, (_, at) => at + 2)])
    expect(await open(stranger, id)).toBe('红包不存在');
  // Still two missing of three: no guess has let the stranger in.
  for (const packet of packets) expect(await look(stranger, packet)).toMatchObject({ user_num: 2 });
});

test('a packet without enough people expires, and its owner can start the next one', async () => {
  const [first, late] = (await people(2)) as [MallBuyer, MallBuyer];
  const packet = await open(first);
  expect(await askMall(packetDetail, { user_activity_id: packet })).toMatchObject({ status: 0, is_join: 0 });
  sleep(24 * HOUR);
  expect(await look(first, packet)).toMatchObject({ status: 2, reset_time: 0 });
  expect(await open(late, packet)).toBe('超过规定时间，该红包不能拆了');
  expect(await packetShownTo(late, packet)).toBe(packet);
  // An expired packet is no longer open, so starting without an id creates a new one.
  expect(await open(first)).not.toBe(packet);
});

test('the page opens the packet in which a user waits, and its result once', async () => {
  const [first, second, third] = (await people(3)) as [MallBuyer, MallBuyer, MallBuyer];
  const packet = await open(first);
  await open(second, packet);
  expect([await packetShownTo(second), await open(second)]).toEqual([packet, packet]);
  const own = await open(third);
  await open(third, packet);
  // The third user's own open packet goes before the unseen result of the divided one.
  expect([await packetShownTo(third), await packetShownTo(second)]).toEqual([own, packet]);
  expect(await look(second, packet)).toMatchObject({ status: 1, coupon_status: 1 });
  expect([await packetShownTo(second), await packetShownTo(first)]).toEqual([undefined, packet]);
  // The coupons are valid for 15 days, so after 16 the status turns from 1 to 3.
  sleep(16 * 24 * HOUR);
  // The buyers go on using their logins after the jump, so the sessions are dated to the new time.
  run('UPDATE sessions SET at = ?', Date.now());
  expect(await look(second, packet)).toMatchObject({ status: 1, coupon_status: 3 });
});

test('a user can share in three packets a day, and open ones count as well', async () => {
  const friends = (await people(3)) as [MallBuyer, MallBuyer, MallBuyer];
  const [first, second, third] = friends;
  const full = '每人每天最多瓜分3个红包，还在等好友的也算在内';
  for (const _ of [1, 2]) {
    const packet = await open(first);
    for (const friend of [second, third]) await open(friend, packet);
  }
  // The third packet lacks one person, and another user has started the fourth.
  const packet = await open(first);
  await open(second, packet);
  const [other] = (await people(1)) as [MallBuyer];
  const fourth = await open(other);
  // Both have two divided packets and one open one, which makes three.
  expect([await open(first, fourth), await open(second, fourth)]).toEqual([full, full]);
  await often(() => open(third, packet));
  expect(await Promise.all(friends.map((friend) => open(friend)))).toEqual([full, full, full]);
  expect(friends.map((friend) => sharesOf(friend).length)).toEqual([3, 3, 3]);
  expect((await first.askMall(packetConfig, { user_activity_id: '' })).config.remark).toContain(
    '每人每天最多瓜分3个红包',
  );

  sleep(24 * HOUR);
  run('UPDATE sessions SET at = ?', Date.now());
  // The packets were divided on the day before and none is open, so the count starts at zero
  // again.
  expect(await open(first)).toEqual(expect.any(Number));
});

test('when two people in a packet are merged, they count once in an open packet, and a divided one stays as it is', async () => {
  const [first, second, third, other] = (await people(4)) as [MallBuyer, MallBuyer, MallBuyer, MallBuyer];
  const packet = await open(first);
  await open(second, packet);
  mergeAccounts(first.id, second.id);
  // The two entries became one, so two of three people are missing again.
  expect(await look(second, packet)).toMatchObject({ user_num: 2, is_join: 1 });
  await open(third, packet);
  await open(other, packet);
  mergeAccounts(other.id, third.id);
  const { list, coupon_total_money } = await look(third, packet);
  const sum = list.reduce((sum, { get_price }) => sum + Math.round(Number(get_price) * 100), 0);
  // Both shares stay in the divided packet after the merge, so they still add up to its total.
  expect(sum).toBe(Number(coupon_total_money) * 100);
});
