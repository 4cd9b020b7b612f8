/*
 * Checks what distributors see of the users they have brought, and what they earn on these users'
 * orders. Test buyers send the mall's requests with `askMall`, while order steps and refunds are
 * called directly, and some rows are written straight into tables. A refusal comes back as its
 * text instead of an object, which is why some expectations compare strings. Imports without names
 * are there for what loading does: `distributorLevel` registers its answers that way. The tests
 * share one database, so most start with `pair` for fresh accounts, and sums are about those
 * accounts alone.
 */
import { beforeAll, expect, test } from 'vitest';
import './distributorLevel';
import './teamCaptains';
import '../plugins/exchange';
import { approveRefund, completeRefund } from '../orders/refund';
import { acceptCancellation, finishOrder, handOver } from '../orders/orderSteps';
import { linesOf } from '../orderRecords';
import {
  deliver,
  fillShelves,
  newBuyer,
  often,
  ours,
  rice,
  stock,
  unwanted,
  type MallBuyer,
} from '../../../tests/mallBuyer';
import { workFor } from '../../../tests/buyer';
import { mergeAccounts } from '../../base/accountRecords';
import { ownServer } from '../../base/answer';
import { insert, openDatabase, row, run, transaction } from '../../base/database';
import { timeChange } from '@/resources/base/format';
import { mallUser } from '@/resources/account/mallUser';
import { byBonus, teamMembers as captainsTeam } from '@/resources/mall/earning/agent';
import { distributorLevels, levelUp, type LevelUp } from '@/resources/mall/earning/distributorLevel';
import { applyForRefund, requestCancel } from '@/resources/mall/orders/refund';
import {
  brokerage,
  shareOrders,
  sharePoster,
  teamMembers,
  type ShareOrder,
} from '@/resources/mall/earning/team';

// The database has to be open before the shelves are filled. This happens once, so rows and
// settings left by one test are still there in the next.
beforeAll(() => {
  openDatabase();
  fillShelves();
});

/**
 * No level is given, so the column's default applies; the test about levels relies on that being
 * 0. Status 1 is what the query for achievements counts as a distributor.
 */
const distribute = (account: number, status = 1) =>
  insert('mall_distributors', { account, status, name: '', mobile: '', applied_at: '' });
const follow = (who: MallBuyer, sharer: MallBuyer) => who.askMall(mallUser, undefined, String(sharer.id));
/**
 * Called for each new pair, so that purchases in earlier tests can't use up the stock that a later
 * one needs.
 */
const restock = () => run('UPDATE mall_attrs SET stock = 99 WHERE id IN (?, ?)', ours.id, rice.id);

/** A distributor, and a neighbour just brought by them. */
async function pair() {
  const [sharer, neighbour] = await Promise.all([newBuyer(), newBuyer()]);
  distribute(sharer.id);
  await follow(neighbour, sharer);
  restock();
  return { sharer, neighbour };
}
/**
 * The expectations below show the tabs: 0 has orders at any stage, 1 the unpaid ones, 2 those paid
 * but not settled, and 3 the settled ones.
 */
const ordersOf = async (who: MallBuyer, status = 0): Promise<ShareOrder[]> =>
  (await who.askMall(shareOrders, { status })).list;
/** The orders of each tab: status, whether settled, and commission. */
const tabsOf = (who: MallBuyer) =>
  Promise.all(
    [0, 1, 2, 3].map(async (tab) =>
      (await ordersOf(who, tab)).map(({ status, is_sale, share_money }) => [status, is_sale, share_money]),
    ),
  );
const earnings = async (who: MallBuyer) => (await who.askMall(brokerage, undefined)).list;

