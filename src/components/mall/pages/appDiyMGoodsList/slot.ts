import { timeChange, timeOf } from '@/resources/base/format';
import type { SaleModule } from '@/resources/mall/pages/template';

/**
 * When a sale is running, or will run next. Sales by the hour have a slot (`open_date`, `open_time`, `date_time`), all
 * others an `activity` or `next_activity`.
 */
type SaleTimes = Pick<SaleModule, 'activity' | 'next_activity' | 'open_date' | 'open_time' | 'date_time'>;

/** The text about the time of a sale, and until when its countdown runs, if it has one. */
export function slotOf(times: SaleTimes, now: number): { text: string; until?: number } {
  const { activity, next_activity, open_date, open_time, date_time } = times;
  if (activity) return { text: '距结束', until: timeOf(activity.end_at) };
  if (next_activity) return { text: '距开始', until: timeOf(next_activity.start_at) };
  if (!open_date) return { text: '' };
  // Sales by the hour: `open_time` is the hour in which the slot starts.
  const slotName = `${open_time}点场`;
  const [today, clock] = timeChange(now).split(' ');
  const currentHour = parseInt(clock!);
  if (open_date !== today) return { text: `预告 ${open_date} ${slotName}` };
  if (open_time !== currentHour) return { text: `预告 ${slotName}` };
  // `date_time` is the end of the slot, as a Unix time in seconds.
  return { text: slotName, until: (date_time ?? 0) * 1000 };
}
