import { dateText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/** A moment some days ago, and a day some days from now, as records write them. */
export const daysAgo = (days: number) => timeChange(Date.now() - days * DAY);
export const dayIn = (days: number) => dateText(new Date(Date.now() + days * DAY));