test('a user who comes by a link is in the team at once, and their orders move from tab to tab', async () => {
  const { sharer, neighbour } = await pair();
  const team = () => sharer.askMall(teamMembers, { status: 1 });
  expect(await team()).toMatchObject({
    list: [{ id: neighbour.id, order_count: 0, share_money: '0.00', goods: [] }],
    first_count: 1,
    second_count: 0,
    third_count: 0,
  });

  // One payment covers two orders. The sharer's list shows just the one that brings commission:
  // 3.99 is 6% of 2 × 33.33 = 66.66, rounded down to the cent. The rice adds nothing to it.
  const payment = await neighbour.order([neighbour.shop(ours, 2), neighbour.shop(rice, 1)]);
  const money = '3.99';
  expect(await tabsOf(sharer)).toEqual([[['待付款', 0, money]], [['待付款', 0, money]], [], []]);
  await neighbour.pay(payment);
  expect(await tabsOf(sharer)).toEqual([[['已付款', 0, money]], [], [['已付款', 0, money]], []]);
  expect(await earnings(sharer)).toMatchObject({
    money: '0.00',
    order_money_un: money,
    order_money: '66.66',
  });
  const [order] = await ordersOf(sharer);
  expect(order).toMatchObject({
    share_status: '一级分销',
    detail: [{ num: 2, page_url: expect.any(String) }],
  });

  deliver(order!.id);
  finishOrder(order!.id);
  expect(await tabsOf(sharer)).toEqual([[['已完成', 1, money]], [], [], [['已完成', 1, money]]]);
  expect(await earnings(sharer)).toMatchObject({ money, order_money_un: '0.00', total_money: money });
  // The team counts both orders, including the rice that brought no commission, and has the latest
  // goods first.
  expect((await team()).list).toMatchObject([
    { order_count: 2, share_money: money, goods: [{ id: rice.goods }, { id: ours.goods, price: '33.33' }] },
  ]);
});

test('returned goods disappear from the orders, the team and the sums; a completely returned order is shown as such', async () => {
  const { sharer, neighbour } = await pair();
  const bear = stock('抱抱熊', 59_99);
  // Puts the goods of two baskets into one, so that they become two lines of the same order and
  // one can be returned without the other.
  const both = [ours, bear].flatMap((kind) => neighbour.shop(kind, 1).goods_list);
  const basket = neighbour.shop(ours, 1, { send_type: 'offline', store_id: 1, goods_list: both });
  await neighbour.pay(await neighbour.order([basket], { name: '林晓梅', mobile: neighbour.phone }));
  // Kept now, because `last()` means another order as soon as the neighbour buys again.
  const first = neighbour.last();
  handOver(first);
  // Returns the first line at its full price of 33.33. The bear at 59.99 remains, and 6% of that,
  // rounded down, is the 3.59 expected below.
  const { id } = await neighbour.askMall(applyForRefund, {
    ...unwanted,
    id: linesOf(first)[0]!.id,
    type: 1,
    refund_price: '33.33',
    goods_status: '',
  } as never);
  approveRefund(id);
  completeRefund(id);
  await neighbour.pay(await neighbour.order([neighbour.shop(ours, 1)]));
  await neighbour.askMall(requestCancel, { ...unwanted, id: neighbour.last() });
  acceptCancellation(neighbour.last());

  // The cancelled order comes first, as the newer one. It has `is_sale` 1 and yet appears on the
  // first tab only, not among the settled orders.
  expect(await tabsOf(sharer)).toEqual([
    [
      ['已退款', 1, '0.00'],
      ['已付款', 0, '3.59'],
    ],
    [],
    [['已付款', 0, '3.59']],
    [],
  ]);
  expect(await earnings(sharer)).toMatchObject({ order_money_un: '3.59', order_money: '59.99' });
  const { list } = await sharer.askMall(teamMembers, { status: 1 });
  expect(list).toMatchObject([{ order_count: 1, share_money: '3.59', goods: [{ id: bear.goods }] }]);
});

