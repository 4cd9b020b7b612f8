/*
 * Takes users through becoming a distributor: buying enough to be invited, applying, being judged
 * by the simulated office, and being removed or merged with another account. The mall's settings
 * are changed through a local route that keeps them in one object, so each test starts with what
 * the previous one left, and their order matters. Where a review is needed, an application waits
 * until the office is made to work, so the status is read after that step.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import './center';
import { distributorOf, removeDistributor } from './distributor';
import { earnedBy } from './ledger';
import { approveRefund, completeRefund } from '../orders/refund';
import { handOver } from '../orders/orderSteps';
import { linesOf } from '../orderRecords';
import { officeWorks } from '../../../tests/buyer';
import { fillShelves, newBuyer, often, ours, unwanted, type MallBuyer } from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { mergeAccounts } from '../../base/accountRecords';
import { ownServer } from '../../base/answer';
import { openDatabase, rows, run } from '../../base/database';
import { mallUser } from '@/resources/account/mallUser';
import {
  applyToShare,
  shareIndex,
  shareStatusNow,
  type ShareTold,
} from '@/resources/mall/earning/distributor';
import { applyForRefund } from '@/resources/mall/orders/refund';

// With goods 1, buying anything is enough for an invitation. The initial setting, 2, asks for
// certain goods, and `ours` isn't one of them.
beforeAll(() => {
  openDatabase();
  fillShelves();
  return rule({ goods: '1' });
});
afterEach(() => void vi.useRealTimers());

const rule = async (settings: Record<string, string>) =>
  (await ownServer.request('/local/share', { method: 'POST', body: new URLSearchParams(settings) })).json();

type Who = Pick<MallBuyer, 'id' | 'askMall'>;
const standing = (who: Who): Promise<ShareTold> => who.askMall(shareStatusNow, undefined);
const statusOf = async (who: Who) => (await standing(who)).status;

const form = [{ key: 'input', label: '推广渠道', value: { text: '小区微信群' } }];
const complete = { name: '林晓梅', mobile: '13900001234', agree: 1 as const, form };
/**
 * `more` overrides single fields of a valid application; the cast lets through values that the
 * type forbids, such as a missing form.
 */
const apply = (who: Who, more: object = {}) =>
  who.askMall(applyToShare, { ...complete, ...more } as typeof complete);

async function newShopper(pieces = 1) {
  run('UPDATE mall_attrs SET stock = 99 WHERE id = ?', ours.id);
  const me = await newBuyer();
  // The order is collected at a store, so that `handOver` can be used on it later.
  const payment = await me.order([me.shop(ours, pieces, { send_type: 'offline', store_id: 1 })], {
    name: '林晓梅',
    mobile: me.phone,
  });
  await me.pay(payment);
  return { ...me, payment };
}

test('the payment that fulfils the first task invites its buyer; refunded ones don’t count', async () => {
  const newcomer = await newBuyer();
  for (const who of [newcomer, { id: 0, askMall }])
    expect(await standing(who)).toMatchObject({ status: 3, orderPrice: null, becomeCondition: '' });
  expect(await apply(newcomer)).toBe('还没有达到申请条件');

  // Nine pieces at 33.33 make 299.97, enough as a single large purchase. The one piece that
  // `other` buys below counts as one of the goods asked for instead.
  const me = await newShopper(9);
  expect(await me.result(me.payment)).toMatchObject({ shareCheck: true, becomeCondition: 'one_consume' });
  expect(await standing(me)).toMatchObject({ status: 2, orderPrice: '299.97', totalOrderPrice: '299.97' });
  const second = await me.order([me.shop(ours, 1)]);
  await me.pay(second);
  expect(await me.result(second)).toMatchObject({ shareCheck: false });

  const other = await newShopper();
  expect(await other.result(other.payment)).toMatchObject({ becomeCondition: 'buy_goods' });
  handOver(other.last());
  const [line] = linesOf(other.last());
  const { id } = await other.askMall(applyForRefund, {
    ...unwanted,
    id: line!.id,
    type: 1,
    refund_price: '33.33',
    goods_status: '',
  } as never);
  approveRefund(id);
  completeRefund(id);
  // The only purchase is refunded in full, so the total falls to 0.00 and the buyer may no longer
  // apply.
  expect(await standing(other)).toMatchObject({ status: 3, totalOrderPrice: '0.00' });
});

// Each row spoils one field of a complete application, except the last: its mobile number has
// twelve digits too, but the extra one is a leading 0, which is accepted.
test.each([
  ['请填写表单', { form: undefined }],
  ['请填写表单', { form: [] }],
  ['请填写推广渠道', { form: [{ ...form[0], value: { text: ' ' } }] }],
  ['请先查看分销协议并同意', { agree: 0 }],
  ['请输入真实姓名', { name: ' ' }],
  ['请输入正确的手机号码', { mobile: '1390000123' }],
  ['请输入正确的手机号码', { mobile: '139000012345' }],
  ['申请已提交，请等待审核', { mobile: '013900001234' }],
])('an application is answered with the text %s', async (said, more) => {
  expect(await apply(await newShopper(), more)).toBe(said);
});

