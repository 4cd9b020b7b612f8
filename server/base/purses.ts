import { onAccountsMerged } from './accountRecords';
import { Refusal } from './answer';
import { insert, row, rows, run, table, transaction } from './database';
import { limitAndOffset } from './paging';
import { timeChange } from '@/resources/base/format';

// `purses` has the balances, and `purse_log` every change of them; `reference` names the record that caused the change,
// such as a payment. `cents` are points in purses for points.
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

// Adds the balances of a merged account to those of the remaining one, which can have only one purse of each kind. The
// entries of `purse_log` move to that account automatically.
onAccountsMerged((from, into) => {
  run(
    `INSERT INTO purses SELECT kind, ?, cents FROM purses WHERE account = ?
     ON CONFLICT DO UPDATE SET cents = cents + excluded.cents`,
    into,
    from,
  );
  run('DELETE FROM purses WHERE account = ?', from);
});

/** A change of a balance. */
export interface PurseEntry {
  id: number;
  cents: number;
  reason: string;
  reference: string;
  at: string;
}

/**
 * Declares a kind of purse, such as the points for sorting: what each account has, in cents or points, with a log of
 * all changes. `tooLittleMessage` is the message for users who want to spend more than they have.
 */
export function purse(kind: string, tooLittleMessage: string) {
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
        if (balance(account) + cents < 0) throw new Refusal(tooLittleMessage);
        run('INSERT OR IGNORE INTO purses VALUES (?, ?, 0)', kind, account);
        run('UPDATE purses SET cents = cents + ? WHERE kind = ? AND account = ?', cents, kind, account);
        insert('purse_log', { kind, account, cents, reason, reference, at });
      });
    },
    /** The entries with this reason in a `period`, such as "2026-12" or "2026-12-24"; newest first. */
    entries: (account: number, reason: string, period = '') =>
      findEntries(account, `reason = ? AND at LIKE ? || '%'`, [reason, period]),
    /** The entries of all reasons in a `period`, newest first. */
    log: (account: number, period: string, page?: number, size?: number) =>
      findEntries(account, `at LIKE ? || '%'`, [period], page, size),
    /** All entries that have added to the purse ('in'), or all that have taken from it ('out'). */
    entriesByDirection: (account: number, direction: 'in' | 'out') =>
      findEntries(account, direction === 'in' ? 'cents > 0' : 'cents < 0'),
    /** An entry by its id, if it belongs to the account. */
    entry: (account: number, id: number) => findEntries(account, 'id = ?', [id])[0],
  };
}
