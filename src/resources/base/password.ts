import { DAY, MINUTE } from './time';

/** After this many wrong passwords in a row an account is locked for a while, even for the right password. */
export const MAX_WRONG_PASSWORDS = 5;
/** How long the account is locked; the refusals tell this time. */
export const PASSWORD_LOCK_TIME = 10 * MINUTE;

export const PASSWORD_LENGTH = { least: 6, most: 64 };

/** How long a login lasts, counted from when the user has logged in, not from its last use. */
export const LOGIN_TTL = 30 * DAY;
