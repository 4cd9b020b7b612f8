/*
 * Takes new users through the captains' center: they apply, are refused or accepted by the
 * simulated office, choose a captain, earn commission and are merged. The database is opened once,
 * while the shelves are filled and `me` is created anew for each test, so tests share stored data
 * but not their user. Calls made with `askMall` resolve to the answer or to the refusal, which is
 * mostly a plain text, so both are compared in the same way. Later tests build on `becomeCaptain`
 * and `orderWith`, which return the ids that the ledger and the merge are then asked about.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import '../pages/userCenter';
import './center';
import { findActivity } from './activities';
import { captainFor, captainOf } from './groupCaptains';
import { earnedBy } from '../earning/ledger';
import { closeByShop, finishOrder } from '../orders/orderSteps';
import { officeWorks } from '../../../tests/buyer';
import { deliver, fillShelves, newBuyer, often, ours, stock, type MallBuyer } from '../../../tests/mallBuyer';
import { accountByPhone, demo, mergeAccounts } from '../../base/accountRecords';
import { insert, openDatabase, row, rows, run } from '../../base/database';
import { COUNTY, positionOf } from '../../town/town';
import {
  applyAsCaptain,
  captainList,
  chooseCaptain,
  communityIndex,
  type OwnMiddleman,
} from '@/resources/mall/community/center';
import { userCenterConfig } from '@/resources/mall/pages/userCenter';

let me: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  fillShelves();
  me = await newBuyer();
});
afterEach(() => void vi.useRealTimers());

const form = {
  name: '林晓梅',
  mobile: '13900002468',
  district_id: COUNTY,
  location: '滨江花园北门',
  detail: '1号楼大厅',
  ...positionOf([0.5, 1.9]),
};
const SENT = '申请已提交，请等待审核';
const index = (of: MallBuyer) => of.askMall(communityIndex, undefined);
/**
 * Applying alone changes nothing for buyers: the user becomes a captain only when the simulated
 * office has answered. The account's id is returned because it also identifies the captain.
 */
async function becomeCaptain(of: MallBuyer) {
  await of.askMall(applyAsCaptain, form);
  officeWorks();
  return of.id;
}

// Each case spoils one field of a valid form. The first three are stopped by the form's own
// checks, the last two by the handler, which needs a place on the map and a known county.
test.each([
  [{ name: ' ' }, '请输入姓名'],
  [{ mobile: '139' }, '请输入正确的联系电话'],
  [{ detail: '' }, '请输入门牌号'],
  [{ longitude: 0 }, '请在地图上选择定位地址'],
  [{ district_id: 1 }, '请选择所在地区'],
])('an application with %j is refused', async (wrong, why) => {
  expect(await me.askMall(applyAsCaptain, { ...form, ...wrong })).toBe(why);
  expect((await index(me)).application).toBeNull();
});

test('a user applies once, reads why they are refused, and gets a pickup point when they become a captain', async () => {
  const told = await often(() => me.askMall(applyAsCaptain, { ...form, name: '林' }));
  // Success is a text like the refusals, so counting `SENT` shows that just one of the repeated
  // applications got through.
  expect(told.filter((one) => one === SENT)).toHaveLength(1);
  officeWorks();
  const refused = { status: 4, reason: '姓名不完整，请填写真实姓名', location: '滨江花园北门' };
  expect(await index(me)).toMatchObject({ middleman: { id: 0 }, application: refused });
  // A refusal isn't final: the second application, now with the full name, is accepted.
  await becomeCaptain(me);
  const { middleman } = (await index(me)) as { middleman: OwnMiddleman };
  expect(middleman).toMatchObject({
    id: me.id,
    province: '北京市',
    city: '北京市',
    district: '东城区',
    total_bonus: '0.00',
  });
  expect(middleman.store_id).toBe(captainOf(me.id)!.store);
  expect(await me.askMall(applyAsCaptain, form)).toBe('您已经是团长了');
  expect(me.heard()).toEqual(
    ['没有', '已'].map((answer) => expect.stringContaining(`成为团长${answer}通过审核`)),
  );
});

test('the menu links to the activities for all users, and to the captain’s pages for captains', async () => {
  const menu = async () => {
    // Searching the whole configuration as text keeps the test independent of where the menu
    // places its entries.
    const told = JSON.stringify(await me.askMall(userCenterConfig, undefined));
    return ['社区团购', '团长中心'].filter((name) => told.includes(name));
  };
  expect(await menu()).toEqual(['社区团购']);
  await becomeCaptain(me);
  expect(await menu()).toEqual(['社区团购', '团长中心']);
});

