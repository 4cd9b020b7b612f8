import { createHash, randomBytes } from 'node:crypto';
import { insert, row, rows, run, table, transaction } from './database';
import { demoPassword, endRest } from './password';
import { daysAgo } from './days';
import { LOGIN_LIVES } from '@/resources/base/password';

export interface AccountRow {
  id: number;
  name: string;
  phone: string;
  password: string | null;
  headerimg: string | null;
  userpower: number;
  /** When the account was opened. */
  registered: string;
}

export const demo = {
  resident: '13800000001',
  recycler: '13800000002',
  owner: '13800000003',
  member: '13800000004',
  tenant: '13800000005',
  merchant: '13800000008',
  admin: '13800000009',
  clerk: '13800000010',
};

// Shared links name people by their ids: nobody else gets that of an account which has become one with another.
table(
  `CREATE TABLE accounts (
    id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT NOT NULL, phone TEXT UNIQUE, password TEXT, headerimg TEXT,
    userpower INTEGER NOT NULL DEFAULT 0, registered TEXT NOT NULL DEFAULT (datetime('now', '+8 hours'))
  );
  CREATE TABLE joined_accounts (gone INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts);
  CREATE TABLE sessions (
    token TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, login TEXT NOT NULL, at INTEGER NOT NULL
  );`,
  () => {
    const { resident, recycler, owner, member, tenant, merchant, admin, clerk } = demo;
    const people = {
      林晓梅: resident,
      陈师傅: recycler,
      王建国: owner,
      赵明辉: member,
      刘洋: tenant,
      方橙: merchant,
      孟晓东: admin,
      苏晴: clerk,
    };
    const faces = [1, 2, 6, 8, 4, 3, 7, 5];
    Object.entries(people).forEach(([name, phone], index) =>
      insert('accounts', {
        name,
        phone,
        password: demoPassword(),
        headerimg: `/images/avatars/${faces[index]}.png`,
        registered: daysAgo(283 + index * 41),
      }),
    );
  },
);

// Tokens are as good as passwords, so the records don't hold them either.
const hashToken = (token: string) => createHash('sha256').update(token).digest('hex');

/**
 * A token for somebody who has logged in; older logins of the same person stay valid. Both servers know it. The
 * mall's token is the same login as the one that it was exchanged for, and ends when that does.
 *
 * Logins that have run out keep their rows: an office stays open as long as that of the login which opened it is there.
 */
export function newSession(account: number, exchanged?: string) {
  const token = randomBytes(24).toString('hex');
  const { login, at } = exchanged ? loginOf(exchanged) : { login: hashToken(token), at: Date.now() };
  insert('sessions', { token: hashToken(token), account, login, at });
  return token;
}

const loginOf = (token: string) =>
  row<{ login: string; at: number }>('SELECT login, at FROM sessions WHERE token = ?', hashToken(token)) ?? {
    login: '',
    at: 0,
  };

export const endLogin = (token: string) => run('DELETE FROM sessions WHERE login = ?', loginOf(token).login);

export function personOf(token?: string) {
  if (!token) return;
  const sql = 'SELECT accounts.* FROM accounts JOIN sessions ON account = id WHERE token = ? AND at > ?';
  return row<AccountRow>(sql, hashToken(token), Date.now() - LOGIN_LIVES);
}

/** A login that has run out is still known; one that was ended, on whatever phone, is gone. */
export const hasRunOut = (token: string) => Boolean(loginOf(token).login);

type Door = (account: number) => void;
const doors: Door[] = [];
/** Runs with each new password, and closes another way into the account or what it owns. */
export const onNewPassword = (close: Door) => void doors.push(close);

/** A new password ends all logins of the phone's owner, and the rest after wrong ones. */
export function changePassword(phone: string, password: string) {
  transaction(() => {
    const { id } = accountByPhone(phone)!;
    run('UPDATE accounts SET password = ? WHERE id = ?', password, id);
    run('DELETE FROM sessions WHERE account = ?', id);
    doors.forEach((close) => close(id));
    endRest(`login ${phone}`);
  });
}

type Move = (from: number, into: number) => void;
const moves: Move[] = [];
/** Runs first when two accounts become one, for records that don't just change hands, like sums of money. */
export const onJoin = (move: Move) => void moves.push(move);

/**
 * Makes two accounts of one person one; logins of both stay valid. Every column that `REFERENCES accounts`
 * follows by itself; where one person can have only one record, the remaining account's counts.
 */
export function joinAccounts(from: number, into: number) {
  transaction(() => {
    moves.forEach((move) => move(from, into));
    for (const { owner, of } of rows<{ owner: string; of: string }>(
      `SELECT keys."from" AS owner, tables.name AS of
       FROM sqlite_schema AS tables, pragma_foreign_key_list(tables.name) AS keys
       WHERE tables.type = 'table' AND keys."table" = 'accounts'`,
    )) {
      run(`UPDATE OR IGNORE ${of} SET ${owner} = ? WHERE ${owner} = ?`, into, from);
      run(`DELETE FROM ${of} WHERE ${owner} = ?`, from);
    }
    run('DELETE FROM accounts WHERE id = ?', from);
    insert('joined_accounts', { gone: from, account: into });
  });
}

/** Whom a link names, also where that account has become one with another since. */
export const remaining = (id: string) =>
  String(row<{ account: number }>('SELECT account FROM joined_accounts WHERE gone = ?', id)?.account ?? id);

export const accountByPhone = (phone: string) =>
  row<AccountRow>('SELECT * FROM accounts WHERE phone = ?', phone);

/** Opens an account; without a password its owner logs in by other roads. */
export const newAccount = (phone: string, name: string, password: string | null = null) =>
  insert('accounts', { name, phone, password });

/** What the app learns of an account. */
export const shown = ({ password: _secret, ...account }: AccountRow) => account;
