import type { MenuData } from './formField';

/** The minutes since midnight of a time such as "09:30". */
const minutesOf = (time: string) => {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  return hours * 60 + minutes;
};
const twoDigits = (value: number) => String(value).padStart(2, '0');
const textOf = (minutes: number) => `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;

/** The times of a period in steps of `step` minutes, as minutes since midnight; the end is always included. */
function timesIn([from, to]: [string, string], step: number) {
  const [start, end] = [minutesOf(from), minutesOf(to)];
  // A period that ends after midnight has no steps: "22:00" to "01:00" offers just these two times. If the end has
  // fewer minutes past the hour than the start, it offers only the end: "22:30" to "01:00" offers "01:00". This odd
  // rule stays, as existing forms would otherwise offer other times.
  if (end < start) return end % 60 < start % 60 ? [end] : [start, end];
  const times = Array.from(
    { length: Math.floor((end - start) / step) + 1 },
    (_, index) => start + index * step,
  );
  return [...new Set([...times, end])];
}

/**
 * The options of a form's menu for times: single times (`show_type` "alone"), or the periods between them. `limit_time`
 * is the number of minutes between two times.
 */
export function timeSlots({ show_type, limit_time, start_list }: NonNullable<MenuData['time']>) {
  const step = Math.max(1, Math.trunc(Number(limit_time)) || 1);
  const periods = start_list.map(({ time }) => timesIn(time, step));
  if (show_type === 'alone')
    return [...new Set(periods.flat())].sort((one, other) => one - other).map(textOf);
  return periods.flatMap((times) =>
    // `slice` shifts the positions by one: `times[index]` is the time before this one.
    times.slice(1).map((time, index) => `${textOf(times[index]!)} - ${textOf(time)}`),
  );
}