test('the nearest captains come first, and the user’s choice is kept', async () => {
  const owner = accountByPhone(demo.owner)!.id;
  // This is 0.1 from the owner's point at [-0.2, 0.6], so the owner must lead the list.
  const from = positionOf([-0.2, 0.5]);
  const { list } = await me.askMall(captainList, { ...from, page: 1 });
  expect(list[0]).toMatchObject({ user_id: owner, is_allow_change: 1 });
  const away = list.map(({ distance }: { distance: number }) => distance);
  expect(away).toEqual(away.toSorted((one: number, other: number) => one - other));
  const unknown = await me.askMall(captainList, { longitude: '', latitude: '', page: 1 });
  expect(unknown.list[0]).not.toHaveProperty('distance');

  const resident = accountByPhone(demo.resident)!.id;
  expect(await me.askMall(chooseCaptain, { middleman_id: resident })).toEqual({ is_private: true });
  // `me` is no captain, so this choice is refused and must not replace the one stored just before.
  expect(await me.askMall(chooseCaptain, { middleman_id: me.id })).toEqual({ is_private: false });
  expect(captainFor({ from }, me).shown).toMatchObject({ user_id: resident, is_allow_change: 1 });
  // A captain from a link goes before the stored choice, and the buyer can't change them.
  expect(captainFor({ from, middleman_id: owner }, me).shown).toMatchObject({
    user_id: owner,
    is_allow_change: 0,
  });
});

/** A new buyer orders two goods in a captain's group: one at 33.33 with 15 % commission, one at 19.99 with 8 %. */
async function orderWith(captain: number) {
  const buyer = await newBuyer();
  const lamp = stock('护眼台灯', 19_99);
  const { id: activity } = findActivity(1);
  for (const [{ goods }, rate] of [
    [ours, 1500],
    [lamp, 800],
  ] as const)
    run('INSERT OR REPLACE INTO mall_activity_goods VALUES (?, ?, 1, ?)', activity, goods, rate);
  const both = buyer.shop(ours, 1, { send_type: 'express' });
  both.goods_list.push(...buyer.shop(lamp, 1).goods_list);
  const payment = await buyer.order([both], { address_id: buyer.address });
  const order_id = buyer.last();
  // The earning rule finds an order's captain and activity through this row, so it has to exist
  // before the order is paid.
  insert('mall_activity_orders', { order_id, activity, captain });
  await buyer.pay(payment);
  return order_id;
}

test('a captain earns the rate of each line when the order is finished, and nothing on cancelled orders', async () => {
  const captain = await becomeCaptain(me);
  const [kept, dropped] = [await orderWith(captain), await orderWith(captain)];
  // Commission is cut to whole cents for each line: 15 % of 33.33 is 4.9995, so 4.99, and 8 % of
  // 19.99 is 1.5992, so 1.59. Cutting only the sum would give 6.59 instead of 6.58.
  expect(earnedBy('community', captain)).toMatchObject({ pending: 2 * (4_99 + 1_59), free: 0 });
  closeByShop(dropped, '缺货');
  expect(earnedBy('community', captain).pending).toBe(4_99 + 1_59);
  deliver(kept);
  finishOrder(kept);
  expect((await index(me)).middleman).toMatchObject({ total_bonus: '6.58', bonus_un: '0.00' });
});

test('when two captains are merged, one pickup point remains, with the orders of both', async () => {
  const other = await newBuyer();
  const [from, into] = [await becomeCaptain(other), await becomeCaptain(me)];
  const order = await orderWith(from);
  run('UPDATE mall_orders SET store = ? WHERE id = ?', captainOf(from)!.store, order);
  const { store } = captainOf(from)!;
  insert('mall_handovers', { order_id: order, number: 0, store, clerk: from, remark: '', at: '' });
  // Both captains have a group in the same activity, so the merge can't simply rename the captain:
  // one row must remain, here with status 1.
  insert('mall_activity_groups', { activity: 1, captain: from, status: 1 });
  insert('mall_activity_groups', { activity: 1, captain: into, status: 2 });
  mergeAccounts(from, into);
  expect(rows('SELECT status FROM mall_activity_groups WHERE captain = ?', into)).toEqual([{ status: 1 }]);
  expect(row('SELECT store FROM mall_orders WHERE id = ?', order)).toEqual({ store: captainOf(into)!.store });
  expect(earnedBy('community', into).pending).toBe(4_99 + 1_59);
});