test('only the distributor sees their team and its orders; a former distributor expects no new commission', async () => {
  const { sharer, neighbour } = await pair();
  const stranger = await newBuyer();
  await neighbour.pay(await neighbour.order([neighbour.shop(ours, 1)]));
  // Stays unpaid on purpose: once the sharer has lost their status, this order has to vanish from
  // the tabs while the paid one keeps its 1.99.
  await neighbour.order([neighbour.shop(ours, 1)]);
  await follow(stranger, neighbour);
  for (const other of [stranger, neighbour]) {
    // The list of orders is empty for users who aren't distributors, whereas the other requests
    // are refused with a text.
    expect(await ordersOf(other)).toEqual([]);
    expect(await other.askMall(teamMembers, { status: 1 })).toContain('您还不是分销商');
    expect(await other.askMall(captainsTeam, { keyword: '', order: byBonus[0], page: 1 })).toContain(
      '您还不是分销商',
    );
    for (const call of [distributorLevels, levelUp, sharePoster])
      expect(await other.askMall(call, undefined)).toContain('您还不是分销商');
  }
  run('UPDATE mall_distributors SET status = 5 WHERE account = ?', sharer.id);
  expect(await tabsOf(sharer)).toEqual([[['已付款', 0, '1.99']], [], [['已付款', 0, '1.99']], []]);
  // Values just outside the tabs, and one that would change a query if it were pasted into SQL.
  // The cast gets them past the types, so the check at run time has to refuse them.
  for (const [call, status] of [
    [shareOrders, 4],
    [shareOrders, -1],
    [teamMembers, 0],
    [teamMembers, '1 OR 1'],
  ] as const)
    expect(await sharer.askMall(call, { status } as never)).toEqual(expect.any(String));
});

test('unpaid orders that would bring nothing aren’t listed, and still count as bought', async () => {
  const { sharer, neighbour } = await pair();
  const card = { ...stock('甜甜下午茶', 68_00), mch: 0 };
  const payment = await neighbour.order([neighbour.shop(card, 1)], {}, 'exchange');
  expect(await tabsOf(sharer)).toEqual([[], [], [], []]);
  await neighbour.pay(payment);
  expect((await sharer.askMall(teamMembers, { status: 1 })).list).toMatchObject([
    { order_count: 1, share_money: '0.00', goods: [{ id: card.goods }] },
  ]);

  await neighbour.order([neighbour.shop(ours, 1)]);
  const scheme = (condition: string) =>
    ownServer.request('/local/share', { method: 'POST', body: new URLSearchParams({ condition }) });
  // With condition 0 the unpaid order disappears, and with 2 it is back at 1.99: what an unpaid
  // order would bring follows the present setting. The test has to end with commission switched
  // on, as later ones expect some.
  await scheme('0');
  expect(await ordersOf(sharer)).toEqual([]);
  await scheme('2');
  expect(await ordersOf(sharer)).toMatchObject([{ share_money: '1.99' }]);
});

test('an order on which two accounts have earned shows once when they become one', async () => {
  const { sharer, neighbour } = await pair();
  const other = await newBuyer();
  distribute(other.id);
  // Makes a chain: `other` brought the sharer, who brought the neighbour. On 33.33 the sharer
  // earns 1.99 and `other` 0.99, so the merged account has 2.98 on a single order.
  await follow(sharer, other);
  await neighbour.pay(await neighbour.order([neighbour.shop(ours, 1)]));
  mergeAccounts(other.id, sharer.id);
  expect(await tabsOf(sharer)).toMatchObject([[['已付款', 0, '2.98']], [], [{}], []]);
  expect(await earnings(sharer)).toMatchObject({ order_money_un: '2.98', order_money: '41.33' });
});

