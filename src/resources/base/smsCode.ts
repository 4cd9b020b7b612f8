import { HOUR, MINUTE } from './time';

/** How long a code is good that came by text message; the message says so. */
export const CODE_LIVES = 5 * MINUTE;
/** How often one can be typed wrong. */
export const CODE_TRIES = 5;
/** How long one waits for the next one. */
export const NEXT_CODE = MINUTE;
/** So many can be sent to a number; then there is none for an hour. */
export const MOST_CODES = 10;
export const CODES_REST = HOUR;
