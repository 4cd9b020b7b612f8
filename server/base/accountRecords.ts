import { createHash, randomBytes } from 'node:crypto';
import { insert, row, rows, run, table, transaction } from './database';
import { demoPasswordHash, resetRateLimit } from './password';
import { daysAgo } from './days';
import { LOGIN_TTL } from '@/resources/base/password';

export interface AccountRow {
  id: number;
  name: string;
  phone: string;
  /** The hash of the password; null for users who log in by other means, such as WeChat. */
  password: string | null;
  /** The path of the user's picture. */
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
  /** Owns the recycling station, and is a landlord. */
  owner: '13800000003',
  /** Belongs to the resident's family. */
  member: '13800000004',
  /** Rents from the owner of the station. */
  tenant: '13800000005',
  /** Has a shop in the mall. */
  merchant: '13800000008',
  /** Runs the mall. */
  admin: '13800000009',
  /** Works at the counter of one of the mall's stores. */
  clerk: '13800000010',
};

// AUTOINCREMENT never reuses an id, as shared links may still have the id of an account that was merged into another.
// `joined_accounts` has the ids of these merged accounts (`gone`), and the accounts that remain. A login can have
// several sessions, one for each server: they have the same `login`, and its start as `at`.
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
    /** The numbers of the pictures that suit these people. */
    const avatars = [1, 2, 6, 8, 4, 3, 7, 5];
    Object.entries(people).forEach(([name, phone], index) =>
      insert('accounts', {
        name,
        phone,
        password: demoPasswordHash(),
        headerimg: `/images/avatars/${avatars[index]}.png`,
        registered: daysAgo(283 + index * 41),
      }),
    );
  },
);

// A token is as good as a password, so only its hash is stored.
const hashToken = (token: string) => createHash('sha256').update(token).digest('hex');

/**
 * Begins a session for a user who has logged in, and answers its token, which is valid at both servers. Older logins of
 * the same user stay valid.
 *
 * The app exchanges the own server's token for one of the mall. Then `exchangedToken` is the own server's, which has to
 * be valid: the new session belongs to the same login, and ends with it.
 *
 * The rows of expired sessions aren't deleted: a merchant's office that was opened from a login stays open as long as
 * that login has rows.
 */
export function newSession(account: number, exchangedToken?: string) {
  const token = randomBytes(24).toString('hex');
  const { login, at } = exchangedToken
    ? loginOf(exchangedToken)
    : { login: hashToken(token), at: Date.now() };
  insert('sessions', { token: hashToken(token), account, login, at });
  return token;
}

/** The login that a token belongs to, and when it began; empty for an unknown token. */
const loginOf = (token: string) =>
  row<{ login: string; at: number }>('SELECT login, at FROM sessions WHERE token = ?', hashToken(token)) ?? {
    login: '',
    at: 0,
  };

/** Ends the login of a token, at both servers. */
export const endLogin = (token: string) => run('DELETE FROM sessions WHERE login = ?', loginOf(token).login);

/** The user whose valid login this token belongs to; undefined for any other token. */
export function userByToken(token?: string) {
  if (!token) return;
  const sql = 'SELECT accounts.* FROM accounts JOIN sessions ON account = id WHERE token = ? AND at > ?';
  return row<AccountRow>(sql, hashToken(token), Date.now() - LOGIN_TTL);
}

/**
 * Tells why a token isn't valid any more. True: its login has expired. False: the login was ended, which deletes its
 * rows, or there was never such a token.
 */
export const isExpired = (token: string) => Boolean(loginOf(token).login);

type AccountListener = (account: number) => void;
const passwordListeners: AccountListener[] = [];
/**
 * Registers a function that runs whenever a user sets a new password. It should shut out a thief who knew the old one:
 * by ending the logins to the user's shop, for example.
 */
export const onNewPassword = (listener: AccountListener) => void passwordListeners.push(listener);

/**
 * Sets a new password for the account with this phone number. This ends all its logins, and the lock after wrong
 * passwords.
 */
export function changePassword(phone: string, password: string) {
  transaction(() => {
    const { id } = accountByPhone(phone)!;
    run('UPDATE accounts SET password = ? WHERE id = ?', password, id);
    run('DELETE FROM sessions WHERE account = ?', id);
    passwordListeners.forEach((listener) => listener(id));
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
    // All columns that refer to accounts.
    const references = rows<{ columnName: string; tableName: string }>(
      `SELECT keys."from" AS columnName, tables.name AS tableName
       FROM sqlite_schema AS tables, pragma_foreign_key_list(tables.name) AS keys
       WHERE tables.type = 'table' AND keys."table" = 'accounts'`,
    );
    for (const { columnName, tableName } of references) {
      // Leaves out records that `into` can't have twice, and deletes them.
      run(`UPDATE OR IGNORE ${tableName} SET ${columnName} = ? WHERE ${columnName} = ?`, into, from);
      run(`DELETE FROM ${tableName} WHERE ${columnName} = ?`, from);
    }
    run('DELETE FROM accounts WHERE id = ?', from);
    insert('joined_accounts', { gone: from, account: into });
  });
}

/**
 * The account that a user id from a shared link means now: after a merge, the remaining account. If that one is merged,
 * too, `joined_accounts` is updated.
 */
export const remainingAccountId = (id: string) =>
  String(row<{ account: number }>('SELECT account FROM joined_accounts WHERE gone = ?', id)?.account ?? id);

export const accountByPhone = (phone: string) =>
  row<AccountRow>('SELECT * FROM accounts WHERE phone = ?', phone);

/** Adds an account. Without a password its owner logs in by other means, such as WeChat. */
export const newAccount = (phone: string, name: string, password: string | null = null) =>
  insert('accounts', { name, phone, password });

/** An account as the app may see it. */
export const withoutPassword = ({ password: _secret, ...account }: AccountRow) => account;
