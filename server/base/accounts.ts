import { createHash, randomBytes, randomInt, scryptSync, timingSafeEqual } from 'node:crypto';
import { insert, row, run, table, transaction } from './database';
import { settings } from './settings';

export interface AccountRow {
  id: number;
  name: string;
  phone: string;
  password: string | null;
  headerimg: string | null;
  userpower: number;
}

export const demo = { resident: '13800000001', recycler: '13800000002', owner: '13800000003' };

table(
  `CREATE TABLE accounts (
    id INTEGER PRIMARY KEY, name TEXT NOT NULL, phone TEXT UNIQUE, password TEXT, headerimg TEXT,
    userpower INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE sessions (token TEXT PRIMARY KEY, account INTEGER NOT NULL, at INTEGER NOT NULL);
  CREATE TABLE sms (phone TEXT PRIMARY KEY, code TEXT, at INTEGER NOT NULL, sent INTEGER, tries INTEGER);`,
  () => {
    const people = { 林晓梅: demo.resident, 陈师傅: demo.recycler, 王建国: demo.owner };
    Object.entries(people).forEach(([name, phone], index) => {
      const password = hashPassword(settings.demoPassword);
      insert('accounts', { name, phone, password, headerimg: `/images/avatars/${index + 1}.png` });
    });
  },
);

export function hashPassword(password: string) {
  const salt = randomBytes(16);
  return `${salt.toString('hex')}:${scryptSync(password, salt, 32).toString('hex')}`;
}

export function isPassword(password: string, stored: string | null) {
  const [salt, hash] = (stored ?? '').split(':').map((part) => Buffer.from(part, 'hex'));
  return Boolean(hash) && timingSafeEqual(scryptSync(password, salt!, 32), hash!);
}

// Tokens are as good as passwords, so the records don't hold them either.
const hashToken = (token: string) => createHash('sha256').update(token).digest('hex');

const LOGIN_LIVES = 30 * 24 * 3600_000;

/** A new login; older ones of the same person stay valid. Both servers know it. */
export function newSession(account: number) {
  const token = randomBytes(24).toString('hex');
  insert('sessions', { token: hashToken(token), account, at: Date.now() });
  return token;
}

export function personOf(token?: string) {
  if (!token) return;
  const sql = 'SELECT accounts.* FROM accounts JOIN sessions ON account = id WHERE token = ? AND at > ?';
  return row<AccountRow>(sql, hashToken(token), Date.now() - LOGIN_LIVES);
}

type Move = (from: number, into: number) => void;
const moves: Move[] = [];
/** What belongs to a person follows them when two of their accounts become one: each resource says how. */
export const onJoin = (move: Move) => void moves.push(move);

/** Makes two accounts of one person one; logins of both stay valid. */
export function joinAccounts(from: number, into: number) {
  transaction(() => {
    moves.forEach((move) => move(from, into));
    run('UPDATE sessions SET account = ? WHERE account = ?', into, from);
    run('DELETE FROM accounts WHERE id = ?', from);
  });
}

export const accountByPhone = (phone: string) =>
  row<AccountRow>('SELECT * FROM accounts WHERE phone = ?', phone);

/** Opens an account; without a password its owner logs in by other roads. */
export const newAccount = (phone: string, password: string | null = null) =>
  insert('accounts', { name: `居民${phone.slice(-4)}`, phone, password });

/** What the app learns of an account. */
export const shown = ({ password: _secret, ...account }: AccountRow) => account;

const MINUTE = 60_000;
const CODE_LIVES = 5 * MINUTE;

interface SmsRow {
  code: string;
  at: number;
  sent: number;
  tries: number;
}
const smsOf = (phone: string) => row<SmsRow>('SELECT * FROM sms WHERE phone = ?', phone);

/** A new verification code: one a minute, and ten before an hour's rest. Answers the reason why not. */
export function sendCode(phone: string): { code?: string; refused?: string } {
  const last = smsOf(phone);
  const quiet = Date.now() - (last?.at ?? 0);
  if (quiet < MINUTE - 1000) return { refused: '验证码已发送，请稍后再试' };
  const sent = quiet > 60 * MINUTE ? 1 : (last?.sent ?? 0) + 1;
  if (sent > 10) return { refused: '验证码发送过于频繁，请一小时后再试' };
  const code = String(randomInt(100_000, 1_000_000));
  run('INSERT OR REPLACE INTO sms VALUES (?, ?, ?, ?, 0)', phone, code, Date.now(), sent);
  return { code };
}

export const lastCode = (phone: string) => smsOf(phone)?.code;

/** Uses a code up. Five wrong ones, and it is worth nothing any more. */
export function takeCode(phone: string, code: unknown) {
  return transaction(() => {
    const sms = smsOf(phone);
    const good = sms && sms.code === String(code) && Date.now() - sms.at < CODE_LIVES && sms.tries < 5;
    run(
      good
        ? 'UPDATE sms SET code = NULL WHERE phone = ?'
        : 'UPDATE sms SET tries = tries + 1 WHERE phone = ?',
      phone,
    );
    return Boolean(good);
  });
}
