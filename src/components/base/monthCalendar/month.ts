import { dateText } from '@/resources/base/format';

/** Splits a day, such as "2026-12-24", into numbers. As for `Date`, the months begin with 0. */
function parseDay(day: string) {
  const [year, month, date] = day.split('-').map(Number);
  return { year: year!, month: month! - 1, date: date! };
}

/** The weeks of a day's month, from Sunday on. Days of the months before and after fill the first and the last week. */
export function weeksOf(day: string) {
  const { year, month } = parseDay(day);
  // The weekday of the month's first day, 0 for Sunday, is also the number of days before it in the first week.
  const daysBefore = new Date(year, month, 1).getDay();
  // The number of days in the month: day 0 of the next month is the last day of this one.
  const days = new Date(year, month + 1, 0).getDate();
  return Array.from({ length: Math.ceil((daysBefore + days) / 7) }, (_, week) =>
    Array.from({ length: 7 }, (_, weekday) =>
      dateText(new Date(year, month, week * 7 + weekday - daysBefore + 1)),
    ),
  );
}

/** Adds months to a day; negative ones go back. If the new month has no such day, returns its last day. */
export function addMonths(day: string, months: number) {
  const { year, month, date } = parseDay(day);
  const lastDay = new Date(year, month + months + 1, 0);
  return dateText(new Date(lastDay.getFullYear(), lastDay.getMonth(), Math.min(date, lastDay.getDate())));
}
