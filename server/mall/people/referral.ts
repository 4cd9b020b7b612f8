import { onJoin, type AccountRow } from '../../base/accountRecords';
import { onShared } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { timeChange } from '@/resources/base/format';

/** Who has brought whom to the mall. It stays so, and no chain of it leads back to its beginning. */
table(
  `CREATE TABLE mall_referrals (
    account INTEGER PRIMARY KEY REFERENCES accounts, referrer INTEGER NOT NULL REFERENCES accounts, since TEXT NOT NULL
  );
  CREATE INDEX mall_referrals_by ON mall_referrals (referrer, since);`,
);

/** Who has brought this person; nobody where they came by themselves. */
export const referrerOf = (account: number) =>
  row<AccountRow>(
    'SELECT accounts.* FROM mall_referrals JOIN accounts ON id = referrer WHERE account = ?',
    account,
  );

/** Who has brought this person, who has brought that one, and so on: so many levels up. */
export const peopleAbove = (account: number, levels = 3) =>
  rows<{ id: number }>(
    `WITH RECURSIVE above(id, level) AS (
       SELECT ?, 0 UNION ALL
       SELECT referrer, level + 1 FROM above JOIN mall_referrals ON account = id WHERE level < ?
     ) SELECT id FROM above WHERE level ORDER BY level`,
    account,
    levels,
  ).map(({ id }) => id);

/**
 * Whom somebody has brought, whom these have, and whom those: a table of `account`, `level` and `since` for queries,
 * which takes the id of that somebody.
 */
export const peopleBelow = `(
  WITH RECURSIVE below(account, level, since) AS (
    SELECT account, 1, since FROM mall_referrals WHERE referrer = ? UNION ALL
    SELECT next.account, level + 1, next.since FROM below JOIN mall_referrals AS next ON referrer = below.account
    WHERE level < 3
  ) SELECT * FROM below
)`;

const isBelow = (account: number, other: number) => peopleAbove(account, Infinity).includes(other);

/** Whoever has claimed a gift or a prize hasn't bought that. */
const hasBought = (account: number) =>
  Boolean(
    row(
      `SELECT 1 FROM mall_orders JOIN mall_order_lines AS line ON order_id = mall_orders.id
       WHERE account = ? AND is_pay = 1 AND (cost OR line.integral) LIMIT 1`,
      account,
    ),
  );

/** The phone goes on telling whose link it was, so this only looks things up for nearly every call. */
onShared(({ id: account }, sharer) => {
  if (row('SELECT 1 FROM mall_referrals WHERE account = ?', account) || hasBought(account)) return;
  const referrer = row<{ id: number }>('SELECT id FROM accounts WHERE id = ?', sharer)?.id;
  if (!referrer || referrer === account || isBelow(referrer, account)) return;
  insert('mall_referrals', { account, referrer, since: timeChange(Date.now()) });
});

/** Of two who become one, whoever stood above the other keeps their place; and who has bought is brought by nobody. */
onJoin((from, into) => {
  const gone = isBelow(into, from) ? into : isBelow(from, into) || hasBought(into) ? from : 0;
  run('DELETE FROM mall_referrals WHERE account = ?', gone);
});
