/*
 * Checks which days a calendar field offers and which sent days it accepts. One table fixes the
 * lower bound from `selectableDays`; the other sends ranges through `readDays`, which takes its
 * bounds from that function and returns null on refusal. `today` is passed in, so no result
 * depends on the clock.
 */
import { expect, test } from 'vitest';
import { selectableDays, readDays } from './formDays';
import type { FieldSettings } from './formField';

const today = '2026-01-30';

test.each<[string, FieldSettings, min: string]>([
  ['some days from now', { is_now: 1, is_today: 'after', after_day: '3' }, '2026-02-02'],
  ['today, whatever comes after', { is_now: '1', is_today: 'today', after_day: 3 }, today],
  ['a day that has passed', { is_now: 0, start_at: '2026-01-01', is_today: 'today' }, '2026-01-01'],
])('a calendar starts with %s', (_, data, min) => expect(selectableDays(data, today).min).toBe(min));

/**
 * Offers 2026-01-30 to 2026-02-10, at most 3 days at once; each row overrides single settings.
 */
const stay = { is_now: 1, is_today: 'today', end_at: '2026-02-10', is_day: 1, day_max: 3 };
const range = (before: unknown, after: unknown) => ({ before, after }) as { before: string; after: string };
// 0 days stands for null. From 01-30 to 02-02 are 4 days: too many, unless `has_kuatian` leaves
// the last uncounted.
test.each<[string, FieldSettings, object, days: number]>([
  ['as many as there may be', {}, range('2026-01-30', '2026-02-01'), 3],
  ['one more', {}, range('2026-01-30', '2026-02-02'), 0],
  ['one more that costs nothing', { has_kuatian: 1 }, range('2026-01-30', '2026-02-02'), 4],
  ['one that costs nothing, alone', { has_kuatian: 1 }, range('2026-01-30', '2026-01-30'), 0],
  ['one', {}, range('2026-01-30', '2026-01-30'), 1],
  ['yesterday', {}, range('2026-01-29', '2026-01-30'), 0],
  ['after the end', {}, range('2026-02-10', '2026-02-11'), 0],
  ['backwards', {}, range('2026-02-02', '2026-02-01'), 0],
  ['no end of days', { is_day: 0, end_at: '' }, range('2026-02-01', '9998-01-01'), 0],
  ['a day that no month has', {}, range('2026-01-30', '2026-01-32'), 0],
  ['no text', {}, range({}, [1]), 0],
])('the days of a calendar field: %s', (_, data, said, days) =>
  expect(readDays({ ...stay, ...data }, said, today)?.data.length ?? 0).toBe(days),
);

test('a single day has a field of its own', () => {
  const data = { ...stay, is_alone: 1, key: 'day' };
  // `data` stays empty for a single day, so counting its entries, as above, wouldn't work here.
  const empty = { before: '', after: '', data: [], s: { key: 'day', is_alone: 1, has_kuatian: undefined } };
  expect(readDays(data, { fulldate: '2026-02-05' }, today)).toEqual({ fulldate: '2026-02-05', ...empty });
  expect(readDays(data, { fulldate: '2026-02-11' }, today)).toBeNull();
});
