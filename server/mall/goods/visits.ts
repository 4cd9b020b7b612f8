import { run, table } from '../../base/database';
import { dateText } from '@/resources/base/format';

// Who has come to look around, at the pages of a shop or of its goods: once for each person and day.
table(
  `CREATE TABLE mall_visits (
    mch INTEGER NOT NULL, day TEXT NOT NULL, account INTEGER NOT NULL REFERENCES accounts,
    PRIMARY KEY (mch, day, account)
  ) WITHOUT ROWID;`,
);

export const noteVisit = (mch: number, { id }: { id: number }) =>
  run('INSERT OR IGNORE INTO mall_visits VALUES (?, ?, ?)', mch, dateText(new Date()), id);
