import { run, table } from '../../base/database';
import { dateText } from '@/resources/base/format';

// Visits to the pages of a shop or its goods, once for each user and day.
table(
  `CREATE TABLE mall_visits (
    mch INTEGER NOT NULL, day TEXT NOT NULL, account INTEGER NOT NULL REFERENCES accounts,
    PRIMARY KEY (mch, day, account)
  ) WITHOUT ROWID;`,
);

export const noteVisit = (mch: number, { id }: { id: number }) =>
  run('INSERT OR IGNORE INTO mall_visits VALUES (?, ?, ?)', mch, dateText(new Date()), id);
