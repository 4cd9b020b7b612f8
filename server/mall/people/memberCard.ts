import { accountByPhone, demo } from '../../base/accounts';
import { insert, row, table } from '../../base/database';
import { timeChange, timeOf } from '@/resources/base/format';

const DAY = 86_400_000;

/** For how long somebody holds the paid member card, each time with what has brought it. */
table(
  `CREATE TABLE mall_member_cards (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, begins TEXT NOT NULL, until TEXT NOT NULL,
    cause TEXT NOT NULL
  );
  CREATE INDEX mall_member_cards_of ON mall_member_cards (account, until);`,
  () => giveMemberDays(accountByPhone(demo.member)!.id, 365),
);

/** The last time that counts; none for whoever isn't a member. */
export const memberCardOf = (account: number) =>
  row<{ begins: string; until: string }>(
    'SELECT begins, until FROM mall_member_cards WHERE account = ? AND until > ? ORDER BY until DESC',
    ...[account, timeChange(Date.now())],
  );

/** Somebody holds the card for so many days more: from now, or from where the one that they have ends. */
export function giveMemberDays(account: number, days: number, cause = '') {
  const begins = memberCardOf(account)?.until ?? timeChange(Date.now());
  const until = timeChange(timeOf(begins) + days * DAY);
  return insert('mall_member_cards', { account, begins, until, cause });
}
