import { onAccountsMerged, type AccountRow } from '../../base/accountRecords';
import { onSharedLink } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { timeChange } from '@/resources/base/format';

/**
 * Referrals: the user `referrer` brought the user `account` to the mall, by a shared link. A referral never changes,
 * and referrals never form a circle.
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

/**
 * The ids of a user's referrer (level 1), the referrer's own referrer (2), and so on, up to `levels`. The user, at
 * level 0, is left out.
 */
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

// Once a shared link was opened, the app sends the sharer's id with nearly every call, so most of these calls change
// nothing.
onSharedLink(({ id: account }, sharer) => {
  if (row('SELECT 1 FROM mall_referrals WHERE account = ?', account) || hasBought(account)) return;
  const referrer = row<{ id: number }>('SELECT id FROM accounts WHERE id = ?', sharer)?.id;
  if (!referrer || referrer === account || isBelow(referrer, account)) return;
  insert('mall_referrals', { account, referrer, since: timeChange(Date.now()) });
});

// When the account `from` becomes part of `into`, referrals that don't fit any more are deleted. If both accounts still
// have one then, `mergeAccounts` keeps that of `into`.
onAccountsMerged((from, into) => {
  const deleteReferralOf = (account: number) => run('DELETE FROM mall_referrals WHERE account = ?', account);
  // If one account was brought by the other, directly or not, its referral would form a circle.
  if (isBelow(into, from)) deleteReferralOf(into);
  else if (isBelow(from, into)) deleteReferralOf(from);
  // Users can't get a referrer after their first purchase, so `into` doesn't take over that of `from`.
  else if (hasBought(into)) deleteReferralOf(from);
});
