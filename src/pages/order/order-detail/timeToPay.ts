import { splitDuration } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/** The time left to pay an order: "00小时29分08秒". For more than a day it has days, but no seconds: "1天01小时01分". */
export function timeToPay(milliseconds: number) {
  // Less than a second above one day is still "24小时00分00秒".
  const isMoreThanDay = milliseconds >= DAY + 1000;
  const hoursIncludeDays = !isMoreThanDay;
  const { days, parts } = splitDuration(milliseconds, hoursIncludeDays);
  const [hours, minutes, seconds] = parts;
  return `${isMoreThanDay ? `${days}天` : ''}${hours}小时${minutes}分${isMoreThanDay ? '' : `${seconds}秒`}`;
}
