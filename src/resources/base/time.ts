/** How long they last, in milliseconds. */
export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** By how much a phone's clock may be off without anybody noticing. */
export const CLOCKS_DIFFER = 5 * MINUTE;
