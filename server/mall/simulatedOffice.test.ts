/*
 * Checks that staff steps wait in `mall_waiting` while people serve a user, and go on once the
 * simulated office takes over again. The one test makes both switches in order: orders are paid on
 * either side of the first, a person handles two of them, and the second hands the waiting steps
 * back. A neighbour's order shows that other users are unaffected.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { linesOf } from './orderRecords';
import { acceptCancellation, sendLines } from './orders/orderSteps';
import { officeWorks } from '../../tests/buyer';
import { fillShelves, newBuyer, ours, rice, unwanted, type MallBuyer } from '../../tests/mallBuyer';
import { ownServer } from '../base/answer';
import { openDatabase } from '../base/database';
import { requestCancel } from '@/resources/mall/orders/refund';

let me: MallBuyer, neighbour: MallBuyer;
beforeAll(openDatabase);
beforeEach(async () => {
  fillShelves();
  [me, neighbour] = [await newBuyer(), await newBuyer()];
});
afterEach(() => void vi.useRealTimers());

const office = async (who: object) => {
  const body = new URLSearchParams(who as Record<string, string>);
  return (await ownServer.request('/local/office', { method: 'POST', body })).json();
};
const buy = async (who: MallBuyer, kind = ours) => {
  await who.pay(await who.order([who.shop(kind, 1)]));
  return who.last();
};

test('orders of users served by people wait until a person takes the step, or the simulated office takes over again', async () => {
  // Paid before the switch, yet it waits too: the step's job looks up who serves the user when it
  // runs, not when it is requested.
  const before = await buy(me);
  expect(await office({ phone: me.phone })).toEqual([me.phone]);
  const [after, called, others] = [await buy(me, rice), await buy(me), await buy(neighbour, rice)];
  await me.askMall(requestCancel, { id: called, ...unwanted });
  officeWorks(5);
  expect(await neighbour.detail(others)).toMatchObject({ status_text: '待收货' });
  for (const id of [before, after])
    expect(await me.detail(id)).toMatchObject({ status_text: '待发货', detailExpress: [] });
  expect(await me.detail(called)).toMatchObject({ status_text: '退款待审核' });

  sendLines(after, [linesOf(after)[0]!.id], { express: '四季物流', express_no: 'SJ2041' });
  acceptCancellation(called);
  const sent = { status_text: '待收货', detailExpress: [{ express_no: 'SJ2041' }] };
  expect(await me.detail(after)).toMatchObject(sent);
  const money = me.has().money;

  expect(await office({ phone: me.phone, simulated: '1' })).toEqual([]);
  // Taking over only schedules the waiting steps anew with the usual delay, so the order is still
  // unsent here.
  expect(await me.detail(before)).toMatchObject({ status_text: '待发货' });
  officeWorks();
  expect(await me.detail(before)).toMatchObject({ status_text: '待收货' });
  // The simulated office doesn't repeat a person's step.
  expect(await me.detail(after)).toMatchObject(sent);
  // The balance was read after the cancellation was accepted, so a second refund to it would show
  // here.
  expect(me.has().money).toBe(money);
  expect(await office({ phone: '13700009999' })).toMatchObject({ message: '用户不存在' });
});
