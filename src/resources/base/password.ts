import { DAY, MINUTE } from './time';

/** So many wrong ones in a row, and none is taken for a while, not even the right one. The refusals name that time. */
export const MOST_WRONG = 5;
export const REST = 10 * MINUTE;

export const PASSWORD_LENGTH = { least: 6, most: 64 };

/** How long somebody stays logged in. */
export const LOGIN_LIVES = 30 * DAY;
