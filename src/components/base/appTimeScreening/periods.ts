import { dateText } from '@/resources/base/format';

/** The periods by which lists of orders are filtered; for the last one, the user picks both limits. */
export const periods = ['汇总', '今日', '昨日', '7日', '自定义'];
export const CUSTOM_PERIOD = 4;

export interface Period {
  /** Position in `periods`. */
  time: number;
  /** "2026-12-24 00:00"; both are empty if there is no limit. */
  date_start: string;
  date_end: string;
}

function daysAgo(days: number) {
  const day = new Date();
  day.setDate(day.getDate() - days);
  return dateText(day);
}

/** The limits of a named period today. */
export function periodOf(time: number): Period {
  const days = { 1: [0, 0], 2: [1, 1], 3: [6, 0] }[time];
  if (!days) return { time, date_start: '', date_end: '' };
  return { time, date_start: `${daysAgo(days[0]!)} 00:00`, date_end: `${daysAgo(days[1]!)} 23:59` };
}
