import { onJoin } from './accountRecords';
import { Refusal } from './answer';
import { insert, row, rows, run, table, transaction } from './database';
import { limitOf } from './paging';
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

onJoin((from, into) => {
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

/** Money that people hold here, in cents; every change leaves an entry. */
export function purse(kind: string, short: string) {
  const balance = (account: number) =>
    row<{ cents: number }>('SELECT cents FROM purses WHERE kind = ? AND account = ?', kind, account)?.cents ??
    0;
  /** Newest first: all of them, or one page. */
  const found = (account: number, where: string, values: (string | number)[] = [], page = 1, size = -1) =>
    rows<PurseEntry>(
      `SELECT id, cents, reason, reference, at FROM purse_log
       WHERE kind = ? AND account = ? AND ${where} ORDER BY at DESC, id DESC LIMIT ? OFFSET ?`,
      kind,
      account,
      ...values,
      ...limitOf({ page, size }),
    );
  return {
    balance,
    /** Adds money, or takes it; belongs into the transaction of its cause. */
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
      found(account, `reason = ? AND at LIKE ? || '%'`, [reason, period]),
    /** The same for all reasons. */
    log: (account: number, period: string, page?: number, size?: number) =>
      found(account, `at LIKE ? || '%'`, [period], page, size),
    /** All that has come, or gone. */
    changes: (account: number, side: 'in' | 'out') =>
      found(account, side === 'in' ? 'cents > 0' : 'cents < 0'),
    /** One of this person's own. */
    entry: (account: number, id: number) => found(account, 'id = ?', [id])[0],
  };
}
