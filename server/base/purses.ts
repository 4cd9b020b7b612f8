import { onAccountsMerged } from './accountRecords';
import { Refusal } from './answer';
import { insert, row, rows, run, table, transaction } from './database';
import { limitAndOffset } from './paging';
import { timeChange } from '@/resources/base/format';

table(
  `CREATE TABLE purses (
    kind TEXT NOT NULL, account INTEGER NOT NULL REFERENCES accounts,
    cents INTEGER NOT NULL CHECK (cents >= 0),
    PRIMARY KEY (kind, account)
  );
  CREATE TABLE purse_log (
    id INTEGER PRIMARY KEY, kind TEXT NOT NULL, account INTEGER NOT NULL REFERENCES accounts,
    cents INTEGER NOT NULL, reason TEXT NOT NULL, reference TEXT NOT NULL, at TEXT NOT NULL
  );
  CREATE INDEX purse_log_of ON purse_log (account, kind, at);`,
);

onAccountsMerged((from, into) => {
  run(
    `INSERT INTO purses SELECT kind, ?, cents FROM purses WHERE account = ?
     ON CONFLICT DO UPDATE SET cents = cents + excluded.cents`,
    into,
    from,
  );
  run('DELETE FROM purses WHERE account = ?', from);
});

export interface PurseEntry {
  id: number;
  cents: number;
  reason: string;
  reference: string;
  at: string;
}

/**
 * A kind of purse: what each account holds, in cents or points, with a log of all changes. `short` is the message for a
 * change beyond the balance.
 */
export function purse(kind: string, short: string) {
  const balance = (account: number) =>
    row<{ cents: number }>('SELECT cents FROM purses WHERE kind = ? AND account = ?', kind, account)?.cents ??
    0;
  /** Log entries that match `where`, newest first: all of them (`size` -1), or one page. */
  const findEntries = (
    account: number,
    where: string,
    values: (string | number)[] = [],
    page = 1,
    size = -1,
  ) =>
    rows<PurseEntry>(
      `SELECT id, cents, reason, reference, at FROM purse_log
       WHERE kind = ? AND account = ? AND ${where} ORDER BY at DESC, id DESC LIMIT ? OFFSET ?`,
      kind,
      account,
      ...values,
      ...limitAndOffset({ page, size }),
    );
  return {
    balance,
    /** Adds `cents`, or takes them if negative. Call it in the transaction that causes the change. */
    change(account: number, cents: number, reason: string, reference = '', at = timeChange(new Date())) {
      transaction(() => {
        if (balance(account) + cents < 0) throw new Refusal(short);
        run('INSERT OR IGNORE INTO purses VALUES (?, ?, 0)', kind, account);
        run('UPDATE purses SET cents = cents + ? WHERE kind = ? AND account = ?', cents, kind, account);
        insert('purse_log', { kind, account, cents, reason, reference, at });
      });
    },
    /** Entries of a reason whose time begins with `period`, newest first. */
    entries: (account: number, reason: string, period = '') =>
      findEntries(account, `reason = ? AND at LIKE ? || '%'`, [reason, period]),
    /** Entries of all reasons whose time begins with `period`, newest first. */
    log: (account: number, period: string, page?: number, size?: number) =>
      findEntries(account, `at LIKE ? || '%'`, [period], page, size),
    /** All entries that have added to the purse, or all that have taken from it. */
    changes: (account: number, side: 'in' | 'out') =>
      findEntries(account, side === 'in' ? 'cents > 0' : 'cents < 0'),
    /** An entry by its id, if it belongs to the account. */
    entry: (account: number, id: number) => findEntries(account, 'id = ?', [id])[0],
  };
}