test('the office refuses a name of one letter, accepts a corrected application, and can remove distributors', async () => {
  const me = await newShopper();
  const answers = await often(() => apply(me, { name: '林' }));
  // However often the user applies, exactly one application may be taken.
  expect(answers.filter((answer) => answer === '申请已提交，请等待审核')).toHaveLength(1);
  officeWorks();
  expect(await standing(me)).toMatchObject({ status: 4, is_can_apply: true });
  expect((await standing(me)).share).toMatchObject({ reason: '姓名不完整，请填写真实姓名', deleted_at: '' });
  await apply(me);
  expect(await statusOf(me)).toBe(0);
  officeWorks();
  expect(await statusOf(me)).toBe(1);
  expect(await apply(me)).toBe('您已经是分销商了');
  expect(me.heard()).toEqual([
    expect.stringContaining('您申请成为分销商没有通过审核（姓名不完整，请填写真实姓名）。'),
    expect.stringContaining('您申请成为分销商已通过审核。'),
  ]);

  const friend = await newBuyer();
  await friend.askMall(mallUser, undefined, String(me.id));
  await friend.pay(await friend.order([friend.shop(ours, 1)]));
  const { pending } = earnedBy('share', me.id);
  // 6% of 3333 cents is 199.98, rounded down to 199; the list below shows it as 1.99.
  expect(pending).toBe(Math.floor(33_33 * 0.06));
  expect(removeDistributor(me.id, '长期没有推广')).toBe(true);
  // The step changes a row only while its status is still that of a distributor, so a second
  // removal answers false.
  expect(removeDistributor(me.id)).toBe(false);
  // A removed distributor has no rates, so this order adds nothing, while what was already pending
  // stays.
  await friend.pay(await friend.order([friend.shop(ours, 1)]));
  expect(earnedBy('share', me.id).pending).toBe(pending);
  expect(await standing(me)).toMatchObject({ status: 5, share: { reason: '长期没有推广', apply_at: '' } });
  expect((await me.askMall(shareIndex, undefined)).list).toMatchObject({
    order_money_un: '1.99',
    order_money: '41.33',
    team_count: 1,
  });
});

test('the simulated office also answers users who are served by people', async () => {
  const me = await newShopper();
  await ownServer.request(`/local/office?phone=${me.phone}`);
  await apply(me);
  officeWorks();
  expect(await statusOf(me)).toBe(1);
});

test('the mall decides how users become distributors, and whether they can', async () => {
  const me = await newShopper();
  const tap = (who: Who) => who.askMall(applyToShare, { name: '居民', mobile: '' });
  await rule({ condition: '5' });
  expect(await tap(me)).toBe('申请已提交，请等待审核');
  await rule({ condition: '3' });
  const next = await newShopper();
  // Condition 3 accepts at once, so the status is 1 without `officeWorks`.
  expect(await tap(next)).toBe('您已成为分销商');
  expect(await statusOf(next)).toBe(1);
  await rule({ condition: '0' });
  for (const who of [me, next, { id: 0, askMall }]) expect(await statusOf(who)).toBe(6);
  expect(await tap(await newShopper())).toBe('当前功能未开放');
  // Now certain goods are asked for, so one piece for 33.33 no longer qualifies its buyer.
  await rule({ condition: '2', goods: '2' });
  const other = await newShopper();
  expect(await standing(other)).toMatchObject({ status: 3 });
  expect((await standing(other)).goodsList).toHaveLength(4);
  await rule({ goods: '1', phone: other.phone, state: '5' });
  expect(await statusOf(other)).toBe(5);
  expect(await rule({ phone: '13700009999', state: '1' })).toMatchObject({ message: '用户不存在' });
});

// The status of two accounts, and that of the joined one, also after the office has answered.
test.each([
  [1, 4, 1],
  [4, 1, 1],
  [0, 4, 1],
  [5, 0, 5],
])(
  'when accounts with the status %i and %i become one, the better status counts',
  async (from, into, becomes) => {
    const phones = [from, into].map((state, at) => `1330000${from}${into}${state}${at}`);
    const people = phones.map(person);
    // State 0 stores an application without asking for a review. For 0 and 4 it is the merge that
    // requests the one which leads to status 1.
    for (const [at, state] of [from, into].entries())
      await rule({ phone: phones[at]!, state: String(state) });
    mergeAccounts(people[0]!.id, people[1]!.id);
    officeWorks();
    // 5 and 0 stay 5, as a removal ranks above a waiting application: the merge then requests no
    // review.
    expect(distributorOf(people[1]!.id)?.status).toBe(becomes);
    expect(rows('SELECT * FROM mall_distributors WHERE account = ?', people[0]!.id)).toEqual([]);
  },
);
