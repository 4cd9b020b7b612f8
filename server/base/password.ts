import { randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { row, run, table } from './database';
import { settings } from './settings';
import { MOST_WRONG, REST } from '@/resources/base/password';

table('CREATE TABLE wrong_passwords (road TEXT PRIMARY KEY, count INTEGER NOT NULL, at INTEGER NOT NULL);');

/** What people have typed is hashed aside: checking one password holds nobody else up. */
const derive = promisify(scrypt) as (password: string, salt: Buffer, length: number) => Promise<Buffer>;

export async function hashPassword(password: string) {
  const salt = randomBytes(16);
  return `${salt.toString('hex')}:${(await derive(password, salt, 32)).toString('hex')}`;
}

/** For seeds: the same password for all of them, hashed once. */
let hashed = '';
export function demoPassword() {
  const salt = randomBytes(16);
  return (hashed ||= `${salt.toString('hex')}:${scryptSync(settings.demoPassword, salt, 32).toString('hex')}`);
}

/** How many wrong ones came on a road lately, such as one phone's login. */
function wrongOn(road: string) {
  const wrong = row<{ count: number; at: number }>('SELECT * FROM wrong_passwords WHERE road = ?', road);
  return wrong && Date.now() - wrong.at <= REST ? wrong.count : 0;
}
/** After five of them in a row it rests for a while, also for the right one. */
export const isResting = (road: string, most = MOST_WRONG) => wrongOn(road) >= most;
export const countWrong = (road: string) =>
  run('INSERT OR REPLACE INTO wrong_passwords VALUES (?, ?, ?)', road, wrongOn(road) + 1, Date.now());

/**
 * Whether a password is the stored one; `refused` says that its road rests. One that changes during the check, which
 * takes a moment, is no longer right: what it opens would outlive the change.
 */
export async function checkPassword(road: string, password: string, readStored: () => string | null) {
  if (isResting(road)) return { right: false, refused: true };
  // Counted before it is checked, so that many at once are no more than five.
  countWrong(road);

  const stored = readStored();
  const [salt, hash] = (stored ?? '').split(':').map((part) => Buffer.from(part, 'hex'));
  const matches = Boolean(hash) && timingSafeEqual(await derive(password, salt!, 32), hash!);
  const right = matches && stored === readStored();
  if (right) endRest(road);
  return { right, refused: false };
}

export const endRest = (road: string) => run('DELETE FROM wrong_passwords WHERE road = ?', road);
