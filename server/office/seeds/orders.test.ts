/*
 * Checks the seeded orders and refund requests as the office sees them: that they cause no text
 * messages, stay at their step as time passes, and appear under the state that their tag names.
 * The imports without names matter, as loading those modules registers the tables and seeds before
 * the database is opened. The tests share that one database, so each also sees what earlier ones
 * changed.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import '../../mall/orders/cart';
import '../../mall/orders/simulatedOffice';
import '../../mall/plugins/giftSeeds';
import './orders';
import './shopMoney';
import '../order';
import { refundsFor } from '../refund';
import { smsCreditsOf } from '../reminders';
import { sleep } from '../../../tests/buyer';
import { person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { openDatabase, rows } from '../../base/database';
import { DAY } from '@/resources/base/time';
import {
  officeOrders,
  orderStates,
  orderTags,
  currentDelivery,
  type OfficeOrder,
} from '@/resources/office/order';
import { refundSteps } from '@/resources/office/refund';

beforeAll(openDatabase);
afterAll(() => void vi.useRealTimers());

const all = { num: '-1', keyword: '', date_start: '', date_end: '' };

test('no text messages are sent about made-up orders', () => {
  sleep(1);
  expect(smsCreditsOf(3)).toBe(36);
});

test.each([
  ['the mall', 0],
  ['a merchant', 3],
])('every step with a request waits for %s, also weeks later', (_, mch) => {
  // One text for each request on the first two pages: its type and the last of its steps, as in
  // "换货: 发货".
  const waiting = () =>
    [1, 2]
      .flatMap((page) => refundsFor({ mch }, { ...all, page }).list)
      .map((refund) => `${refund.refund_type_text}: ${refundSteps(refund).at(-1)}`);
  const orders = () =>
    rows('SELECT id, is_send, is_confirm, is_sale, cancel_status FROM mall_orders WHERE mch = ?', mch);
  const before = [waiting(), orders()];
  expect(before[0]).toEqual(
    expect.arrayContaining([
      '仅退款: 同意',
      '退货退款: 同意',
      '换货: 同意',
      '退货退款: 确认收货',
      '退货退款: 退款',
      '换货: 发货',
      '换货: 确认收货',
    ]),
  );
  sleep(40 * DAY);
  // For the mall (0) the orders are compared with themselves, so only its refund steps are really
  // checked; a merchant's orders must also keep their flags.
  expect([waiting(), mch ? orders() : before[1]]).toEqual(before);
});

/** The states of orders whose tag isn't the name of a state; orders that wait for others are in none. */
const within: Record<string, string | undefined> = {
  部分发货: '待发货',
  待使用: '待发货',
  // An order to be cancelled is in two states.
  待退款: '待发货待退款',
  已收货: '已完成',
  待领取: undefined,
  待开奖: undefined,
  已领取: undefined,
  已开奖: undefined,
};

test('an order is found under the state that its tag says, and under no other', async () => {
  const admin = person(demo.admin);
  // Asks for page after page until one comes back empty, and joins them.
  async function found(num: string, page = 1): Promise<OfficeOrder[]> {
    const { list } = await admin.askMall(officeOrders.mall, { ...all, status: 1, num, page });
    return list.length ? [...(list as OfficeOrder[]), ...(await found(num, page + 1))] : [];
  }
  const [every, ...states] = orderStates;
  const under = new Map<number, string>();
  // An order found under two states gets both names joined in the order of `states`, as in
  // "待发货待退款".
  for (const { id, name } of states)
    for (const order of await found(id)) under.set(order.id, (under.get(order.id) ?? '') + name);
  const orders = (await found(every!.id)).filter((order) => !currentDelivery(order));
  const said = orders.map((order) => {
    const { text } = orderTags(order)[0]!;
    // `in` rather than `??`, as a tag mapped to undefined must stay undefined, which equals the
    // missing entry in `under`.
    return [order.id, text in within ? within[text] : text];
  });
  expect(said).toEqual(orders.map(({ id }) => [id, under.get(id)]));
});
