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
import { joinAccounts } from '../../base/accountRecords';
import { openDatabase, row, run } from '../../base/database';
import { settings } from '../../base/settings';
import { positionOf } from '../../town/town';
import { closeOrder } from '../orders/orderSteps';
import { timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { payData, type OrderShopForm } from '@/resources/mall/orders/checkout';
import { callOff } from '@/resources/mall/orders/refund';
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
afterEach(() => void vi.useRealTimers());

const look = (who: MallBuyer, inviter = 0): Promise<InviteTold> =>
  who.askMall(inviteActivity, { activity_id: 0, invite_user_id: inviter });
const takePart = (who: MallBuyer, inviter = 0) =>
  who.askMall(inviteActivity, { activity_id: 0, invite_user_id: inviter, is_open: 1 });
const log = async (who = me) => ((await who.askMall(rewardLog, { page: 1 })) as { list: RewardLog[] }).list;

async function bring(count: number, to = me) {
  for (let at = 0; at < count; at++) await takePart(await newBuyer(), to.id);
}

/** Claims the reward for so many friends. */
async function claim(people: number, who = me): Promise<RewardClaimed> {
  const { activity_log_id } = await look(who);
  const { reward_id } = (await look(me)).rewards.find((one) => one.people_number === people)!;
  return who.askMall(claimReward, { activity_log_id, reward_id });
}

test('looking claims nothing, and a visitor sees all of it', async () => {
  const told = (await askMall(inviteActivity, { activity_id: 0, invite_user_id: me.id })) as InviteTold;
  expect(told).toMatchObject({
    activity_log_id: 0,
    child_user: [],
    first_rewards: { status: 'cash', is_exchange: -1, max_number: 5 },
  });
  // Whoever shares the link is the one for whom friends count; strangers learn no more of them than that.
  expect(told.invite_user).toEqual({ nickname: '居**', avatar: expect.any(String) });
  expect(await askMall(inviteActivity, { activity_id: 0, invite_user_id: 0, is_open: 1 })).toBe('请先登录');
  expect((await look(me)).activity_log_id).toBe(0);
  expect(await log()).toEqual([]);
});

test('a friend counts once, for whoever came first, and nobody for themselves', async () => {
  const [other, friend] = [await newBuyer(), await newBuyer()];
  await often(() => takePart(me, me.id));
  await takePart(other);
  await often(() => takePart(friend, me.id));
  await takePart(friend, other.id);
  await takePart(other, me.id);
  expect((await look(other)).child_user).toEqual([]);
  const { child_user = [], invite_user } = await look(me, me.id);
  expect([child_user.length, invite_user]).toEqual([1, undefined]);
  const [won, ...more] = await log(friend);
  expect(more).toEqual([]);
  expect(child_user[0]!.real_reward).toBe(won!.real_reward);
  expect(Number(won!.real_reward)).toBeGreaterThanOrEqual(1);
  expect(Number(won!.real_reward)).toBeLessThanOrEqual(5);
});

test('what was reached is paid out once, and only to whoever reached it', async () => {
  await takePart(me);
  await bring(5);
  const before = me.has();
  expect(await claim(6)).toBe('再邀请1位好友就能领取');
  expect(await claim(2, await newBuyer())).toBe('您还没有参加活动');
  await bring(1);
  const answers = await often(() => claim(6));
  expect(answers.filter((one) => typeof one === 'object')).toHaveLength(1);
  expect(answers).toContain('该奖励已领取');
  expect(await claim(2)).toMatchObject({ reward: { name: '满39减8', status: 'coupon' } });
  expect(me.has()).toEqual({ ...before, money: before.money + 10_00, coupons: before.coupons + 1 });
});

/** Wins goods, and answers how they are ordered. */
async function winGoods(who = me) {
  await takePart(who);
  await bring(10, who);
  const { id, reward } = await claim(10, who);
  return {
    kind: { id: reward.goods!.attr_id, goods: reward.goods!.id, mch: 0 } as Kind,
    id,
    won: reward.goods!,
  };
}
/** A rider brings them, which costs something otherwise. */
const order = (won: GoodsWon, id: number, who = me) => {
  const address_id = who.newAddress(positionOf([2, 1]));
  const [entry] = orderOfWon(won, id);
  return who.submit([{ ...entry!, address_id } as OrderShopForm], {}, 'fission');
};

test('goods are ordered for nothing, freight included, once, and by nobody else', async () => {
  const { kind, id, won } = await winGoods();
  const before = me.has();
  expect(await order(won, id, await newBuyer())).toBe('奖品不存在');
  expect(await order({ ...won, attr_id: 1 }, id)).toEqual(expect.any(String));
  expect(me.has().orders).toBe(0);
  // A closed mall keeps nobody's prize.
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
  expect((await log())[0]!.type).toBe(0);
  const pieces = left(kind);
  const { id: payment } = await me.askMall(payData, await order(won, id));
  await me.pay(payment);
  expect((await log())[0]!.type).toBe(1);
  // Called off, it can be ordered again.
  await me.askMall(callOff, { id: me.last(), ...unwanted });
  officeWorks(2);
  expect((await log())[0]!.type).toBe(0);
  expect([left(kind), me.has().money]).toEqual([pieces, before.money]);
});

test('nobody comes for it in time: the piece is there for others, also after the server was off', async () => {
  const { kind, id, won } = await winGoods();
  const pieces = left(kind);
  const activity = (await look(me)).activity.id;
  sleep(151 * DAY);
  // Logins don't last as long.
  run('UPDATE sessions SET at = ?', Date.now());
  expect(left(kind)).toBeGreaterThan(pieces);
  expect(await order(won, id)).toBe('该奖品已超出兑换期限，无法领取');
  expect((await log())[0]!.type).toBe(2);

  // The next one has begun, with the same rewards.
  const again = await look(me);
  expect(again).toMatchObject({ msg: '', activity_log_id: 0, child_user: [] });
  expect(again.rewards).toHaveLength(6);
  const before = { activity_id: activity, invite_user_id: 0 };
  const late = (await me.askMall(inviteActivity, before)) as InviteTold;
  expect(late.rewards[0]!.is_exchange).toBe(-1);
  const { activity_log_id, rewards } = late;
  expect(await me.askMall(claimReward, { activity_log_id, reward_id: rewards[0]!.reward_id })).toBe(
    '活动已结束',
  );
  expect(await (await newBuyer()).askMall(inviteActivity, { ...before, is_open: 1 })).toBe('活动已结束');
});

test('cash is handed over after somebody has turned to the customer service', async () => {
  await takePart(me);
  officeWorks();
  expect((await log())[0]!.type).toBe(0);
  await often(() => me.askMall(contactReport, undefined));
  officeWorks();
  expect((await log())[0]!.type).toBe(1);
});

test.each([false, true])(
  'an order that closes around the deadline brings its piece back once; the server was off: %s',
  async (wasOff) => {
    const { kind, id, won } = await winGoods();
    const pieces = left(kind) + 1;
    const until = timeOf((await log())[0]!.end_at);
    sleep(until - Date.now() - settings.orderClose / 2);
    run('UPDATE sessions SET at = ?', Date.now());
    expect(await order(won, id)).toEqual(expect.any(Object));
    if (!wasOff) sleep(settings.orderClose * 0.9);
    sleep(settings.orderClose * 2);
    expect(left(kind)).toBe(pieces);
  },
);

test('goods that are sold out are won all the same, and ordered once there are some', async () => {
  const { kind, id: first } = await winGoods();
  const friend = await newBuyer();
  const pieces = left(kind);
  run('UPDATE mall_attrs SET stock = 0 WHERE id = ?', kind.id);
  const { id, won } = await winGoods(friend);
  expect(await order(won, id, friend)).toContain('暂时缺货');
  expect(await order(won, first)).toEqual(expect.any(Object));
  run('UPDATE mall_attrs SET stock = ? WHERE id = ?', pieces, kind.id);
  expect(await order(won, id, friend)).toEqual(expect.any(Object));
  expect(left(kind)).toBe(pieces - 1);
});

test('whoever had two accounts has each reward once, and the next winner gets theirs', async () => {
  const [other, next] = [await newBuyer(), await newBuyer()];
  const { kind } = await winGoods();
  const pieces = left(kind);
  const { id, won } = await winGoods(other);
  await winGoods(next);
  await claim(6);
  expect(await order(won, id, other)).toEqual(expect.any(Object));
  const before = me.has();
  const purse = other.has().money;
  await claim(6, other);
  joinAccounts(other.id, me.id);
  expect(me.has().money).toBe(before.money + purse);
  expect((await log()).map(({ status }) => status).sort()).toEqual(['balance', 'cash', 'goods']);
  // The one that was ordered has stayed.
  expect(left(kind)).toBe(pieces - 1);
  closeOrder(me.last());
  expect(left(kind)).toBe(pieces - 1);

  const money = next.has().money;
  await claim(6, next);
  expect(next.has().money).toBe(money + 10_00);
});
