import { addDays, datesBetween, whyNotDays, type DayRules } from '../goods/bookedDays';
import type { CalendarValue, FieldSettings } from './formField';

// The calendar fields of forms: the user chooses a single day, or several days in a row.

/** The maximum number of days, if a field's settings have none. */
const MAX_DAYS = 366;

/**
 * The rules of a calendar field for choosing days, in the format that goods have. `is_alone` 1: a single day, 0:
 * several in a row; `has_kuatian` 1: the last of several days is the day of departure, which doesn't count; `is_day` 1:
 * at most `day_max` days. `place_unit` is the word after a number of days: "3天".
 */
export const dayRules = (data: FieldSettings): DayRules => ({
  is_alone: Number(data.is_alone) ? 1 : 0,
  has_kuatian: Number(data.has_kuatian) ? 1 : 0,
  place_unit: String(data.place_unit || '天'),
  // There is always a maximum: `MAX_DAYS`, if the field has none.
  is_day: 1,
  day_max: (Number(data.is_day) && Number(data.day_max)) || MAX_DAYS,
});

/**
 * The days that can be chosen on `today`: from `min` to `max`. With `is_now` 1 the first day is today (`is_today`
 * "today"), or `after_day` days after today. With `is_now` 0 it is `start_at`. The last day is always `end_at`.
 */
export function selectableDays(data: FieldSettings, today: string) {
  const { is_now, is_today, after_day, start_at, end_at } = data;
  const soonest = is_today === 'today' ? today : addDays(today, Number(after_day) || 0);
  const min = Number(is_now) === 1 ? soonest : String(start_at ?? '');
  // Later than any date: there is no last day.
  const max = String(end_at || '9999');
  return { min, max, has: (day: string) => day >= min && day <= max };
}

/**
 * Whether enough days are chosen: if the last one is the day of departure, which doesn't count, there must be one
 * before it.
 */
export const areEnoughDays = ({ is_alone, has_kuatian }: DayRules, days: string[]) =>
  days.length > (is_alone ? 0 : has_kuatian);

/**
 * The value of a calendar field with these days chosen, as forms send it. `fulldate` is a single day; `before` and
 * `after` are the first and the last of several. `s` repeats settings of the field.
 */
export function calendarValue(data: FieldSettings, days: string[]): CalendarValue {
  const { key, is_alone, has_kuatian } = data;
  const s = { key, is_alone, has_kuatian } as CalendarValue['s'];
  return dayRules(data).is_alone
    ? { fulldate: days[0]!, before: '', after: '', data: [], s }
    : { fulldate: '', before: days[0]!, after: days.at(-1)!, data: days, s };
}

/** The days chosen in a calendar field. */
export const chosenDays = (value?: CalendarValue | null) =>
  value ? (value.fulldate ? [value.fulldate] : (value.data as string[])) : [];

/** Whether a value is an existing date: "2026-02-30" isn't. */
export const isDay = (text: unknown): text is string =>
  typeof text === 'string' && /^\d{4}-\d\d-\d\d$/.test(text) && addDays(text, 0) === text;

/** Checks the days that were sent for a calendar field. Returns the field's value, or null if they can't be chosen. */
export function readDays(data: FieldSettings, value: Partial<CalendarValue>, today: string) {
  const rules = dayRules(data);
  const [first, last] = rules.is_alone ? [value.fulldate, value.fulldate] : [value.before, value.after];
  // The limit of `MAX_DAYS` comes first: `datesBetween` would list all days of any period.
  if (!isDay(first) || !isDay(last) || first > last || last > addDays(first, MAX_DAYS)) return null;
  const days = datesBetween(first, last);
  const isOffered = areEnoughDays(rules, days) && !whyNotDays(rules, selectableDays(data, today), days);
  return isOffered ? calendarValue(data, days) : null;
}
