/*
 * Runs the schemes for captains, regional agents and shareholders end to end: buyers apply, the
 * simulated office answers, paid orders bring bonuses, and the checks read ledger, pages and
 * notices. An application is decided only when `officeWorks` runs, and a bonus moves from
 * `pending` to `free` once `finish` has delivered and finished the order. The database is opened
 * once for all tests, so accounts, orders, the open bonus period and the scheme's setting carry
 * over from one test to the next. Tests about shareholders therefore start by closing the period.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import './teamCaptains';
import './regions';
import './shareholders';
import { applicationOf } from './agent';
import { earnedBy } from './ledger';
import { linesOf } from '../orderRecords';
import { finishOrder, refundPieces } from '../orders/orderSteps';
import { officeWorks, sleep } from '../../../tests/buyer';
import { deliver, fillShelves, newBuyer, often, ours, rice, type MallBuyer } from '../../../tests/mallBuyer';
import { mergeAccounts } from '../../base/accountRecords';
import { ownServer } from '../../base/answer';
import { insert, openDatabase, row, run } from '../../base/database';
import { DAY } from '@/resources/base/time';
import { mallUser } from '@/resources/account/mallUser';
import {
  bonusApply,
  bonusPeriods,
  bonusStatus,
  byBonus,
  clearLevelUp,
  regionApply,
  regionInfo,
  regionLevelUp,
  regionStatus,
  stockApply,
  teamMembers,
  teamOrders,
  type RegionAgent,
} from '@/resources/mall/earning/agent';

let me: MallBuyer, neighbour: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  fillShelves();
  run('UPDATE mall_attrs SET stock = 99 WHERE id IN (?, ?)', ours.id, rice.id);
  // Also removes the demo resident's seeded records, whose accepted region would otherwise count
  // as taken.
  run('DELETE FROM mall_agents');
  [me, neighbour] = [await newBuyer(), await newBuyer()];
  for (const { id } of [me, neighbour]) distribute(id);
});
// Time moved by one test must not carry over into the next.
afterEach(() => void vi.useRealTimers());

/**
 * Makes an account a distributor directly in the table, without an application. Shareholders of
 * the same `level` share one bonus; status 1 counts as a distributor, and the tests below set 5 to
 * end that.
 */
const distribute = (account: number, level = 0) =>
  insert('mall_distributors', { account, status: 1, level, name: '林晓梅', mobile: '', applied_at: '' });
/**
 * Passes both the form and the office. Tests that want a refusal swap the name for '林': the form
 * accepts one character, `refusalFor` asks for at least two.
 */
const who = { name: '林晓梅', mobile: '13900002468' };
/**
 * Three districts of the same city, Beijing, so that their agents compete for the same next larger
 * region.
 */
const [DONGCHENG, XICHENG, HAIDIAN] = ['110101', '110102', '110108'];
const standing = async ({ askMall }: MallBuyer) =>
  ((await askMall(regionStatus, undefined)) as { region: RegionAgent }).region;

/** The buyer orders something of the mall to a region; answers the order's id. */
async function buyFor(buyer: MallBuyer, region: string, kind = ours) {
  // The address has to change before the order is made, as the region decides which agents earn.
  // Three pieces of `ours` cost 99.99 yuan, the sum behind all the bonuses checked below.
  run('UPDATE mall_addresses SET district_id = ? WHERE account = ?', region, buyer.id);
  await buyer.pay(await buyer.order([buyer.shop(kind, 3, { send_type: 'express' })]));
  return buyer.last();
}
/**
 * The steps are separate functions so that a test can also refund between them, as the one about
 * shareholders does.
 */
function finish(order: number) {
  deliver(order);
  finishOrder(order);
}

test('distributors can apply once, and the office tells them why it refuses', async () => {
  const stranger = await newBuyer();
  expect(await stranger.askMall(bonusApply, who)).toBe('成为分销商后才能申请');
  for (const [wrong, why] of [
    [{ ...who, name: ' ' }, '请输入姓名'],
    [{ ...who, mobile: '139' }, '请输入正确的手机号'],
  ] as const)
    expect(await me.askMall(bonusApply, wrong)).toBe(why);
  // Only one call gets through: it leaves a record with status 0, and `apply` refuses further
  // applications while that waits. The one-character name makes the office refuse it afterwards.
  const answers = (await often(() => me.askMall(bonusApply, { ...who, name: '林' }))) as string[];
  expect(answers.filter((one) => one === '申请已提交，请等待审核')).toHaveLength(1);
  expect(await me.askMall(bonusStatus, undefined)).toMatchObject({ captain: { status: 0 } });
  officeWorks();
  const refused = { status: 2, reason: '请填写真实姓名' };
  expect(await me.askMall(bonusStatus, undefined)).toMatchObject({ captain: refused });
  // After a refusal, `apply` deletes the old record before it inserts the new one, since an
  // account can have one record per role. That is why the reason is empty again below.
  await me.askMall(bonusApply, who);
  officeWorks();
  expect(await me.askMall(bonusStatus, undefined)).toMatchObject({ captain: { status: 1, reason: '' } });
  expect(await me.askMall(bonusApply, who)).toBe('您的申请已通过，无需再次申请');
  // Two decisions, two notices. Applications that `apply` turns down at once send none.
  expect(me.heard()).toEqual([
    '您申请成为队长没有通过审核（请填写真实姓名）。<a href="/plugins/bonus/index/index">查看详情</a>',
    '您申请成为队长已通过审核。<a href="/plugins/bonus/index/index">去看看</a>',
  ]);
});