test('one condition is enough to rise to the highest level reached, once', async () => {
  const { sharer } = await pair();
  const names = async () =>
    (await sharer.askMall(distributorLevels, undefined)).list.map(({ name }: { name: string }) => name);
  const up = (key?: string): Promise<LevelUp> => sharer.askMall(levelUp, (key && { key }) as never);
  expect(await names()).toEqual(['银牌分销商', '金牌分销商']);
  // The pair's neighbour is the one user in the team, so 10 − 1 = 9 are missing. At 1/10 this
  // condition is closer than commission and purchases, which are both at 0, and is therefore the
  // one named.
  expect(await up()).toMatchObject({
    status: 0,
    level_name: '银牌分销商',
    condition_text: expect.stringContaining('下线用户数还差9人'),
  });
  const bring = (count: number) => {
    for (let at = 0; at < count; at++)
      insert('mall_referrals', { account: insert('accounts', { name: '' }), referrer: sharer.id, since: '' });
  };
  // With the neighbour that makes exactly 100, the number for the highest level. The middle level,
  // met at 10, is skipped.
  bring(99);
  const risen = await often(() => up());
  const rise = { status: 1, level_name: '金牌分销商', condition_text: '下线用户数已达100人' };
  // Among the repeated requests one rises. The others get the refusal for the highest level, a
  // text without `status`, so the filter drops them.
  expect(risen.filter(({ status }) => status)).toEqual([rise]);
  expect(await names()).toEqual([]);
  expect(await up()).toBe('您已是最高等级');

  // A repeated request, as after a lost answer, gets the same result.
  run('UPDATE mall_distributors SET level = 0 WHERE account = ?', sharer.id);
  // The first request with this key rises again from level 0. Without the stored answer, the
  // second would be refused, as the level is then the highest.
  expect([await up('k1'), await up('k1')]).toEqual([rise, rise]);
});

/** Copies an order `count` times for users on two levels, one of whom has more orders than all others together. */
function multiply({ sharer, neighbour }: Awaited<ReturnType<typeof pair>>, count: number) {
  // `id` is left out so that the copy gets its own, and `change` comes last so that it replaces
  // the copied columns. It returns the new id, to which the copied line and commission are then
  // tied.
  const copy = (table: string, where: string, id: number, change: Record<string, number>) => {
    const {
      id: _,
      no: _no,
      ...found
    } = row<Record<string, number>>(`SELECT * FROM ${table} WHERE ${where} = ?`, id)!;
    return insert(table, { ...found, ...change });
  };
  const first = neighbour.orders()[0]!;
  let account = neighbour.id;
  for (let at = 0; at < count; at++) {
    // Every fifth copy adds a user, which makes 1,000 for 5,000 copies. When `at` is also a
    // multiple of 7 (0, 35, 70…), the neighbour has brought them, which puts them on the sharer's
    // second level.
    if (at % 5 === 0) {
      account = insert('accounts', { name: '' });
      const referrer = at % 7 ? sharer.id : neighbour.id;
      insert('mall_referrals', { account, referrer, since: timeChange(Date.now()) });
    }
    // Three of five copies go to the neighbour, 3,000 in all; the added users get two each.
    const order_id = copy('mall_orders', 'id', first, { account: at % 5 < 3 ? neighbour.id : account });
    copy('mall_order_lines', 'order_id', first, { order_id });
    copy('mall_commissions', 'order_id', first, { order_id, is_free: at % 50 ? 1 : 0 });
  }
}

test('a team with 5,000 orders opens as fast as one with fifty', async () => {
  const people = await pair();
  const { sharer, neighbour } = people;
  await neighbour.pay(await neighbour.order([neighbour.shop(ours, 1)]));
  // One transaction for some 17,000 inserts, which would otherwise be committed one by one.
  transaction(() => multiply(people, 5000));
  for (const ask of [
    ...[0, 1, 2, 3].map((status) => () => sharer.askMall(shareOrders, { status })),
    ...[1, 2].map((status) => () => sharer.askMall(teamMembers, { status })),
    () => sharer.askMall(brokerage, undefined),
    () => sharer.askMall(distributorLevels, undefined),
  ]) {
    // The fastest of five runs counts, so that a pause of the machine during one of them doesn't
    // fail the test.
    const times: number[] = [];
    for (let at = 0; at < 5; at++) times.push(await workFor(ask));
    // In milliseconds; fifty orders take two.
    expect(Math.min(...times)).toBeLessThan(40);
  }
});
