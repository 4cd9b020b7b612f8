/*
 * Checks the price of a form in whole cents, the days and the stock behind it, time slots, and
 * formulas. The tests for prices, days and stock share one `button` and spread their own settings
 * over a copy, so their order doesn't matter. Small helpers build the periods and the formula
 * parts from a short notation.
 */
import { expect, test } from 'vitest';
import {
  amountText,
  daysIn,
  formCents,
  isFull,
  isStockKnown,
  parseTypedPrice,
  stockOf,
  multiplyPrice,
  type FormButton,
} from './formPrice';
import { evaluate } from './formula';
import { timeSlots } from './timeSlots';

/**
 * `pay_price_list` can be left out because "alone" makes the functions use the button's own price
 * and stock.
 */
const button = {
  is_pay: 1,
  pay_status: 'alone',
  pay_price: 50,
  user_member_price: '50',
  pay_update: 1,
  has_calendar: 1,
  calendar_key: 'days',
  has_stock: 1,
  has_limit_stock_num: 0,
  stock_num: 0,
} as unknown as FormButton;

// "12.345" becomes 12345 thousandths: times 2 and 100, divided by 1000, that is 2469 cents.
test.each([
  ['0.1', 3, 30],
  ['19.9', 3, 59_70],
  ['12.345', 2, 24_69],
  ['', 3, 0],
  [50, 4, 200_00],
])('%s times %s', (price, factor, cents) => expect(multiplyPrice(price, factor)).toBe(cents));

test('the price depends on the quantity, the days and the entered price', () => {
  const wanted = { choice: 0, pieces: 2, days: ['2026-12-24', '2026-12-25'] };
  // 50 yuan for 2 pieces on 2 days: 50 * 4 = 200 yuan. An entered price replaces the 50 only while
  // `pay_update` is on.
  expect(formCents(button, wanted)).toBe(200_00);
  expect(formCents(button, { ...wanted, changed: 12.34 })).toBe(49_36);
  expect(formCents({ ...button, pay_update: 0 }, { ...wanted, changed: 0.01 })).toBe(200_00);
  expect([amountText(200_00), amountText(30), amountText(0)]).toEqual(['￥200', '￥0.3', '免费']);
  // Points after the first are dropped, so "1..2.3" is read as 1.23; a sign or a letter makes the
  // whole text 0.
  expect(['.5', '12.345', '1..2.3', '１０', '10000000', '-5', '1e3'].map(parseTypedPrice)).toEqual([
    0.5, 12.34, 1.23, 10, 9999999, 0, 0,
  ]);
});

test.each([
  ['a range', { has_kuatian: 0 }, 3],
  ['a range whose last day isn’t counted', { has_kuatian: 1 }, 2],
  ['a single day', { is_alone: 1 }, 0],
  ['the range of another field', { key: 'other' }, 0],
])('%s counts its days', (_, s, days) => {
  // Only the length of `data` counts here, so plain numbers do for the three days.
  const value = {
    before: '2026-12-24',
    after: '2026-12-26',
    fulldate: '',
    data: [1, 2, 3],
    s: { key: 'days', is_alone: 0, ...s },
  };
  expect(daysIn(button, [{ key: 'calendar', label: '', value }])).toHaveLength(days);
});

test('the stock is known at once, unless it depends on days that aren’t chosen yet', () => {
  const option = { title: '单人桌', pay_price: 20, user_member_price: 20, stock_num: 3, key: 'a' };
  const known = (more: object, days: string[] = []) =>
    isStockKnown({ ...button, pay_status: 'much', pay_price_list: [{ ...option, ...more }] }, 0, days);
  const left_on = { '2026-12-24': 1 };
  // With `left_on` the stock differs by day, so the 3 of `stock_num` isn't final until a day is
  // chosen.
  expect([known({}), known({ left_on }), known({ left_on }, ['2026-12-24'])]).toEqual([true, false, true]);
});

test('without a choice of quantity there is no limit', () => {
  const sold = (more: object) => {
    const now = { ...button, ...more };
    return [stockOf(now, 0), isFull(now, '2026-12-24')];
  };
  // The last case has no `stock_num`: the check for a limit has to come first, or the minimum
  // would be NaN and the day would seem full.
  expect([sold({}), sold({ has_stock: 0 }), sold({ has_stock: '0', stock_num: undefined })]).toEqual([
    [0, true],
    [Infinity, false],
    [Infinity, false],
  ]);
});

const slots = (show_type: string, limit_time: number, ...periods: [string, string][]) =>
  timeSlots({ show_type, limit_time, start_list: periods.map((time) => ({ time })) }).join();
// Overlapping periods give no time twice, and a last period is cut at the end: "10:00 - 10:15".
test.each([
  [slots('alone', 120, ['09:00', '13:00']), '09:00,11:00,13:00'],
  [slots('alone', 30, ['09:00', '10:00'], ['09:30', '11:00']), '09:00,09:30,10:00,10:30,11:00'],
  [slots('', 30, ['09:00', '10:15']), '09:00 - 09:30,09:30 - 10:00,10:00 - 10:15'],
  [slots('alone', 0, ['09:00', '09:02']), '09:00,09:01,09:02'],
])('%s', (made, wanted) => expect(made).toBe(wanted));

/** Parses a formula such as "( a + 2 ) * price". */
const formula = (text: string) =>
  text
    .split(' ')
    .map((label) =>
      /^[-+*/()]$/.test(label)
        ? { type: 'operation', label }
        : { type: 'value', label, ...(/^\d/.test(label) ? { value: label } : { key: label }) },
    );
// "a 2" fails because a token is left after the sum, "( a + 2" because the closing bracket is
// missing.
test.each<[string, number | undefined]>([
  ['a + 2 * price', 43],
  ['( a + 2 ) * price', 100],
  ['- a + 10 / 4', -0.5],
  ['a / 0', undefined],
  ['a * nothing', undefined],
  ['( a + 2', undefined],
  ['a 2', undefined],
])('%s', (text, result) => expect(evaluate(formula(text), (key) => ({ a: 3, price: 20 })[key])).toBe(result));
