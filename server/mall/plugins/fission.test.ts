/*
 * Plays an invitation activity through from the side of its users: they take part by each other's
 * links, claim rewards for the number of friends invited, and order the goods they win. The
 * database is opened once, while the shelves are filled and `me` is replaced before each test. The
 * helpers build on each other: `winGoods` takes part, invites ten friends and claims, and its
 * answer goes to `order`. Refused requests answer a text instead of throwing, so the tests tell
 * success by an object.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './fission';
import { officeWorks, sleep } from '../../../tests/buyer';
import {
  closeShops,
  fillShelves,
  left,
  newBuyer,
  often,
  unwanted,
  type Kind,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { askMall } from '../../../tests/person';
import { mergeAccounts } from '../../base/accountRecords';
import { openDatabase, row, run } from '../../base/database';
import { settings } from '../../base/settings';
import { positionOf } from '../../town/town';
import { closeOrder } from '../orders/orderSteps';
import { timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { payData, type OrderShopForm } from '@/resources/mall/orders/checkout';
import { requestCancel } from '@/resources/mall/orders/refund';
import {
  claimReward,
  contactReport,
  inviteActivity,
  orderOfWon,
  rewardLog,
  type GoodsWon,
  type InviteTold,
  type RewardClaimed,
  type RewardLog,
} from '@/resources/mall/plugins/fission';

let me: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  fillShelves();
  me = await newBuyer();
});
// Some tests move the clock by months; the real one has to be back before the next test starts.
afterEach(() => void vi.useRealTimers());

/**
 * Without `is_open` the page is only opened, and the user doesn't take part. An `activity_id` of 0
 * stands for the current activity, so after a long `sleep` it leads to the next one.
 */
const look = (who: MallBuyer, inviter = 0): Promise<InviteTold> =>
  who.askMall(inviteActivity, { activity_id: 0, invite_user_id: inviter });
const takePart = (who: MallBuyer, inviter = 0) =>
  who.askMall(inviteActivity, { activity_id: 0, invite_user_id: inviter, is_open: 1 });
/**
 * Tests rely on the order of this list: after `winGoods`, entry 0 is the goods, ahead of the
 * reward for taking part.
 */
const log = async (who = me) => ((await who.askMall(rewardLog, { page: 1 })) as { list: RewardLog[] }).list;

/** Lets new users take part by a user's link. */
async function inviteFriends(count: number, to = me) {
  for (let at = 0; at < count; at++) await takePart(await newBuyer(), to.id);
}

/** Claims the reward for inviting this number of friends. */
async function claim(people: number, who = me): Promise<RewardClaimed> {
  // The participation is that of `who`, and its id is 0 for a user who hasn't taken part. The
  // reward is looked up on the page of `me`, which works for other users because they share the
  // rewards of one activity. `people` must be a number that the page offers.
  const { activity_log_id } = await look(who);
  const { reward_id } = (await look(me)).rewards.find((one) => one.people_number === people)!;
  return who.askMall(claimReward, { activity_log_id, reward_id });
}

test('opening the page claims nothing, and visitors can see it too', async () => {
  const told = (await askMall(inviteActivity, { activity_id: 0, invite_user_id: me.id })) as InviteTold;
  expect(told).toMatchObject({
    activity_log_id: 0,
    child_user: [],
    first_rewards: { status: 'cash', is_exchange: -1, max_number: 5 },
  });
  // The inviter doesn't take part themselves, so that their name is masked.
  expect(told.invite_user).toEqual({ nickname: '居**', avatar: expect.any(String) });
  expect(await askMall(inviteActivity, { activity_id: 0, invite_user_id: 0, is_open: 1 })).toBe('请先登录');
  // Neither opening the page nor the visitor's refused try has made `me` take part.
  expect((await look(me)).activity_log_id).toBe(0);
  expect(await log()).toEqual([]);
});

