import { dateText } from '../../base/format';
import { addDays } from '../goods/bookedDays';
import type { WeeklyBuyDay } from './weeklyBuyGoods';

/** The days on which goods are delivered. */
export interface Rhythm {
  /** 1: weekly, 2: every two weeks, 3: monthly, 6: on the days in `month`. */
  week_type: 1 | 2 | 3 | 6;
  month: number[];
}

/**
 * The first day after `after` that is one of these days of the month. In shorter months the last day replaces missing
 * ones.
 */
function nextInMonth(days: number[], after: string) {
  const [year, month] = after.split('-').map(Number) as [number, number];
  for (let monthIndex = month - 1; ; monthIndex++) {
    const lastDay = new Date(year, monthIndex + 1, 0).getDate();
    const found = days
      .map((day) => dateText(new Date(year, monthIndex, Math.min(day, lastDay))))
      .sort()
      .find((day) => day > after);
    if (found) return found;
  }
}

/** The first delivery on a chosen weekday or day of the month (`key`), at least two days after `today`. */
export function firstDelivery({ week_type }: Rhythm, key: number, today: string) {
  const soonest = addDays(today, 2);
  // 3 and 6: `key` is a day of the month; 1 and 2: it is a weekday, with 1 for Monday.
  if (week_type > 2) return nextInMonth([key], addDays(soonest, -1));
  const weekday = new Date(`${soonest}T12:00`).getDay();
  return addDays(soonest, (key - weekday + 7) % 7);
}

/** The day of the delivery that follows the one on `day`; `key` is the weekday or day of the month that was chosen. */
export function deliveryAfter({ week_type, month }: Rhythm, key: number, day: string) {
  if (week_type < 3) return addDays(day, 7 * week_type);
  return nextInMonth(week_type === 3 ? [key] : month, day);
}

/** The days of `number` deliveries. */
export function deliveryDays(rhythm: Rhythm, key: number, number: number, first: string) {
  const days = [first];
  while (days.length < number) days.push(deliveryAfter(rhythm, key, days.at(-1)!));
  return days;
}

export const today = () => dateText(new Date());

/** Whether the buyer can postpone a delivery, or undo that: until the day before it. */
export const canPostpone = (day: string) => day > today();

const weekdays = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'];

/** The weekdays or days of the month that a buyer can choose for the first delivery. */
export function daysToChoose(rhythm: Rhythm) {
  const { week_type, month } = rhythm;
  const names =
    week_type < 3
      ? weekdays.map((name, at) => [at + 1, name] as const)
      : (week_type === 3 ? Array.from({ length: 31 }, (_, at) => at + 1) : month).map(
          (day) => [day, `${day}日`] as const,
        );
  return names.map(([week_key, week_val]): WeeklyBuyDay => ({
    week_key,
    week_val,
    least_time: firstDelivery(rhythm, week_key, today()),
  }));
}

export function rhythmText({ week_type, month }: Rhythm) {
  if (week_type < 6) return { 1: '每周一次', 2: '每两周一次', 3: '每月一次' }[week_type as 1 | 2 | 3];
  return month.length > 3 ? `每月${month.length}次` : `每月${month.join('、')}日`;
}