test('a region has one agent, who can rise to the agent of its city and no further', async () => {
  expect(await me.askMall(regionApply, { ...who, region: '1101' })).toBe('请选择代理区域');
  // Both applications get in, because a region counts as taken only once an agent is accepted. The
  // office checks again when it decides, so the second is refused there; the neighbour's next
  // attempt already fails in `apply`.
  for (const one of [me, neighbour]) await one.askMall(regionApply, { ...who, region: DONGCHENG! });
  officeWorks();
  expect(await standing(me)).toMatchObject({ status: 1, region: '北京市东城区', next_region: '北京市' });
  expect(await standing(neighbour)).toMatchObject({ status: 2, reason: '该区域已有代理' });
  expect(await neighbour.askMall(regionApply, { ...who, region: DONGCHENG! })).toBe('该区域已有代理');
  expect(await neighbour.askMall(regionLevelUp, who)).toBe('成为区域代理后才能升级');

  await neighbour.askMall(regionApply, { ...who, region: XICHENG! });
  officeWorks();
  await me.askMall(regionLevelUp, { ...who, name: '林' });
  // Clearing has no effect while the application still waits: its status is still 0 afterwards.
  // Once it is answered, the same call removes it from the page and leaves the region as it is.
  await me.askMall(clearLevelUp, undefined);
  expect(await standing(me)).toMatchObject({ region: '北京市东城区', level_up_log: { status: 0 } });
  officeWorks();
  expect(await standing(me)).toMatchObject({ region: '北京市东城区', level_up_log: { status: 2 } });
  await me.askMall(regionLevelUp, who);
  officeWorks();
  const grown = { region: '北京市', next_region: '', level_up_log: { status: 1, region: '北京市' } };
  expect(await standing(me)).toMatchObject(grown);
  await me.askMall(clearLevelUp, undefined);
  expect(await standing(me)).toMatchObject({ status: 1, level_up_log: null });
  expect(await me.askMall(regionLevelUp, who)).toBe('您的区域已是最大');
  expect(await standing(neighbour)).toMatchObject({ next_region: '', taken_region: '北京市' });
  expect(await neighbour.askMall(regionLevelUp, who)).toBe('该区域已有代理');
  const third = await newBuyer();
  distribute(third.id);
  // The rise moved the first agent's record from the county to the city, so the county is free
  // again.
  await third.askMall(regionApply, { ...who, region: DONGCHENG! });
  officeWorks();
  expect(await standing(third)).toMatchObject({ status: 1, region: '北京市东城区' });
});

// 1 percent of 99.99 yuan is 0.9999, rounded down to 99 cents, for the county's agent and the
// city's agent alike. The order of `rice` and the one sent to another city must add nothing to it.
test('the agents of a county and of its city each earn on orders sent there, as long as they are distributors', async () => {
  await me.askMall(regionApply, { ...who, region: XICHENG! });
  await neighbour.askMall(regionApply, { ...who, region: HAIDIAN! });
  officeWorks();
  await neighbour.askMall(regionLevelUp, who);
  officeWorks();
  const buyer = await newBuyer();
  const order = await buyFor(buyer, XICHENG!);
  await buyFor(buyer, XICHENG!, rice);
  await buyFor(buyer, '310101');
  expect(earnedBy('region', me.id).pending).toBe(99);
  expect(earnedBy('region', neighbour.id).pending).toBe(99);
  finish(order);
  // From here on new orders bring this agent nothing, but the 99 cents already earned stay.
  run('UPDATE mall_distributors SET status = 5 WHERE account = ?', me.id);
  await buyFor(buyer, XICHENG!);
  expect(earnedBy('region', me.id)).toMatchObject({ pending: 0, free: 99 });
  expect(earnedBy('region', neighbour.id)).toMatchObject({ pending: 99, free: 99 });
  expect(await me.askMall(regionInfo, undefined)).toMatchObject({
    total_bonus: '0.99',
    all_bonus: '0.99',
    order_num: 1,
    order_price: '99.99',
  });
});

