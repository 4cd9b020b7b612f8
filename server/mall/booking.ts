/*
 * Prepares the calendar of goods that are booked by day. `formOf` sets its first and last day, and
 * `bookableDays` covers the same span from `calendar_start`, as both use `DAYS_AHEAD`.
 */
import type { GoodsRow } from './goods';
import { dateText } from '@/resources/base/format';
import type { BookableDay, FormGoods } from '@/resources/mall/booking';

const DAYS_AHEAD = 60;

/** How some goods are booked: always from today on. */
export function formOf({ form }: Pick<GoodsRow, 'form'>): FormGoods | undefined {
  if (!form) return;
  const dayIn = (days: number) => {
    const day = new Date();
    day.setDate(day.getDate() + days);
    return dateText(day);
  };
  return { ...JSON.parse(form), calendar_start: dayIn(0), calendar_end: dayIn(DAYS_AHEAD) };
}

/** What each day has and costs: a night before a free day is a fifth dearer. */
export function bookableDays(
  { calendar_start }: FormGoods,
  of: { price: number; member: number; stock: number },
): BookableDay[] {
  // Split by hand, since `new Date('2026-12-24')` means midnight in UTC, which is still the day
  // before in zones west of it.
  const [year, month, date] = calendar_start.split('-').map(Number) as [number, number, number];
  return Array.from({ length: DAYS_AHEAD + 1 }, (_, at) => {
    const day = new Date(year, month - 1, date + at);
    const factor = day.getDay() === 5 || day.getDay() === 6 ? 1.2 : 1;
    // Rounds to whole cents after the surcharge: 9900 cents become "118.80" on a Friday or
    // Saturday.
    const yuan = (cents: number) => (Math.round(cents * factor) / 100).toFixed(2);
    return {
      date: {
        ...{ year: day.getFullYear(), month: day.getMonth() + 1, day: day.getDate() },
        value: dateText(day),
      },
      value: { stock: of.stock, member_price: yuan(of.member), calc_price: yuan(of.price) },
    };
  });
}