test('a friend counts once, for the first inviter, and users can’t invite themselves', async () => {
  const [other, friend] = [await newBuyer(), await newBuyer()];
  await often(() => takePart(me, me.id));
  // `other` takes part alone first, so opening the link of `me` later no longer makes them a
  // friend who counts.
  await takePart(other);
  await often(() => takePart(friend, me.id));
  await takePart(friend, other.id);
  await takePart(other, me.id);
  expect((await look(other)).child_user).toEqual([]);
  const { child_user = [], invite_user } = await look(me, me.id);
  // One friend in spite of the repeated requests, and no inviter, as `me` has opened their own
  // link.
  expect([child_user.length, invite_user]).toEqual([1, undefined]);
  const [won, ...more] = await log(friend);
  expect(more).toEqual([]);
  // The inviter sees the same amount that the friend finds in their own log.
  expect(child_user[0]!.real_reward).toBe(won!.real_reward);
  expect(Number(won!.real_reward)).toBeGreaterThanOrEqual(1);
  expect(Number(won!.real_reward)).toBeLessThanOrEqual(5);
});

test('a reward is paid out once, and only to the user who has invited enough friends', async () => {
  await takePart(me);
  await inviteFriends(5);
  const before = me.has();
  // Five friends for a reward that needs six: one is missing.
  expect(await claim(6)).toBe('再邀请1位好友就能领取');
  expect(await claim(2, await newBuyer())).toBe('您还没有参加活动');
  await inviteFriends(1);
  const answers = await often(() => claim(6));
  expect(answers.filter((one) => typeof one === 'object')).toHaveLength(1);
  expect(answers).toContain('该奖励已领取');
  // Friends aren't used up by a claim: the same six also bring the reward for two.
  expect(await claim(2)).toMatchObject({ reward: { name: '满39减8', status: 'coupon' } });
  expect(me.has()).toEqual({ ...before, money: before.money + 10_00, coupons: before.coupons + 1 });
});

/** Wins goods, and answers what their order needs. */
async function winGoods(who = me) {
  await takePart(who);
  // Taking part has to come first, as `claim` is refused without it.
  await inviteFriends(10, who);
  const { id, reward } = await claim(10, who);
  return {
    kind: { id: reward.goods!.attr_id, goods: reward.goods!.id, mch: 0 } as Kind,
    id,
    won: reward.goods!,
  };
}
/** Orders won goods, to be brought by a rider, which usually costs freight. */
const order = (won: GoodsWon, id: number, who = me) => {
  const address_id = who.newAddress(positionOf([2, 1]));
  const [entry] = orderOfWon(won, id);
  return who.submit([{ ...entry!, address_id } as OrderShopForm], {}, 'fission');
};

test('only the winner can order won goods, once, and free of charge and freight', async () => {
  const { kind, id, won } = await winGoods();
  const before = me.has();
  expect(await order(won, id, await newBuyer())).toBe('奖品不存在');
  // The id is right, but the kind of goods isn't the one that was won.
  expect(await order({ ...won, attr_id: 1 }, id)).toEqual(expect.any(String));
  expect(me.has().orders).toBe(0);
  // Prizes can be ordered while the mall is closed.
  closeShops();
  const told = await often(() => order(won, id));
  closeShops('');
  expect(told.filter((one) => typeof one === 'object')).toHaveLength(1);
  expect(me.has()).toEqual({ ...before, orders: 1 });
  expect(row('SELECT total, freight FROM mall_orders WHERE id = ?', me.last())).toEqual({
    total: 0,
    freight: 0,
  });
  expect((await log())[0]).toMatchObject({ type: 1, exchange_type: 'online' });

  closeOrder(me.last());
  // Type 0 is a prize that is still to be had, 1 one that was ordered or handed over, and 2 one
  // whose deadline has passed.
  expect((await log())[0]!.type).toBe(0);
  const pieces = left(kind);
  const { id: payment } = await me.askMall(payData, await order(won, id));
  await me.pay(payment);
  expect((await log())[0]!.type).toBe(1);
  // After the order was called off, the prize can be ordered again.
  await me.askMall(requestCancel, { id: me.last(), ...unwanted });
  officeWorks(2);
  expect((await log())[0]!.type).toBe(0);
  // The piece was set aside when the prize was won. So neither the order nor its cancelling
  // changes the stock.
  expect([left(kind), me.has().money]).toEqual([pieces, before.money]);
});

