/*
 * Pins down how the daily limit and the earned money together bound a cash-out, in the maximum and
 * in the error message, and how days are merged across pages.
 */
import { expect, test } from 'vitest';
import { amountFault, joinDays, maxCashOut, type CashDay } from './cashOut';

// A limit comes back as its own text, "50.00", but the available amount passes through `Number`,
// so "80.00" becomes "80".
test.each([
  ['80.00', '50.00', '100.00', '50.00'],
  ['80.00', '100.00', '100.00', '80'],
  ['80.00', '', '-1', '80'],
  ['80.00', '', '60', '60'],
  // 0 is left for today, which isn't the same as no limit.
  ['80.00', '0.00', '100.00', ''],
  ['80.00', 0, '100.00', ''],
  ['0.00', '', '-1', ''],
  ['80.00', '0', '-1', '80'],
  ['80.00', 0, undefined, '80'],
])(
  'of %s yuan, with %j left today and a daily limit of %s, the maximum is "%s"',
  (free, surplusCash, cash_max_day, most) =>
    expect(maxCashOut(free, { surplusCash: surplusCash as string, cash_max_day })).toBe(most),
);

// The daily message needs less left today than is available: with 528.61 for both, the second row
// gets the other message.
test.each([
  ['600', '528.61', '500.00', '今日还可提现500.00元'],
  ['600', '528.61', '528.61', '最多可提现528.61元'],
  ['600', '128.60', '500.00', '最多可提现128.60元'],
  ['500', '528.61', '500.00', undefined],
])('a request for %s yuan, with %s available and %s left today: %s', (asked, free, surplusCash, fault) =>
  expect(amountFault(asked, free, { surplusCash, cash_max_day: '500.00' })).toBe(fault),
);

test('a day that is spread over two pages is merged', () => {
  // Records with only an `id` are enough, as `joinDays` compares nothing else in them; the
  // repeated 6 must appear once.
  const day = (date: string, ...ids: number[]) => ({ date, list: ids.map((id) => ({ id })) }) as CashDay;
  const pages = [day('12-24', 9, 8), day('12-23', 7, 6), day('12-23', 6, 5), day('12-22', 4)];
  expect(joinDays(pages)).toEqual([day('12-24', 9, 8), day('12-23', 7, 6, 5), day('12-22', 4)]);
});
