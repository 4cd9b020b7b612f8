import type { MenuData } from './formField';

const minutesOf = (time: string) => {
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  return hours * 60 + minutes;
};
const two = (value: number) => String(value).padStart(2, '0');
const textOf = (minutes: number) => `${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`;

/** The times of a period in steps of `step` minutes; its end is always included. */
function timesIn([from, to]: [string, string], step: number) {
  const [start, end] = [minutesOf(from), minutesOf(to)];
  // The period ends after midnight: only start and end can be chosen.
  if (end < start) return start % 60 <= end % 60 ? [start, end] : [end];
  const times = Array.from({ length: Math.floor((end - start) / step) + 1 }, (_, at) => start + at * step);
  return [...new Set([...times, end])];
}

/** The options of a menu for times: single times, or the periods between them. */
export function timeSlots({ show_type, limit_time, start_list }: NonNullable<MenuData['time']>) {
  const step = Math.max(1, Math.trunc(Number(limit_time)) || 1);
  const periods = start_list.map(({ time }) => timesIn(time, step));
  if (show_type === 'alone')
    return [...new Set(periods.flat())].sort((one, other) => one - other).map(textOf);
  return periods.flatMap((times) =>
    times.slice(1).map((time, at) => `${textOf(times[at]!)} - ${textOf(time)}`),
  );
}