test('after the deadline a prize can’t be ordered, and its piece returns to the stock, even if the server was off', async () => {
  const { kind, id, won } = await winGoods();
  const pieces = left(kind);
  // Kept because an id of 0 leads to the next activity after the `sleep`.
  const activity = (await look(me)).activity.id;
  sleep(151 * DAY);
  // Renews the login, which has expired meanwhile.
  run('UPDATE sessions SET at = ?', Date.now());
  expect(left(kind)).toBeGreaterThan(pieces);
  expect(await order(won, id)).toBe('该奖品已超出兑换期限，无法领取');
  expect((await log())[0]!.type).toBe(2);

  // The next activity has begun, with the same rewards.
  const again = await look(me);
  expect(again).toMatchObject({ msg: '', activity_log_id: 0, child_user: [] });
  expect(again.rewards).toHaveLength(6);
  const before = { activity_id: activity, invite_user_id: 0 };
  // The old activity can still be opened by its id, but nothing can be claimed or joined there.
  const late = (await me.askMall(inviteActivity, before)) as InviteTold;
  expect(late.rewards[0]!.is_exchange).toBe(-1);
  const { activity_log_id, rewards } = late;
  expect(await me.askMall(claimReward, { activity_log_id, reward_id: rewards[0]!.reward_id })).toBe(
    '活动已结束',
  );
  expect(await (await newBuyer()).askMall(inviteActivity, { ...before, is_open: 1 })).toBe('活动已结束');
});

test('cash is handed over after the winner has contacted the customer service', async () => {
  await takePart(me);
  officeWorks();
  // Without a message from the winner, the office leaves the cash alone.
  expect((await log())[0]!.type).toBe(0);
  await often(() => me.askMall(contactReport, undefined));
  officeWorks();
  expect((await log())[0]!.type).toBe(1);
});

test.each([false, true])(
  'an order that closes around the deadline returns its piece to the stock once; the server was off: %s',
  async (wasOff) => {
    const { kind, id, won } = await winGoods();
    // One more than now: the piece that the prize holds must come back, but not a second time when
    // the order closes.
    const pieces = left(kind) + 1;
    const until = timeOf((await log())[0]!.end_at);
    // The order is placed half a closing time before the deadline. If orders closed after 30
    // minutes, it would be made 15 minutes before the deadline and close 15 minutes after it.
    sleep(until - Date.now() - settings.orderClose / 2);
    run('UPDATE sessions SET at = ?', Date.now());
    expect(await order(won, id)).toEqual(expect.any(Object));
    // After 0.9 of the closing time the deadline has passed, but the order is still open. Without
    // this stop, one jump passes both.
    if (!wasOff) sleep(settings.orderClose * 0.9);
    sleep(settings.orderClose * 2);
    expect(left(kind)).toBe(pieces);
  },
);

test('sold-out goods can be won, and ordered as soon as they are in stock again', async () => {
  const { kind, id: first } = await winGoods();
  const friend = await newBuyer();
  const pieces = left(kind);
  run('UPDATE mall_attrs SET stock = 0 WHERE id = ?', kind.id);
  const { id, won } = await winGoods(friend);
  expect(await order(won, id, friend)).toContain('暂时缺货');
  // The first winner's piece was set aside before the stock fell to 0, so their order goes
  // through.
  expect(await order(won, first)).toEqual(expect.any(Object));
  run('UPDATE mall_attrs SET stock = ? WHERE id = ?', pieces, kind.id);
  expect(await order(won, id, friend)).toEqual(expect.any(Object));
  // Only the friend's order has taken a piece now, as there was none to set aside when they won.
  expect(left(kind)).toBe(pieces - 1);
});

test('after a merge of two accounts the user has each reward once, and other winners aren’t affected', async () => {
  const [other, next] = [await newBuyer(), await newBuyer()];
  const { kind } = await winGoods();
  const pieces = left(kind);
  const { id, won } = await winGoods(other);
  await winGoods(next);
  await claim(6);
  expect(await order(won, id, other)).toEqual(expect.any(Object));
  const before = me.has();
  // Read before `other` claims the reward for six friends, which `me` has claimed too. The sum
  // after the merge therefore shows that its 10 yuan are not kept twice.
  const otherMoney = other.has().money;
  await claim(6, other);
  mergeAccounts(other.id, me.id);
  expect(me.has().money).toBe(before.money + otherMoney);
  expect((await log()).map(({ status }) => status).sort()).toEqual(['balance', 'cash', 'goods']);
  // The reward that was ordered is kept.
  expect(left(kind)).toBe(pieces - 1);
  closeOrder(me.last());
  // Closing the order leaves the piece with the prize, which can be ordered again.
  expect(left(kind)).toBe(pieces - 1);

  const money = next.has().money;
  await claim(6, next);
  expect(next.has().money).toBe(money + 10_00);
});
