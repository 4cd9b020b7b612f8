import { accountByPhone, demo, onJoin } from '../../base/accountRecords';
import { insert, row, rows, run, table } from '../../base/database';
import { timeChange, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';

/** For how long somebody holds the paid member card, each time with what has brought it; one follows the other. */
table(
  `CREATE TABLE mall_member_cards (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, begins TEXT NOT NULL, until TEXT NOT NULL,
    cause TEXT NOT NULL
  );
  CREATE INDEX mall_member_cards_of ON mall_member_cards (account, until);`,
  () => giveMemberDays(accountByPhone(demo.member)!.id, 365),
);

interface Term {
  begins: string;
  until: string;
  cause: string;
}

/** What somebody has of it now and later, one after the other. */
export const memberTerms = (account: number) =>
  rows<Term & { id: number }>(
    'SELECT * FROM mall_member_cards WHERE account = ? AND until > ? ORDER BY until',
    account,
    timeChange(Date.now()),
  );

/** Since when and until when somebody holds it, with all that follows; none for whoever isn't a member. */
export const memberCardOf = (account: number) =>
  row<Pick<Term, 'begins' | 'until'>>(
    `SELECT min(begins) AS begins, max(until) AS until FROM mall_member_cards WHERE account = ? AND until > ?
     HAVING until`,
    account,
    timeChange(Date.now()),
  );

/** Where the next time of somebody begins. */
const nextOf = (account: number) => memberCardOf(account)?.until ?? timeChange(Date.now());

/** Somebody holds the card for so many days more: from now, or from where the one that they have ends. */
export function giveMemberDays(account: number, days: number, cause = '') {
  const begins = nextOf(account);
  const until = timeChange(timeOf(begins) + days * DAY);
  return insert('mall_member_cards', { account, begins, until, cause });
}

// Whoever has paid for two cards has both, one after the other.
onJoin((from, into) => {
  if (!memberCardOf(into)) return;
  for (const { id, begins, until } of memberTerms(from)) {
    const left = timeOf(until) - Math.max(timeOf(begins), Date.now());
    const next = nextOf(into);
    run(
      'UPDATE mall_member_cards SET account = ?, begins = ?, until = ? WHERE id = ?',
      into,
      next,
      timeChange(timeOf(next) + left),
      id,
    );
  }
});
