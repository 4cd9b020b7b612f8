import { createHash, randomBytes } from 'node:crypto';
import { isAdmin } from '../mall/people/member';
import { personOf, type AccountRow } from '../base/accounts';
import { answerFor, Refusal, type Given, type Reply, type Shape } from '../base/answer';
import { insert, row, run, table } from '../base/database';
import { shopOf } from '../mall/goods/shops';
import type { OfficeCall } from '@/resources/office/call';

/** Somebody who works in an office: of their shop, or with 0 that of the mall. */
export interface Officer extends AccountRow {
  mch: number;
}

// An office is open as long as the login that it was opened from; without one, by itself.
table(
  `CREATE TABLE office_logins (
    token TEXT PRIMARY KEY, mch INTEGER NOT NULL REFERENCES mall_shops, login TEXT NOT NULL, at INTEGER NOT NULL
  );
  CREATE TABLE office_web_logins (token TEXT PRIMARY KEY, mch INTEGER REFERENCES mall_shops, at INTEGER NOT NULL);`,
);

const hash = (token: string) => createHash('sha256').update(token).digest('hex');
const LIVES = 30 * 86_400_000;

/** A token for the office of a shop, opened by somebody whose own token is `by`. */
export function openOffice(mch: number, by = '') {
  const token = randomBytes(24).toString('hex');
  const login = row<{ login: string }>('SELECT login FROM sessions WHERE token = ?', hash(by))?.login ?? '';
  insert('office_logins', { token: hash(token), mch, login, at: Date.now() });
  return token;
}

const ownerOf = (token: string, alsoShut: boolean) =>
  row<Officer>(
    `SELECT accounts.*, office_logins.mch FROM office_logins
     JOIN mall_shops ON mall_shops.id = office_logins.mch JOIN accounts ON accounts.id = owner
     WHERE token = ? AND at > ? AND shut <= ?
       AND (login = '' OR EXISTS (SELECT 1 FROM sessions WHERE sessions.login = office_logins.login))`,
    ...[hash(token), Date.now() - LIVES, Number(alsoShut)],
  );

const CODE_LIVES = 5 * 60_000;

/** Begins the login of an office on a computer: its page shows the token as a code, which the merchant scans. */
export function webLogin() {
  const token = randomBytes(24).toString('hex');
  run('DELETE FROM office_web_logins WHERE at < ?', Date.now() - LIVES);
  insert('office_web_logins', { token: hash(token), at: Date.now() });
  return { token };
}

/** The shop that has confirmed the login of a computer; none yet, or no more. */
export function shopAtWeb(token: string) {
  const login = row<{ mch: number }>(
    'SELECT mch FROM office_web_logins WHERE token = ? AND mch IS NOT NULL AND at > ?',
    ...[hash(token), Date.now() - LIVES],
  );
  const shop = login && shopOf(login.mch);
  return shop && !shop.shut ? shop : undefined;
}

/** Confirms the login of a computer for a shop: once, while its code is good. */
export const confirmWeb = (token: string, mch: number) =>
  run(
    'UPDATE office_web_logins SET mch = ? WHERE token = ? AND mch IS NULL AND at > ?',
    ...[mch, hash(token), Date.now() - CODE_LIVES],
  ).changes > 0;

const officerFor =
  (alsoShut: boolean) =>
  (token = '', said: unknown): Officer => {
    const officer = ownerOf(token, alsoShut);
    if (!officer) throw new Refusal('店铺登录已失效，请重新登录', 403, { office: 'closed' });
    const { mch_id } = Object(said) as { mch_id?: unknown };
    if (mch_id !== undefined && Number(mch_id) !== officer.mch) throw new Refusal('无权查看其他店铺', 403);
    return officer;
  };

/** Answers a call of a merchant's office, to the shop whose login it comes with. */
export const answerShop = answerFor(officerFor(false));

/** The same for what stays the owner's once the mall has closed the shop: a home that says so, and the money. */
export const answerOwner = answerFor(officerFor(true));

/** Answers a call of the mall's own office. */
export const answerAdmin = answerFor((token): Officer => {
  const user = personOf(token);
  if (!user) throw new Refusal(token ? '登录已过期' : '请先登录', 401);
  if (!isAdmin(user)) throw new Refusal('您没有商城管理权限', 403);
  return { ...user, mch: 0 };
});

/** Answers a call that both offices have, for each with what is its own: `user.mch` says whose. */
export function answerOffice<Asked, Told>(
  call: OfficeCall<Asked, Told>,
  handle: (given: Given<Officer>) => Reply<Told>,
): void;
export function answerOffice<Asked, Told, Read>(
  call: OfficeCall<Asked, Told>,
  shape: Shape<Asked, Read>,
  handle: (given: Given<Officer> & { asked: Read }) => Reply<Told>,
): void;
export function answerOffice({ mall, shop }: OfficeCall<never, unknown>, ...how: unknown[]) {
  for (const [answer, call] of [
    [answerAdmin, mall],
    [answerShop, shop],
  ])
    (answer as (...all: unknown[]) => void)(call, ...how);
}
