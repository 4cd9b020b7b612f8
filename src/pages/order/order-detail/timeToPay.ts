import { splitDuration } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/** The time left to pay an order: "00小时29分08秒". For more than a day, it leaves out the seconds: "1天01小时01分" */
export function timeToPay(milliseconds: number) {
  const isLong = milliseconds >= DAY + 1000;
  const { days, parts } = splitDuration(milliseconds, !isLong);
  const [hours, minutes, seconds] = parts;
  return `${isLong ? `${days}天` : ''}${hours}小时${minutes}分${isLong ? '' : `${seconds}秒`}`;
}
