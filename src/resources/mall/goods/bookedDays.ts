import { centsOf, centsText, dateOf, dateText } from '../../base/format';

/** How goods are booked: for one day, or for several days in a row. Days are written "2026-12-24". */
export interface FormGoods {
  /** "calendar" for goods that are booked; all others are bought without days. */
  form_mode_type: string;
  /** 1: users book a single day, 0: several days in a row. */
  is_alone: 0 | 1;
  /** 1: the last of several days is the day of departure, which is free of charge, and isn't counted. */
  has_kuatian: 0 | 1;
  /** The unit for the number of days: "晚" */
  place_unit: string;
  /** The first and the last day that can be booked. */
  calendar_start: string;
  calendar_end: string;
  /**
   * The earliest day for a booking. "none": `calendar_start`, even if that is past; "today": today; "after": `after_day`
   * days after today.
   */
  is_today: 'none' | 'today' | 'after';
  after_day: number;
  /** 1: at most `day_max` days in a row. */
  is_day: 0 | 1;
  day_max: number;
  /** 1: the buyer has to fill in a form first. */
  customization_status: 0 | 1;
}

/** The rules for choosing days, for goods and in forms. */
export type DayRules = Pick<FormGoods, 'is_alone' | 'has_kuatian' | 'place_unit' | 'is_day' | 'day_max'>;

/** A day that can be booked, with its stock and prices; this user pays `calc_price`. */
export interface BookableDay {
  /** `value` is the whole date: "2026-12-24" */
  date: { year: number; month: number; day: number; value: string };
  value: { stock: number; member_price: string; calc_price: string };
}

/** The price of each day, by the date. */
export type PricedDays = Record<string, string | number>[];

/** The chosen days, as orders send them. */
interface BookedDays {
  /** The first and the last day. */
  before: string;
  after: string;
  data: PricedDays;
}

/** The booked days in an order: servers send them in one of these formats. */
export type BookedFor = { day?: string; data?: PricedDays } | BookedDays | PricedDays | string | null;

/** The booked days as a text: "2026-12-24", or "2026-12-24 至 2026-12-27"; empty for orders without any. */
export function bookedText(booked: BookedFor = null) {
  // The formats differ, but each one contains the dates: so these are searched in the record's text.
  const days =
    JSON.stringify(booked)
      .match(/\d{4}-\d\d-\d\d/g)
      ?.toSorted() ?? [];
  const [first, last] = [days[0], days.at(-1)];
  if (first && last) return first === last ? first : `${first} 至 ${last}`;
  // A text without a date is shown as it is.
  if (typeof booked === 'string') return booked;
  return (booked && 'day' in booked && booked.day) || '';
}

/** The date that lies `days` days after `day`. */
export function addDays(day: string, days: number) {
  const date = dateOf(day);
  date.setDate(date.getDate() + days);
  return dateText(date);
}

/** All dates from the first to the last. */
export function datesBetween(first: string, last: string) {
  const days = [first];
  while (days.at(-1)! < last) days.push(addDays(days.at(-1)!, 1));
  return days;
}

/** The first day that can be booked if the user looks at the goods on `today`. */
export function firstDay({ is_today, after_day, calendar_start }: FormGoods, today: string) {
  if (is_today === 'none') return calendar_start;
  const soonest = is_today === 'after' ? addDays(today, after_day) : today;
  return soonest > calendar_start ? soonest : calendar_start;
}

/** The days on which a variant of the goods is available, by their dates. */
export function findAvailableDays(form: FormGoods, days: BookableDay[] = [], today: string) {
  const first = firstDay(form, today);
  const available = days.filter(
    ({ date, value }) => date.value >= first && date.value <= form.calendar_end && value.stock > 0,
  );
  return new Map(available.map(({ date, value }) => [date.value, value]));
}
export type AvailableDays = ReturnType<typeof findAvailableDays>;

/**
 * The chosen days after a tap on a day. If several days can be booked, the first tap chooses the first day, and the
 * second tap the last. Instead, a second tap on the first day clears the choice, and a tap on an earlier day makes that
 * the first. A third tap starts a new choice.
 */
export function daysAfterTap({ is_alone }: DayRules, chosen: string[], tapped: string) {
  const [first] = chosen;
  if (is_alone || !first || chosen.length > 1 || tapped < first) return [tapped];
  if (tapped === first) return [];
  return datesBetween(first, tapped);
}

/** The number of booked days as a text: "3晚" */
export const countText = ({ has_kuatian, is_alone, place_unit }: DayRules, days: string[]) =>
  `${days.length - (is_alone ? 0 : has_kuatian)}${place_unit}`;

/**
 * The error message if these days can't be booked. All of them have to be available, also the day of departure, which is
 * free of charge.
 */
export function whyNotDays(form: DayRules, availableDays: { has: (day: string) => boolean }, days: string[]) {
  if (days.some((day) => !availableDays.has(day))) return '请选择连续可用日期';
  // The day of departure is chosen in addition to the days that are counted.
  const maxChosen = form.day_max + (form.is_alone ? 0 : form.has_kuatian);
  if (form.is_day && days.length > maxChosen) return `最多可预约${form.day_max}${form.place_unit}`;
}

/** The price and stock for the chosen days; undefined until they are complete. */
export function bookingOf(form: FormGoods, availableDays: AvailableDays, days: string[]) {
  if (days.length < (form.is_alone ? 1 : 2) || whyNotDays(form, availableDays, days)) return;
  const isDeparture = (index: number) => !form.is_alone && form.has_kuatian && index === days.length - 1;
  const values = days.map((day) => availableDays.get(day)!);
  const prices = values.map(({ calc_price }, index) => (isDeparture(index) ? 0 : calc_price));
  const cents = prices.reduce<number>((sum, price) => sum + centsOf(price), 0);
  const date: BookedDays = {
    before: days[0]!,
    after: days.at(-1)!,
    data: days.map((day, index) => ({ [day]: prices[index]! })),
  };
  return { date, price: centsText(cents), stock: Math.min(...values.map(({ stock }) => stock)) };
}

// The rest of this file is for the goods of the local servers.

/** How many days ahead a booking is possible. */
export const DAYS_AHEAD = 60;

/** The factor by which a day's price is multiplied: Fridays and Saturdays cost more. */
export const dayFactor = (day: Date) => (day.getDay() === 5 || day.getDay() === 6 ? 1.2 : 1);