// Dongguan is a city without counties, so the smallest area is a street with a code of nine
// digits, and the next larger region is the city itself.
test('an area without counties can have an agent, who loses it when they aren’t a distributor any more', async () => {
  const DONGCHENG_STREET = '441900003';
  await me.askMall(regionApply, { ...who, region: DONGCHENG_STREET });
  officeWorks();
  expect(await standing(me)).toMatchObject({ region: '广东省东莞市东城街道', next_region: '东莞市' });
  const buyer = await newBuyer();
  finish(await buyFor(buyer, DONGCHENG_STREET));
  run('UPDATE mall_distributors SET status = 5 WHERE account = ?', me.id);
  // The region counts as free because its agent is no distributor now. On acceptance
  // `releaseRegion` deletes the old record first; otherwise the unique index on accepted regions
  // would reject the new agent.
  await neighbour.askMall(regionApply, { ...who, region: DONGCHENG_STREET });
  officeWorks();
  expect(await standing(neighbour)).toMatchObject({ status: 1 });
  // Being a distributor again doesn't bring the region back: the record is gone, hence status -1.
  // The earnings are kept apart from it and remain.
  run('UPDATE mall_distributors SET status = 1 WHERE account = ?', me.id);
  expect(await standing(me)).toMatchObject({ status: -1, total_bonus: '0.99' });
  expect(await me.askMall(regionApply, { ...who, region: DONGCHENG_STREET })).toBe('该区域已有代理');
});

/**
 * Sets the rule of the distributors' scheme: '0' closes it, '2' opens it again.
 */
const rule = (condition: string) => ownServer.request(`/local/share?condition=${condition}`);

test('while the distributors’ scheme is closed, agents don’t earn either', async () => {
  // Ends the period with the orders of earlier tests. Shareholders still share those while the
  // scheme is closed, which would spoil the zeros expected below.
  await closeNow();
  await me.askMall(regionApply, { ...who, region: XICHENG! });
  await me.askMall(stockApply, who);
  officeWorks();
  await rule('0');
  finish(await buyFor(await newBuyer(), XICHENG!));
  await closeNow();
  // Opened again before the checks, so that a failing one doesn't leave the scheme closed for the
  // tests that follow.
  await rule('2');
  for (const as of ['region', 'stock'] as const)
    expect(earnedBy(as, me.id)).toMatchObject({ pending: 0, free: 0 });
});

test('a captain sees only their own team and its orders', async () => {
  await me.askMall(bonusApply, who);
  officeWorks();
  const [near, far] = [await newBuyer(), await newBuyer()];
  // The third argument is the id of the inviting account. `far` is invited by `near`, not by the
  // captain, and still belongs to the team.
  await near.askMall(mallUser, undefined, String(me.id));
  await far.askMall(mallUser, undefined, String(near.id));
  run(`UPDATE accounts SET name = '橙子妈妈' WHERE id = ?`, far.id);
  finish(await buyFor(near, HAIDIAN!));
  await buyFor(far, HAIDIAN!);
  await buyFor(far, HAIDIAN!);
  // The captain gets 1.99 yuan per order, 2 percent of 99.99 rounded down. Two orders make 3.98
  // for `far`, who comes first by default; 'bonus_price' turns the order round.
  const members = async (asker: MallBuyer, order = byBonus[0] as (typeof byBonus)[number], keyword = '') =>
    ((await asker.askMall(teamMembers, { keyword, order, page: 1 })) as { list: { id: number }[] }).list;
  expect(await members(me)).toMatchObject([
    { id: far.id, nickname: '橙子妈妈', bonus_price: '3.98' },
    { id: near.id, bonus_price: '1.99' },
  ]);
  expect((await members(me, 'bonus_price')).map(({ id }) => id)).toEqual([near.id, far.id]);
  expect(await members(me, 'bonus_price', '橙子')).toHaveLength(1);
  expect(await members(neighbour)).toEqual([]);
  const orders = async (asker: MallBuyer, status: number, keyword = '') =>
    ((await asker.askMall(teamOrders, { keyword, status, page: 1 })) as { list: object[] }).list;
  // Status 0 lists all three orders, 1 the two unfinished ones of `far`, and 2 the finished one of
  // `near`.
  expect([await orders(me, 0), await orders(me, 1)].map(({ length }) => length)).toEqual([3, 2]);
  expect(await orders(me, 2)).toMatchObject([{ total_pay_price: '99.99', bonus_price: '1.99' }]);
  expect(await orders(me, 0, '橙子')).toHaveLength(2);
  expect(await orders(neighbour, 0)).toEqual([]);
});

/**
 * Closes the running period at once and answers its record, with the number of orders and their
 * sum in cents.
 */
