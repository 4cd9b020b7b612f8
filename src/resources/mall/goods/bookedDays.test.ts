/*
 * Checks the rules for booking days, from the first possible day to the text in an order. Most
 * cases share `form`, which books nights with a free day of departure, and `open`, the days
 * available in it. `tap` builds choices as a user would, so `daysAfterTap` also feeds the checks
 * of price, stock and messages.
 */
import { expect, test } from 'vitest';
import {
  bookedText,
  bookingOf,
  countText,
  daysAfterTap,
  firstDay,
  findAvailableDays,
  whyNotDays,
  type BookedFor,
  type FormGoods,
} from './bookedDays';

const form: FormGoods = {
  form_mode_type: 'calendar',
  is_alone: 0,
  has_kuatian: 1,
  place_unit: '晚',
  customization_status: 0,
  calendar_start: '2026-12-20',
  calendar_end: '2027-01-31',
  is_today: 'today',
  after_day: 0,
  is_day: 1,
  day_max: 4,
};
const day = (value: string, stock: number, calc_price: string) => {
  const [year, month, day] = value.split('-').map(Number) as [number, number, number];
  return { date: { year, month, day, value }, value: { stock, calc_price, member_price: calc_price } };
};
/**
 * Seen on 2026-12-23, so 12-22 is past; 12-29 has no stock, and 02-01 lies after `calendar_end`.
 */
const open = findAvailableDays(
  form,
  [
    day('2026-12-22', 9, '90.00'),
    day('2026-12-29', 0, '90.00'),
    day('2026-12-30', 3, '100.10'),
    day('2026-12-31', 2, '120.20'),
    day('2027-01-01', 5, '120.25'),
    day('2027-01-02', 4, '130.00'),
    day('2027-01-03', 4, '90.00'),
    day('2027-01-04', 4, '90.00'),
    day('2027-02-01', 9, '90.00'),
  ],
  '2026-12-23',
);
/**
 * Each tap gets the choice that the previous one left, starting from none.
 */
const tap = (...days: string[]) =>
  days.reduce<string[]>((chosen, one) => daysAfterTap(form, chosen, one), []);

// The later of the rule's day and `calendar_start` wins, except with "none", which ignores today.
test.each([
  ['none', 0, '2026-12-24', '2026-12-20'],
  ['today', 0, '2026-12-24', '2026-12-24'],
  ['today', 0, '2026-12-01', '2026-12-20'],
  ['after', 3, '2026-12-30', '2027-01-02'],
  ['after', 3, '2026-12-10', '2026-12-20'],
] as const)(
  'with the rule "%s" and %i days, seen on %s, the first day is %s',
  (is_today, after_day, today, first) =>
    expect(firstDay({ ...form, is_today, after_day }, today)).toBe(first),
);

test('days that are past, sold out or after the end can’t be booked', () =>
  expect([...open.keys()]).toEqual([
    '2026-12-30',
    '2026-12-31',
    '2027-01-01',
    '2027-01-02',
    '2027-01-03',
    '2027-01-04',
  ]));

test('three nights across a month’s end cost three days, and the day of departure is free', () => {
  const days = tap('2026-12-30', '2027-01-02');
  expect(countText(form, days)).toBe('3晚');
  // 100.10 + 120.20 + 120.25 = 340.55. The stock is the smallest of 3, 2, 5 and 4; the day of
  // departure counts here, although it is free.
  expect(bookingOf(form, open, days)).toEqual({
    price: '340.55',
    stock: 2,
    date: {
      before: '2026-12-30',
      after: '2027-01-02',
      data: [
        { '2026-12-30': '100.10' },
        { '2026-12-31': '120.20' },
        { '2027-01-01': '120.25' },
        { '2027-01-02': 0 },
      ],
    },
  });
  // Without a day of departure the last day's 130.00 is charged too.
  expect(bookingOf({ ...form, has_kuatian: 0 }, open, days)?.price).toBe('470.55');
});

test('taps start, complete and cancel a range', () => {
  expect(tap('2026-12-30')).toEqual(['2026-12-30']);
  expect(tap('2026-12-30', '2026-12-30')).toEqual([]);
  expect(tap('2026-12-31', '2026-12-30')).toEqual(['2026-12-30']);
  expect(tap('2026-12-30', '2026-12-31', '2027-01-02')).toEqual(['2027-01-02']);
  // A range needs at least two dates, so a single tap has no price yet.
  expect(bookingOf(form, open, tap('2026-12-30'))).toBeUndefined();
});

test('all days of a range must be available, and not too many', () => {
  // The range includes 12-28, which was never offered, and 12-29, which is sold out.
  expect(whyNotDays(form, open, tap('2026-12-28', '2026-12-30'))).toBe('请选择连续可用日期');
  // Five dates are four nights plus the departure, just within `day_max`; the sixth date below
  // exceeds it.
  expect(whyNotDays(form, open, tap('2026-12-30', '2027-01-03'))).toBeUndefined();
  expect(whyNotDays(form, open, tap('2026-12-30', '2027-01-04'))).toBe('最多可预约4晚');
});

test('a single day has its own price and stock', () => {
  const alone: FormGoods = { ...form, is_alone: 1, has_kuatian: 0, is_day: 0 };
  expect(daysAfterTap(alone, ['2026-12-30'], '2026-12-31')).toEqual(['2026-12-31']);
  expect(bookingOf(alone, open, ['2026-12-31'])).toMatchObject({ price: '120.20', stock: 2 });
});

// `bookedText` sorts all dates that it finds in the record's JSON, and joins the first and last;
// if they are equal, it shows one. Without dates, a text stays as it is, and an empty list gives
// an empty text.
test.each<[string, BookedFor, string]>([
  [
    'in words',
    { day: '2026-12-24 至 2026-12-26', data: [{ '2026-12-24': '99.00' }] },
    '2026-12-24 至 2026-12-26',
  ],
  ['by its day', [{ '2026-12-28': '30.00' }], '2026-12-28'],
  ['by each day', [{ '2026-12-30': 0 }, { '2027-01-02': 0 }], '2026-12-30 至 2027-01-02'],
  ['as they were sent', '{"before":"2026-12-28","after":"2026-12-28","data":[]}', '2026-12-28'],
  ['otherwise', '周六上午', '周六上午'],
  ['not at all', [], ''],
])('the booked days are read from a server that sends them %s', (_, told, text) =>
  expect(bookedText(told)).toBe(text),
);
