/** Durations in milliseconds. */
export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** Differences between the clocks of phone and server up to this are ignored. */
export const CLOCK_TOLERANCE = 5 * MINUTE;
