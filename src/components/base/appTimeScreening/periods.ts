import { dateText } from '@/resources/base/format';

/**
 * The periods by which lists of orders can be filtered: all orders, those of today, yesterday or the last 7 days, and a
 * period whose first and last day the user picks.
 */
export const periods = ['汇总', '今日', '昨日', '7日', '自定义'];
/** The position of "自定义" in `periods`: the user picks the first and the last day. */
export const CUSTOM_PERIOD = 4;

export interface Period {
  /** Position in `periods`. */
  time: number;
  /** Begin and end, such as "2026-12-24 00:00"; both are empty if all orders are shown. */
  date_start: string;
  date_end: string;
}

function daysAgo(days: number) {
  const day = new Date();
  day.setDate(day.getDate() - days);
  return dateText(day);
}

/**
 * The period at the position `time` in `periods`, with its begin and end as of today. Not for `CUSTOM_PERIOD`, which
 * only the user can set.
 */
export function periodOf(time: number): Period {
  // The first and the last day, counted back from today.
  const days = { 1: [0, 0], 2: [1, 1], 3: [6, 0] }[time];
  if (!days) return { time, date_start: '', date_end: '' };
  return { time, date_start: `${daysAgo(days[0]!)} 00:00`, date_end: `${daysAgo(days[1]!)} 23:59` };
}
