import { CLOCK_TOLERANCE, HOUR, MINUTE } from './time';

/**
 * Formats of dates, times and money. Times in texts are China's, wherever the phone is; a `Date` in calendars and
 * pickers is in the phone's time zone.
 */

const twoDigits = (value: number) => String(value).padStart(2, '0');
/** How far China's time is ahead of UTC. */
const CHINA_OFFSET = 8 * HOUR;

/**
 * Reads times that don't depend on a time zone: timestamps in seconds or milliseconds, and texts that name their zone.
 * Answers milliseconds; undefined for all other times.
 */
function momentOf(serverTime: string | number) {
  const text = String(serverTime);
  // Below this number the timestamp is in seconds, as in milliseconds it would be a day before 1974.
  if (/^\d{9,}$/.test(text)) return Number(text) * (Number(text) < 1e11 ? 1000 : 1);
  if (!/^\d{4}-.*T.*(Z|[+-]\d\d:?\d\d)$/.test(text)) return;
  // Some phones can't parse a zone without its colon.
  return Date.parse(text.replace(/(\d\d)(\d\d)$/, '$1:$2'));
}

/**
 * Reads a server's time as a timestamp. `utcOffset` says how far a text without a time zone is ahead of UTC: 0 for the
 * own server, which writes UTC, and `CHINA_OFFSET` for all others.
 */
function parseTime(serverTime: string | number, utcOffset = 0) {
  const moment = momentOf(serverTime);
  if (moment !== undefined) return moment;
  const text = normalizeTime(serverTime);
  const [year, month, day] = text.slice(0, 10).split('-').map(Number);
  const [hours, minutes, seconds] = [text.slice(11, 13), text.slice(14, 16), text.slice(17, 19)].map(Number);
  return Date.UTC(year!, month! - 1, day, hours, minutes, seconds) - utcOffset;
}

/** The timestamp of a time in China: "2026-12-24 08:05:00" */
export const timeOf = (text: string | number) => parseTime(text, CHINA_OFFSET);

/** "2026-12-24" */
export const dateText = (time: Date) =>
  [time.getFullYear(), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())].join('-');

/** The start of the day "2026-12-24" on the phone. All browsers read a date with slashes as local time. */
export const dateOf = (day: string) => new Date(day.slice(0, 10).replaceAll('-', '/'));

/** "2026-12-26" as "12月26日". */
export const dayText = (day: string) => day.replace(/^\d+-0?(\d+)-0?(\d+)$/, '$1月$2日');

/** Heading of a day's records: "今日", "9月5日", and with the year if it isn't the current one. */
export function dayName(day: string, today = dateText(new Date())) {
  if (day === today) return '今日';
  const [year, month, date] = day.split('-');
  return year === today.slice(0, 4) ? `${Number(month)}月${Number(date)}日` : `${year}年${month}月${date}日`;
}

/** Today's date in `years` years; a negative number gives a past year. */
export const yearsOn = (years: number) => new Date(new Date().setFullYear(new Date().getFullYear() + years));

/** "2026-12" */
export const monthText = (time: Date) => dateText(time).slice(0, 7);

/** "08:05" */
export const clockText = (time: Date) => time.toTimeString().slice(0, 5);

/** A record's time without its seconds: "2026-12-24 08:05" */
export const minuteText = (text: string) => normalizeTime(text).slice(0, 16);

/** A moment as a time in China: "2026-12-24 08:05:00" */
export function timeChange(value: Date | string | number) {
  const time = new Date(new Date(value).getTime() + CHINA_OFFSET);
  const day = [time.getUTCFullYear(), twoDigits(time.getUTCMonth() + 1), twoDigits(time.getUTCDate())].join(
    '-',
  );
  return `${day} ${[time.getUTCHours(), time.getUTCMinutes(), time.getUTCSeconds()].map(twoDigits).join(':')}`;
}

/**
 * Any server's time in the app's format: "2026-12-24 08:05:00"; empty for "0000-00-00 00:00:00" and 0. A text without a
 * time zone keeps its hours.
 */
export function normalizeTime(serverTime: string | number) {
  const moment = momentOf(serverTime);
  if (moment !== undefined) return timeChange(moment);
  return (
    String(serverTime)
      .replace(/^(0000-.*|0)$/, '')
      // "2026-12-24T08:05:00"
      .replace(/^([\d-]{10})T([\d:]+).*/, '$1 $2')
      // "2026-12-24 08:05:00.0"
      .replace(/^([\d-]{10} [\d:]{8})\.\d+$/, '$1')
  );
}

