import { dateText } from '../../base/format';
import { addDays } from '../goods/bookedDays';
import { MAX_NAMED_DAYS, SEVERAL_PER_MONTH, type WeeklyBuyDay } from './weeklyBuyGoods';

// The delivery days of goods that are delivered several times.

/** How often goods are delivered. */
export interface Rhythm {
  /** 1: weekly, 2: every two weeks, 3: monthly, 6: on several days of the month, which are in `month`. */
  week_type: 1 | 2 | 3 | 6;
  month: number[];
}
const MONTHLY = 3;

// The buyer chooses the day of the first delivery, which is `chosenDay` below: for deliveries every week or two a
// weekday (1 is Monday), for all others a day of the month.
const isByWeekday = ({ week_type }: Pick<Rhythm, 'week_type'>) => week_type < MONTHLY;

/**
 * The first date after `after` that falls on one of these days of the month. In a month without that day, its last day
 * counts.
 */
function nextInMonth(days: number[], after: string) {
  const [year, month] = after.split('-').map(Number) as [number, number];
  for (let monthIndex = month - 1; ; monthIndex++) {
    const lastDay = new Date(year, monthIndex + 1, 0).getDate();
    const nextDate = days
      .map((day) => dateText(new Date(year, monthIndex, Math.min(day, lastDay))))
      .sort()
      .find((date) => date > after);
    if (nextDate) return nextDate;
  }
}

/** The date of the first delivery on the chosen day, at least two days after the order's date. */
export function firstDelivery(rhythm: Rhythm, chosenDay: number, orderDate: string) {
  const soonest = addDays(orderDate, 2);
  if (!isByWeekday(rhythm)) return nextInMonth([chosenDay], addDays(soonest, -1));
  const weekday = new Date(`${soonest}T12:00`).getDay();
  return addDays(soonest, (chosenDay - weekday + 7) % 7);
}

/** The date of the delivery that follows the one on the date `previous`. */
export function deliveryAfter(rhythm: Rhythm, chosenDay: number, previous: string) {
  const { week_type, month } = rhythm;
  // 1 and 2 are also the number of weeks between two deliveries.
  if (isByWeekday(rhythm)) return addDays(previous, 7 * week_type);
  return nextInMonth(week_type === MONTHLY ? [chosenDay] : month, previous);
}

/** The dates of `number` deliveries, of which the first is on `first`. */
export function deliveryDays(rhythm: Rhythm, chosenDay: number, number: number, first: string) {
  const dates = [first];
  while (dates.length < number) dates.push(deliveryAfter(rhythm, chosenDay, dates.at(-1)!));
  return dates;
}

export const today = () => dateText(new Date());

/** Whether the buyer can postpone the delivery on this date, or undo that: until the day before it. */
export const canPostpone = (date: string) => date > today();

const weekdays = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'];

/**
 * The weekdays or days of the month that a buyer can choose for the first delivery: each as a number (`week_key`) and
 * in words, with the date of that delivery (`least_time`).
 */
export function daysToChoose(rhythm: Rhythm) {
  const { week_type, month } = rhythm;
  const daysOfMonth = week_type === MONTHLY ? Array.from({ length: 31 }, (_, index) => index + 1) : month;
  const choices = isByWeekday(rhythm)
    ? weekdays.map((name, index) => [index + 1, name] as const)
    : daysOfMonth.map((day) => [day, `${day}日`] as const);
  return choices.map(([week_key, week_val]): WeeklyBuyDay => ({
    week_key,
    week_val,
    least_time: firstDelivery(rhythm, week_key, today()),
  }));
}

/** The rhythm in words: "每周一次", "每月5、20日" */
export function rhythmText({ week_type, month }: Rhythm) {
  if (week_type !== SEVERAL_PER_MONTH) return { 1: '每周一次', 2: '每两周一次', 3: '每月一次' }[week_type];
  return month.length > MAX_NAMED_DAYS ? `每月${month.length}次` : `每月${month.join('、')}日`;
}
