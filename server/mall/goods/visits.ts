import { run, table } from '../../base/database';
import { dateText } from '@/resources/base/format';

// Who has visited the pages of a shop or its goods on which day. The shop's office sees the number of visits.
table(
  `CREATE TABLE mall_visits (
    mch INTEGER NOT NULL, day TEXT NOT NULL, account INTEGER NOT NULL REFERENCES accounts,
    PRIMARY KEY (mch, day, account)
  ) WITHOUT ROWID;`,
);

/** Counts a user's visit to a shop, once a day. */
export const noteVisit = (mch: number, { id: account }: { id: number }) =>
  run('INSERT OR IGNORE INTO mall_visits VALUES (?, ?, ?)', mch, dateText(new Date()), account);
