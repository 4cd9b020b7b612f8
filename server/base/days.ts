import { dateText, timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/** The time `days` ago, as records store it: "2026-12-24 08:05:00" */
export const daysAgo = (days: number) => timeChange(Date.now() - days * DAY);

/** The date `days` after today; before today if `days` is negative: "2026-12-24" */
export const dayIn = (days: number) => dateText(new Date(Date.now() + days * DAY));
