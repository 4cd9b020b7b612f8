import { accountByPhone, demo, onAccountsMerged } from '../../base/accountRecords';
import { insert, row, rows, run, table } from '../../base/database';
import { timeChange, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/**
 * The periods for which users hold the paid member card, each with the purchase that brought it. A user's periods
 * follow one another.
 */
table(
  `CREATE TABLE mall_member_cards (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, begins TEXT NOT NULL, until TEXT NOT NULL,
    cause TEXT NOT NULL
  );
  CREATE INDEX mall_member_cards_of ON mall_member_cards (account, until);`,
  () => giveMemberDays(accountByPhone(demo.member)!.id, 365),
);

/** A period for which a user holds the card. */
interface Term {
  begins: string;
  until: string;
  /** The purchase or action that brought the period: "order 12"; empty for demo data. */
  cause: string;
}

/** A user's present and later periods with the paid member card, in their order. */
export const memberTerms = (account: number) =>
  rows<Term & { id: number }>(
    'SELECT * FROM mall_member_cards WHERE account = ? AND until > ? ORDER BY until',
    account,
    timeChange(Date.now()),
  );

/**
 * The begin and end of a user's present and later periods together; undefined for users without the card. For these,
 * `HAVING` drops the empty row that `min` and `max` would answer.
 */
export const memberCardOf = (account: number) =>
  row<Pick<Term, 'begins' | 'until'>>(
    `SELECT min(begins) AS begins, max(until) AS until FROM mall_member_cards WHERE account = ? AND until > ?
     HAVING until`,
    account,
    timeChange(Date.now()),
  );

/** When the user's next period would begin: after the present ones, or now. */
const nextBegin = (account: number) => memberCardOf(account)?.until ?? timeChange(Date.now());

/** Gives a user the paid member card for `days` more: from now, or from the end of the present periods. */
export function giveMemberDays(account: number, days: number, cause = '') {
  const begins = nextBegin(account);
  const until = timeChange(timeOf(begins) + days * DAY);
  return insert('mall_member_cards', { account, begins, until, cause });
}

// When the account `from` becomes part of `into`, what is left of its periods is added after those of `into`.
onAccountsMerged((from, into) => {
  // If `into` has no periods, those of `from` only change their account, which happens automatically.
  if (!memberCardOf(into)) return;
  for (const { id, begins, until } of memberTerms(from)) {
    const msLeft = timeOf(until) - Math.max(timeOf(begins), Date.now());
    const newBegin = nextBegin(into);
    run(
      'UPDATE mall_member_cards SET account = ?, begins = ?, until = ? WHERE id = ?',
      into,
      newBegin,
      timeChange(timeOf(newBegin) + msLeft),
      id,
    );
  }
});
