import { dateText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/** The time `days` days ago, and the date `days` days from now, as records store them. */
export const daysAgo = (days: number) => timeChange(Date.now() - days * DAY);
export const dayIn = (days: number) => dateText(new Date(Date.now() + days * DAY));
