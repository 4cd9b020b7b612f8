import { HOUR, MINUTE } from './time';

/** How long a code from a text message is valid; the message says so. */
export const SMS_CODE_TTL = 5 * MINUTE;
/** After this many wrong attempts a code is invalid. */
export const MAX_CODE_TRIES = 5;
/** How long a user waits before the next code can be sent. */
export const CODE_RESEND_INTERVAL = MINUTE;
/** After this many codes in a row a phone number gets no more for the time `SMS_CODES_PAUSE`. */
export const MAX_SMS_CODES = 10;
/** Codes count as "in a row" if the time between them is shorter than this. */
export const SMS_CODES_PAUSE = HOUR;
