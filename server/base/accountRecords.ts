import { createHash, randomBytes } from 'node:crypto';
import { insert, row, rows, run, table, transaction } from './database';
import { demoPassword, resetRateLimit } from './password';
import { daysAgo } from './days';
import { LOGIN_TTL } from '@/resources/base/password';

export interface AccountRow {
  id: number;
  name: string;
  phone: string;
  password: string | null;
  headerimg: string | null;
  /** The user's active role, one of `roles`; 0 without any. */
  userpower: number;
  /** When the account was opened. */
  registered: string;
}

/** The phone numbers of the demo accounts. */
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

// AUTOINCREMENT never reuses an id: shared links may still have that of an account which was merged into another.
// `joined_accounts` has the ids of such accounts (`gone`). Sessions of the same login have the same `login`.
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

// A token is as good as a password, so only its hash is stored.
const hashToken = (token: string) => createHash('sha256').update(token).digest('hex');

/**
 * Begins a session for a user who has logged in, and answers its token, which is valid at both servers. Older logins of
 * the same user stay valid. With `exchanged` the new token belongs to the login of that token, and ends with it: so the
 * mall's token is made.
 *
 * Expired sessions keep their rows: an office stays logged in as long as the session that opened it has its row.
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

export function userByToken(token?: string) {
  if (!token) return;
  const sql = 'SELECT accounts.* FROM accounts JOIN sessions ON account = id WHERE token = ? AND at > ?';
  return row<AccountRow>(sql, hashToken(token), Date.now() - LOGIN_TTL);
}

/**
 * Whether the login of a token that is no longer valid has expired: a login that was ended, on whatever phone, has no
 * row any more.
 */
export const isExpired = (token: string) => Boolean(loginOf(token).login);

type AccountListener = (account: number) => void;
const passwordListeners: AccountListener[] = [];
/** Registers a function that runs at each new password, to close another way into the account or into what it owns. */
export const onNewPassword = (close: AccountListener) => void passwordListeners.push(close);

/** Sets a new password. This ends all logins of the phone's owner, and the lock after wrong passwords. */
export function changePassword(phone: string, password: string) {
  transaction(() => {
    const { id } = accountByPhone(phone)!;
    run('UPDATE accounts SET password = ? WHERE id = ?', password, id);
    run('DELETE FROM sessions WHERE account = ?', id);
    passwordListeners.forEach((close) => close(id));
    resetRateLimit(`login ${phone}`);
  });
}

type MergeListener = (from: number, into: number) => void;
const mergeListeners: MergeListener[] = [];
/**
 * Registers a function that runs before two accounts are merged, for records that need more than another owner, such as
 * balances that have to be added up.
 */
export const onAccountsMerged = (merge: MergeListener) => void mergeListeners.push(merge);

/**
 * Merges the account `from` into the account `into`; logins of both stay valid. Every column that `REFERENCES accounts`
 * is updated automatically. Where an account can have only one record, that of `into` stays.
 */
export function mergeAccounts(from: number, into: number) {
  transaction(() => {
    mergeListeners.forEach((merge) => merge(from, into));
    for (const { owner: column, of: tableName } of rows<{ owner: string; of: string }>(
      `SELECT keys."from" AS owner, tables.name AS of
       FROM sqlite_schema AS tables, pragma_foreign_key_list(tables.name) AS keys
       WHERE tables.type = 'table' AND keys."table" = 'accounts'`,
    )) {
      run(`UPDATE OR IGNORE ${tableName} SET ${column} = ? WHERE ${column} = ?`, into, from);
      run(`DELETE FROM ${tableName} WHERE ${column} = ?`, from);
    }
    run('DELETE FROM accounts WHERE id = ?', from);
    insert('joined_accounts', { gone: from, account: into });
  });
}

/** The account that a user id in a shared link stands for now: after a merge, the remaining one. */
export const remainingAccountId = (id: string) =>
  String(row<{ account: number }>('SELECT account FROM joined_accounts WHERE gone = ?', id)?.account ?? id);

export const accountByPhone = (phone: string) =>
  row<AccountRow>('SELECT * FROM accounts WHERE phone = ?', phone);

/** Adds an account. Without a password its owner logs in by other means, such as WeChat. */
export const newAccount = (phone: string, name: string, password: string | null = null) =>
  insert('accounts', { name, phone, password });

/** An account as the app may see it. */
export const withoutPassword = ({ password: _secret, ...account }: AccountRow) => account;
