import { centsOf, centsText, dateOf, dateText } from '../../base/format';

/** Goods that are booked: for one day, or for some days in a row. Days are written "2026-12-24". */
export interface FormGoods {
  /** Anything but "calendar" is bought without days. */
  form_mode_type: string;
  /** 1: one day. 0: some days in a row. */
  is_alone: 0 | 1;
  /** 1: the last day is the one of leaving, which costs nothing and isn't counted. */
  has_kuatian: 0 | 1;
  /** Follows the number of days: "晚" */
  place_unit: string;
  /** The first and the last day that there is. */
  calendar_start: string;
  calendar_end: string;
  /** From when on one can book: from the first day, from today, or some days after it. */
  is_today: 'none' | 'today' | 'after';
  after_day: number;
  /** 1: no more days in a row than `day_max`. */
  is_day: 0 | 1;
  day_max: number;
  /** 1: a form has to be filled in first. */
  customization_status: 0 | 1;
}

/** How days are chosen, of goods and on forms. */
export type DayRules = Pick<FormGoods, 'is_alone' | 'has_kuatian' | 'place_unit' | 'is_day' | 'day_max'>;

/** A day on which something can be booked. */
export interface BookableDay {
  date: { year: number; month: number; day: number; value: string };
  value: { stock: number; member_price: string; calc_price: string };
}

/** Each day, and what it costs. */
export type PricedDays = Record<string, string | number>[];

/** The chosen days, as orders send them. */
interface BookedDays {
  before: string;
  after: string;
  data: PricedDays;
}

/** For which days something is booked, as orders tell it: in words, by each day, or as they were sent. */
export type BookedFor = { day?: string; data?: PricedDays } | BookedDays | PricedDays | string | null;

/** "2026-12-24", or "2026-12-24 至 2026-12-27"; empty for what isn't booked. */
export function bookedText(told: BookedFor = null) {
  const days =
    JSON.stringify(told)
      .match(/\d{4}-\d\d-\d\d/g)
      ?.toSorted() ?? [];
  const [first, last] = [days[0], days.at(-1)];
  if (first && last) return first === last ? first : `${first} 至 ${last}`;
  if (typeof told === 'string') return told;
  return (told && 'day' in told && told.day) || '';
}

/** The day so many days after another. */
export function dayOn(day: string, days: number) {
  const date = dateOf(day);
  date.setDate(date.getDate() + days);
  return dateText(date);
}

/** All days from one to another. */
export function daysFrom(first: string, last: string) {
  const days = [first];
  while (days.at(-1)! < last) days.push(dayOn(days.at(-1)!, 1));
  return days;
}

/** The first day that somebody can book who looks at the goods on `today`. */
export function firstDay({ is_today, after_day, calendar_start }: FormGoods, today: string) {
  if (is_today === 'none') return calendar_start;
  const soonest = is_today === 'after' ? dayOn(today, after_day) : today;
  return soonest > calendar_start ? soonest : calendar_start;
}

/** The days on which one kind of the goods can still be had, by their dates. */
export function openDays(form: FormGoods, days: BookableDay[] = [], today: string) {
  const first = firstDay(form, today);
  const open = days.filter(
    ({ date, value }) => date.value >= first && date.value <= form.calendar_end && value.stock > 0,
  );
  return new Map(open.map(({ date, value }) => [date.value, value]));
}
export type OpenDays = ReturnType<typeof openDays>;

/** The chosen days once another one is tapped. Days in a row begin with the first tap and end with the second. */
export function daysAfter({ is_alone }: DayRules, chosen: string[], tapped: string) {
  const [first] = chosen;
  if (is_alone || !first || chosen.length > 1 || tapped < first) return [tapped];
  if (tapped === first) return [];
  return daysFrom(first, tapped);
}

/** How many of the chosen days count: "3晚" */
export const countText = ({ has_kuatian, is_alone, place_unit }: DayRules, days: string[]) =>
  `${days.length - (is_alone ? 0 : has_kuatian)}${place_unit}`;

/** Why these days can't be booked, in words for the person; nothing when they can. */
export function whyNotDays(form: DayRules, open: { has: (day: string) => boolean }, days: string[]) {
  if (days.some((day) => !open.has(day))) return '请选择连续可用日期';
  const most = form.day_max + (form.is_alone ? 0 : form.has_kuatian);
  if (form.is_day && days.length > most) return `最多可预约${form.day_max}${form.place_unit}`;
}

/** What the chosen days cost together, and how often they can all be had; nothing until they are complete. */
export function bookingOf(form: FormGoods, open: OpenDays, days: string[]) {
  if (days.length < (form.is_alone ? 1 : 2) || whyNotDays(form, open, days)) return;
  const isFree = (at: number) => !form.is_alone && form.has_kuatian && at === days.length - 1;
  const values = days.map((day) => open.get(day)!);
  const prices = values.map(({ calc_price }, at) => (isFree(at) ? 0 : calc_price));
  const cents = prices.reduce<number>((sum, price) => sum + centsOf(price), 0);
  const date: BookedDays = {
    before: days[0]!,
    after: days.at(-1)!,
    data: days.map((day, at) => ({ [day]: prices[at]! })),
  };
  return { date, price: centsText(cents), stock: Math.min(...values.map(({ stock }) => stock)) };
}

/** How far ahead one can book, in days. */
export const DAYS_AHEAD = 60;

/** A night before a free day is dearer than others. */
export const dayFactor = (day: Date) => (day.getDay() === 5 || day.getDay() === 6 ? 1.2 : 1);