const closeNow = async () => (await ownServer.request('/local/stock', { method: 'POST' })).json();

test('the shareholders of a level share a period’s bonus equally and once, also after the servers were off', async () => {
  await closeNow();
  const third = await newBuyer();
  // The only shareholder of level 1, while the other two share level 0.
  distribute(third.id, 1);
  for (const one of [me, neighbour, third]) await one.askMall(stockApply, who);
  officeWorks();
  const buyer = await newBuyer();
  finish(await buyFor(buyer, HAIDIAN!));
  finish(await buyFor(buyer, HAIDIAN!, rice));
  // Refunded in full before it is finished, so it mustn't count for the period.
  const returned = await buyFor(buyer, HAIDIAN!);
  deliver(returned);
  refundPieces(linesOf(returned)[0]!, 3);
  finishOrder(returned);
  // Orders finished while the scheme is closed bring nothing; earlier ones are still shared out.
  await rule('0');
  finish(await buyFor(await newBuyer(), HAIDIAN!));
  await rule('2');
  // Paid but left unfinished, so it belongs to the next period; `buyer.last()` finishes it further
  // down.
  await buyFor(buyer, HAIDIAN!);
  await rule('0');
  const free = () => [me, neighbour, third].map(({ id }) => earnedBy('stock', id).free);
  expect(free()).toEqual([0, 0, 0]);
  expect(await closeNow()).toMatchObject({ order_num: 1, cents: 99_99 });
  await rule('2');
  // Each level gets 1 percent of 99.99 yuan. The two shareholders of level 0 receive 49 cents
  // each, rounded down, and the one of level 1 receives 99.
  expect(free()).toEqual([49, 49, 99]);
  // A period without orders adds no record.
  await closeNow();
  expect(free()).toEqual([49, 49, 99]);

  finish(buyer.last());
  // The period runs out while nothing is at work. The order must be shared exactly once
  // afterwards: 49 + 49 = 98 and 99 + 99 = 198.
  sleep(20 * DAY);
  sleep(0);
  expect(free()).toEqual([98, 98, 198]);
  const { list } = (await third.askMall(bonusPeriods, { page: 1 })) as { list: object[] };
  const share = { bonus_type: 1, level_name: '银牌股东', order_num: 1, bonus_rate: 1, price: '0.99' };
  expect(list).toMatchObject([share, share]);
  expect(row('SELECT count(*) AS running FROM mall_periods WHERE closed = 0')).toEqual({ running: 1 });
});

test('when two accounts become one, the better application counts, with one region', async () => {
  await me.askMall(regionApply, { ...who, region: DONGCHENG! });
  await neighbour.askMall(regionApply, { ...who, region: XICHENG! });
  await neighbour.askMall(bonusApply, { ...who, name: '林' });
  await me.askMall(bonusApply, who);
  officeWorks();
  await me.askMall(regionLevelUp, who);
  await neighbour.askMall(stockApply, { ...who, name: '林' });
  officeWorks();
  await me.askMall(stockApply, who);
  // The neighbour's account remains. Its refused applications as captain and shareholder give way
  // to the accepted and the waiting one of `me`. Both are accepted as regional agents, so the
  // neighbour's own region stays, and the other one is dropped together with its rise to the city.
  mergeAccounts(me.id, neighbour.id);
  officeWorks();
  expect(applicationOf('stock', neighbour.id)).toMatchObject({ status: 1 });
  expect(applicationOf('bonus', neighbour.id)).toMatchObject({ status: 1 });
  expect(await standing(neighbour)).toMatchObject({ region: '北京市西城区', level_up_log: null });
});

test('an order on which two accounts have earned shows once when they become one', async () => {
  for (const one of [me, neighbour]) await one.askMall(bonusApply, who);
  await me.askMall(regionApply, { ...who, region: XICHENG! });
  await neighbour.askMall(regionApply, { ...who, region: HAIDIAN! });
  officeWorks();
  await neighbour.askMall(regionLevelUp, who);
  officeWorks();
  const buyer = await newBuyer();
  // The chain is `me`, `neighbour`, `buyer`: both captains earn 1.99 on the one order, and both
  // regional agents 0.99. After the merge the order has to appear once, with 3.98 and 1.98.
  await neighbour.askMall(mallUser, undefined, String(me.id));
  await buyer.askMall(mallUser, undefined, String(neighbour.id));
  await buyFor(buyer, XICHENG!);
  mergeAccounts(me.id, neighbour.id);
  expect((await neighbour.askMall(teamOrders, { keyword: '', status: 0, page: 1 })).list).toMatchObject([
    { bonus_price: '3.98' },
  ]);
  const figures = { order_num: 1, order_price: '99.99', bonus_un: '1.98' };
  expect(await neighbour.askMall(regionInfo, undefined)).toMatchObject(figures);
});
