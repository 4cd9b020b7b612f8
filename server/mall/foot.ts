/*
 * Records which goods an account looked at on which day, counts these records and hands `join` a
 * menu entry.
 */
import { join } from './plugins';
import type { AccountRow } from '../base/accounts';
import { row, run, table } from '../base/database';
import { dateText } from '@/resources/base/format';

/** What people have looked at: one for each goods and day. */
table(
  `CREATE TABLE mall_footprints (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, goods INTEGER NOT NULL REFERENCES mall_goods,
    day TEXT NOT NULL, at INTEGER NOT NULL,
    UNIQUE (account, day, goods)
  );`,
);

join({ menu: () => [{ name: '我的足迹', picture: 'foot', page: '/pages/foot/index/index', place: 40 }] });

/**
 * Counts rows, so the same goods seen on two days count twice.
 */
export const footprintsOf = (account: number) =>
  row<{ count: number }>('SELECT count(*) AS count FROM mall_footprints WHERE account = ?', account)!.count;

export function leaveFootprint({ id: account }: Pick<AccountRow, 'id'>, goods: number, at = Date.now()) {
  // A second look on the same day hits the unique key and only moves `at` to the later call's
  // time; the row keeps its id.
  run(
    `INSERT INTO mall_footprints (account, goods, day, at) VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET at = excluded.at`,
    ...[account, goods, dateText(new Date(at)), at],
  );
}
