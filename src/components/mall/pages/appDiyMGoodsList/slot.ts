import { timeChange, timeOf } from '@/resources/base/format';
import type { SaleModule } from '@/resources/mall/pages/template';

type Times = Pick<SaleModule, 'activity' | 'next_activity' | 'open_date' | 'open_time' | 'date_time'>;

/** The text about the time of a sale, and until when its countdown runs, if it has one. */
export function slotOf(times: Times, now: number): { text: string; until?: number } {
  const { activity, next_activity, open_date, open_time, date_time } = times;
  if (activity) return { text: '距结束', until: timeOf(activity.end_at) };
  if (next_activity) return { text: '距开始', until: timeOf(next_activity.start_at) };
  if (!open_date) return { text: '' };
  const hour = `${open_time}点场`;
  const [today, clock] = timeChange(now).split(' ');
  if (open_date !== today) return { text: `预告 ${open_date} ${hour}` };
  if (open_time !== parseInt(clock!)) return { text: `预告 ${hour}` };
  return { text: hour, until: (date_time ?? 0) * 1000 };
}
