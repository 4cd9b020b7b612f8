/**
 * The meaning of a status, which decides its colours; each record has its own names for its statuses.
 *
 * - waiting: a user, shop or office has to act, or a date has to come
 * - moving: in progress, such as goods on their way
 * - done: completed with success
 * - ended: closed without a result, such as a cancelled order
 * - refused: rejected by an office or shop
 * - special: no state, but a mark, such as that of a regular pickup
 */
export type Tone = 'waiting' | 'moving' | 'done' | 'ended' | 'refused' | 'special';
