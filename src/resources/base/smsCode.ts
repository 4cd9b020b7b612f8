import { HOUR, MINUTE } from './time';

/** How long a code from a text message is valid; the message says so. */
export const CODE_LIVES = 5 * MINUTE;
/** How often a wrong code may be entered. */
export const CODE_TRIES = 5;
/** How long a user waits before the next code can be sent. */
export const NEXT_CODE = MINUTE;
/** After this many codes a phone number gets no more for a while. */
export const MOST_CODES = 10;
/** How long that pause is. */
export const CODES_REST = HOUR;
