import { onAccountsMerged, type AccountRow } from '../../base/accountRecords';
import { onSharedLink } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { timeChange } from '@/resources/base/format';

/**
 * The user who brought another one to the mall, by a shared link. A referral never changes, and referrals never form a
 * circle.
 */
table(
  `CREATE TABLE mall_referrals (
    account INTEGER PRIMARY KEY REFERENCES accounts, referrer INTEGER NOT NULL REFERENCES accounts, since TEXT NOT NULL
  );
  CREATE INDEX mall_referrals_by ON mall_referrals (referrer, since);`,
);

/** The user who brought this one to the mall; undefined if nobody did. */
export const referrerOf = (account: number) =>
  row<AccountRow>(
    'SELECT accounts.* FROM mall_referrals JOIN accounts ON id = referrer WHERE account = ?',
    account,
  );

/** The ids of a user's referrer, that one's referrer, and so on, up to `levels`. */
export const referrersOf = (account: number, levels = 3) =>
  rows<{ id: number }>(
    `WITH RECURSIVE above(id, level) AS (
       SELECT ?, 0 UNION ALL
       SELECT referrer, level + 1 FROM above JOIN mall_referrals ON account = id WHERE level < ?
     ) SELECT id FROM above WHERE level ORDER BY level`,
    account,
    levels,
  ).map(({ id }) => id);

/**
 * All users brought by a user, by those, and so on for three levels, as a table in SQL with `account`, `level` and
 * `since`. Its parameter is the user's id.
 */
export const REFERRED_SQL = `(
  WITH RECURSIVE below(account, level, since) AS (
    SELECT account, 1, since FROM mall_referrals WHERE referrer = ? UNION ALL
    SELECT next.account, level + 1, next.since FROM below JOIN mall_referrals AS next ON referrer = below.account
    WHERE level < 3
  ) SELECT * FROM below
)`;

/** Whether `account` was brought to the mall by `other`, directly or through further users. */
const isBelow = (account: number, other: number) => referrersOf(account, Infinity).includes(other);

/** Whether a user has bought something in the mall; gifts and prizes don't count. */
const hasBought = (account: number) =>
  Boolean(
    row(
      `SELECT 1 FROM mall_orders JOIN mall_order_lines AS line ON order_id = mall_orders.id
       WHERE account = ? AND is_pay = 1 AND (cost OR line.integral) LIMIT 1`,
      account,
    ),
  );

// Phones send the id of the user whose link was opened with nearly every call, so most of these change nothing.
onSharedLink(({ id: account }, sharer) => {
  if (row('SELECT 1 FROM mall_referrals WHERE account = ?', account) || hasBought(account)) return;
  const referrer = row<{ id: number }>('SELECT id FROM accounts WHERE id = ?', sharer)?.id;
  if (!referrer || referrer === account || isBelow(referrer, account)) return;
  insert('mall_referrals', { account, referrer, since: timeChange(Date.now()) });
});

/**
 * When two accounts become one: if one was brought by the other, directly or not, its referral is deleted, as it would
 * form a circle. If the remaining account has already bought something, it gets no referrer from the other one.
 */
onAccountsMerged((from, into) => {
  const removed = isBelow(into, from) ? into : isBelow(from, into) || hasBought(into) ? from : 0;
  run('DELETE FROM mall_referrals WHERE account = ?', removed);
});
