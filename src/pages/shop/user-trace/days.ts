import { dateText } from '@/resources/base/format';

/** What stands above a day's goods: "今日", "9月5日", and in full once its year is over. */
export function dayName(day: string, today = dateText(new Date())) {
  if (day === today) return '今日';
  const [year, month, date] = day.split('-');
  return year === today.slice(0, 4) ? `${Number(month)}月${Number(date)}日` : `${year}年${month}月${date}日`;
}
