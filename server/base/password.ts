import { randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { row, run, table } from './database';
import { settings } from './settings';
import { MAX_WRONG_PASSWORDS, PASSWORD_LOCK_TIME } from '@/resources/base/password';

// The wrong tries in a row. `road` has the `rateLimitKey`: whose tries count together, and for what, such as
// "login 13800000001".
table('CREATE TABLE wrong_passwords (road TEXT PRIMARY KEY, count INTEGER NOT NULL, at INTEGER NOT NULL);');

/** Hashes in the background, so that other requests don't have to wait for it. */
const derive = promisify(scrypt) as (password: string, salt: Buffer, length: number) => Promise<Buffer>;

export async function hashPassword(password: string) {
  const salt = randomBytes(16);
  return `${salt.toString('hex')}:${(await derive(password, salt, 32)).toString('hex')}`;
}

let hashedDemoPassword = '';
/** The hash of the demo accounts' password. It is computed only once, as hashing is slow. */
export function demoPasswordHash() {
  const salt = randomBytes(16);
  return (hashedDemoPassword ||= `${salt.toString('hex')}:${scryptSync(settings.demoPassword, salt, 32).toString('hex')}`);
}

/** The number of wrong tries in a row; 0 if the last one was longer ago than the lock lasts. */
function recentWrongTries(rateLimitKey: string) {
  const wrong = row<{ count: number; at: number }>(
    'SELECT * FROM wrong_passwords WHERE road = ?',
    rateLimitKey,
  );
  return wrong && Date.now() - wrong.at <= PASSWORD_LOCK_TIME ? wrong.count : 0;
}

/** Whether there were too many wrong tries: then even the right password is refused for a while. */
export const isRateLimited = (rateLimitKey: string, maxTries = MAX_WRONG_PASSWORDS) =>
  recentWrongTries(rateLimitKey) >= maxTries;

export const countWrongTry = (rateLimitKey: string) =>
  run(
    'INSERT OR REPLACE INTO wrong_passwords VALUES (?, ?, ?)',
    rateLimitKey,
    recentWrongTries(rateLimitKey) + 1,
    Date.now(),
  );

/**
 * Checks whether a password is the stored one (`right`). It is `refused` unchecked if there were too many wrong tries
 * before. If the user changes the stored password during the check, the old one counts as wrong: otherwise a thief
 * could still log in with it.
 */
export async function checkPassword(rateLimitKey: string, password: string, readStored: () => string | null) {
  if (isRateLimited(rateLimitKey)) return { right: false, refused: true };
  // Counted before the check, so that parallel requests don't get more tries.
  countWrongTry(rateLimitKey);

  const stored = readStored();
  const [salt, hash] = (stored ?? '').split(':').map((part) => Buffer.from(part, 'hex'));
  const matches = Boolean(hash) && timingSafeEqual(await derive(password, salt!, 32), hash!);
  const right = matches && stored === readStored();
  if (right) resetRateLimit(rateLimitKey);
  return { right, refused: false };
}

/** Forgets the wrong tries, which ends the lock. */
export const resetRateLimit = (rateLimitKey: string) =>
  run('DELETE FROM wrong_passwords WHERE road = ?', rateLimitKey);
