import { accountByPhone, demo, type AccountRow } from '../base/accounts';
import { insert, row, table } from '../base/database';

/** What the mall knows somebody as; everybody else is a neighbour like all others. */
export const levels = { member: 1, partner: 2 } as const;

table(
  'CREATE TABLE mall_members (account INTEGER PRIMARY KEY REFERENCES accounts, level INTEGER NOT NULL);',
  () => {
    insert('mall_members', { account: accountByPhone(demo.recycler)!.id, level: levels.member });
    insert('mall_members', { account: accountByPhone(demo.owner)!.id, level: levels.partner });
  },
);

export const levelOf = (user?: Pick<AccountRow, 'id'>) =>
  user
    ? (row<{ level: number }>('SELECT level FROM mall_members WHERE account = ?', user.id)?.level ?? 0)
    : 0;

/** As others read somebody's name: "林**" */
export const masked = (name: string) => `${[...name][0] ?? ''}**`;
