import { dateText } from '@/resources/base/format';

/** Days are written "2026-12-24". */
function parseDay(day: string) {
  const [year, month, date] = day.split('-').map(Number);
  return { year: year!, month: month! - 1, date: date! };
}

/** The weeks of a day's month, from Sunday on; days of the months beside it fill the first and the last one. */
export function weeksOf(day: string) {
  const { year, month } = parseDay(day);
  const before = new Date(year, month, 1).getDay();
  const days = new Date(year, month + 1, 0).getDate();
  return Array.from({ length: Math.ceil((before + days) / 7) }, (_, week) =>
    Array.from({ length: 7 }, (_, at) => dateText(new Date(year, month, week * 7 + at - before + 1))),
  );
}

/** The same day `months` later, or the last day if that month is too short. */
export function monthsOn(day: string, months: number) {
  const { year, month, date } = parseDay(day);
  const last = new Date(year, month + months + 1, 0);
  return dateText(new Date(last.getFullYear(), last.getMonth(), Math.min(date, last.getDate())));
}