/** A time of the own server (UTC) as China's, with short hours and minutes: "2026-12-24 8:5:00" */
export function renderTime(text?: string | number | null) {
  if (!text || !normalizeTime(text)) return;
  return timeChange(parseTime(text)).replace(/ 0?(\d+):0?/, ' $1:');
}

/**
 * The time since `text`: "刚刚", or with a space in front " 5分钟前" and " 2天前"; after six days date and time,
 * "2026.12.17 12:00:00". `text` is a time of the own server in UTC, or with `exact` 1 a time in China.
 */
export function timeAgo(text?: string | number | null, exact?: string | number) {
  if (!text || !normalizeTime(text)) return;
  const time = parseTime(text, String(exact) === '1' ? CHINA_OFFSET : 0);
  const passed = Date.now() - time;
  // A time in the future is an error, unless the clocks just differ a little.
  if (passed < -CLOCK_TOLERANCE) return;
  const minutes = passed / MINUTE;
  const hours = minutes / 60;
  const days = hours / 24;
  // The ranges have gaps, such as after 59.5 minutes: then date and time are shown, too.
  if (days >= 1 && days <= 6) return ` ${Math.floor(days)}天前`;
  if (hours >= 1 && hours <= 23) return ` ${Math.floor(hours)}小时前`;
  if (minutes >= 1 && minutes <= 59) return ` ${Math.floor(minutes)}分钟前`;
  if (minutes <= 1) return '刚刚';
  return timeChange(time).replaceAll('-', '.').replace(' 0', ' ');
}

/** The time since `text`, a time in China, without a space in front and however long ago: "23天前" */
export function agoText(text: string) {
  const minutes = Math.floor((Date.now() - timeOf(text)) / MINUTE);
  const hours = Math.floor(minutes / 60);
  if (hours >= 24) return `${Math.floor(hours / 24)}天前`;
  if (hours >= 1) return `${hours}小时前`;
  return minutes > 0 ? `${minutes}分钟前` : '刚刚';
}

/**
 * Splits a duration into days, and `parts`: hours, minutes and seconds of two digits. With `long` the hours include the
 * days.
 */
export function splitDuration(milliseconds: number, long = false) {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  const hours = Math.floor(seconds / 3600);
  return {
    days: long ? 0 : Math.floor(hours / 24),
    parts: [long ? hours : hours % 24, Math.floor(seconds / 60) % 60, seconds % 60].map(twoDigits),
  };
}

/** A countdown: "2天03:04:05" */
export function countdownText(milliseconds: number) {
  const { days, parts } = splitDuration(milliseconds);
  return `${days ? `${days}天` : ''}${parts.join(':')}`;
}

/** The countdown of a sale: "1天2:03:04", "0:00:59" */
export function saleCountdownText(milliseconds: number) {
  const { days, parts } = splitDuration(milliseconds);
  const [hours, minutes, seconds] = parts;
  return `${days ? `${days}天` : ''}${Number(hours)}:${minutes}:${seconds}`;
}

/**
 * An amount in yuan with its cents: "13.50", or "0.00" for none. A text that isn't a number stays: "1.20w",
 * "5.00-8.00", "面议".
 */
export const moneyText = (yuan?: number | string | null) =>
  Number.isNaN(Number(yuan ?? 0)) ? String(yuan) : Number(yuan ?? 0).toFixed(2);

/** An amount in yuan, left as the server has written it; "0.00" for none. */
export const amountAsSent = (yuan?: number | string | null) => String(yuan || '0.00');

/** An amount in cents as yuan: "13.50" */
export const centsText = (cents: number) => moneyText(cents / 100);

/** An amount in yuan as cents. */
export const centsOf = (yuan: number | string) => Math.round(Number(yuan) * 100);

/** A price typed by the user, in cents; undefined if it isn't valid. */
export const parsePrice = (typed: string) =>
  /^\d{1,7}(\.\d{1,2})?$/.test(typed.trim()) ? centsOf(typed) : undefined;

/** Like `timeAgo`, for a time in China. */
export const timeSince = (time: string) => timeAgo(time, '1');
