import { Refusal } from '../../base/answer';
import { insert, row, run, table } from '../../base/database';
import type { Game } from '@/resources/mall/game';

// How often somebody can still play, by what has brought it.
table(`CREATE TABLE mall_chances (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, game TEXT NOT NULL, num INTEGER NOT NULL,
    cause TEXT NOT NULL
  );
  CREATE INDEX mall_chances_of ON mall_chances (account, game);
  CREATE INDEX mall_chances_from ON mall_chances (cause);`);

export const giveChances = (account: number, game: Game, num: number, cause = '') =>
  insert('mall_chances', { account, game, num, cause });

export const chancesOf = (account: number, game: Game) =>
  row<{ num: number }>(
    'SELECT coalesce(sum(num), 0) AS num FROM mall_chances WHERE account = ? AND game = ?',
    ...[account, game],
  )!.num;

/** The oldest one is used up first. */
export function useChance(account: number, game: Game) {
  const used = run(
    `UPDATE mall_chances SET num = num - 1
     WHERE id = (SELECT min(id) FROM mall_chances WHERE account = ? AND game = ? AND num > 0)`,
    ...[account, game],
  );
  if (!used.changes) throw new Refusal('您的抽奖次数已用完');
}

/** What has brought them is undone: those that weren't used go with it. */
export const takeChances = (cause: string) => run('UPDATE mall_chances SET num = 0 WHERE cause = ?', cause);
