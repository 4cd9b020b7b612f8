/*
 * Checks that the demo orders agree with the records stored beside them: the resident's balance
 * log, and the days saved in a booked room's line. The seeds are imported for their side effect of
 * registering demo data, which the tests then read from the opened database.
 */
import { beforeAll, expect, test } from 'vitest';
import '../people/balance';
import './orderSeeds';
import { person } from '../../../tests/person';
import { demo } from '../../base/accountRecords';
import { openDatabase, rows } from '../../base/database';
import { mallMoney } from '../../base/payments';
import { balanceLogDetail } from '@/resources/mall/people/balance';

beforeAll(openDatabase);

test('each payment from the demo resident’s balance belongs to one of their orders', async () => {
  const resident = person(demo.resident);
  const orders = rows<{ no: string; total: number }>(
    'SELECT no, total FROM mall_orders WHERE account = ?',
    resident.id,
  );
  const spent = mallMoney.entriesByDirection(resident.id, 'out');
  // Without this, an empty log would skip the loop and pass unchecked.
  expect(spent.length).toBeGreaterThan(1);
  for (const { id, cents } of spent) {
    const { detail } = await resident.askMall(balanceLogDetail, { id });
    // Spending is logged as negative cents, so an entry of -2900 matches a total of 2900.
    expect(orders).toContainEqual({ no: detail.order_no, total: -cents });
    // The goods in the description tell the payments apart.
    expect(detail.desc).toMatch(/^商城订单 ./);
  }
});

test('the demo resident’s room costs the price of its two nights', () => {
  const [room] = rows<{ cost: number; goods_info: string }>(
    `SELECT cost, goods_info FROM mall_order_lines WHERE goods_info LIKE '%江畔民宿%'`,
  );
  const days: Record<string, string | 0>[] = JSON.parse(room!.goods_info).goods_attr.select_date.data;
  const prices = days.map((day) => Number(Object.values(day)[0]));
  // Two nights span three days; the last is the departure, which costs nothing.
  expect(prices).toEqual([expect.any(Number), expect.any(Number), 0]);
  expect(Math.min(prices[0]!, prices[1]!)).toBeGreaterThan(0);
  // Rounding removes floating-point error: 19.99 * 100 gives 1998.9999999999998.
  expect(room!.cost).toBe(Math.round((prices[0]! + prices[1]!) * 100));
});
