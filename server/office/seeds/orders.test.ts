import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import '../../mall/orders/cart';
import '../../mall/orders/office';
import './orders';
import './shopMoney';
import { refundsFor } from '../refunds';
import { remindersOf } from '../reminders';
import { sleep } from '../../../tests/buyer';
import { openDatabase, rows } from '../../base/database';
import { refundSteps } from '@/resources/office/refund';

beforeAll(openDatabase);
afterAll(() => void vi.useRealTimers());

const all = { num: '-1', keyword: '', date_start: '', date_end: '' };

test('nobody is told of orders from before', () => {
  sleep(1);
  expect(remindersOf(3)).toBe(36);
});

test.each([
  ['the mall', 0],
  ['a merchant', 3],
])('every step with a request waits for %s, also weeks later', (_, mch) => {
  const waiting = () =>
    [1, 2]
      .flatMap((page) => refundsFor({ mch }, { ...all, page }).list)
      .map((refund) => `${refund.refund_type_text}: ${refundSteps(refund).at(-1)}`);
  const orders = () =>
    rows('SELECT id, is_send, is_confirm, is_sale, cancel_status FROM mall_orders WHERE mch = ?', mch);
  const before = [waiting(), orders()];
  expect(before[0]).toEqual(
    expect.arrayContaining([
      ...['仅退款: 同意', '退货退款: 同意', '换货: 同意', '退货退款: 取消售后'],
      ...['退货退款: 确认收货', '退货退款: 退款', '换货: 发货', '换货: 确认收货'],
    ]),
  );
  sleep(40 * 86_400_000);
  expect([waiting(), mch ? orders() : before[1]]).toEqual(before);
});
