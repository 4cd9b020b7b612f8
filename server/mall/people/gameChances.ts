import { Refusal } from '../../base/answer';
import { insert, row, run, table } from '../../base/database';
import { dateText } from '@/resources/base/format';
import { ORDER_CHANCES, type Game } from '@/resources/mall/plugins/prizeGames';

// How often somebody can still play, by what has brought it, and how many those were; below 0 more were used than stay.
table(`CREATE TABLE mall_chances (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, game TEXT NOT NULL, given INTEGER NOT NULL,
    num INTEGER NOT NULL, cause TEXT NOT NULL, day TEXT NOT NULL
  );
  CREATE INDEX mall_chances_of ON mall_chances (account, game);
  CREATE INDEX mall_chances_from ON mall_chances (cause);`);

export const giveChances = (account: number, game: Game, num: number, cause = '') =>
  insert('mall_chances', { account, game, given: num, num, cause, day: dateText(new Date()) });

export const chancesOf = (account: number, game: Game) =>
  row<{ num: number }>(
    'SELECT max(0, coalesce(sum(num), 0)) AS num FROM mall_chances WHERE account = ? AND game = ?',
    account,
    game,
  )!.num;

/** The oldest one is used up first. */
export function useChance(account: number, game: Game) {
  if (!chancesOf(account, game)) throw new Refusal('暂无抽奖机会，看看怎样获得吧');
  run(
    `UPDATE mall_chances SET num = num - 1
     WHERE id = (SELECT min(id) FROM mall_chances WHERE account = ? AND game = ? AND num > 0)`,
    account,
    game,
  );
}

/** What an order brings. More than a few a day could be won with and returned. */
export const orderChances = {
  ...ORDER_CHANCES,
  for(account: number, cents: number) {
    const { given } = row<{ given: number }>(
      `SELECT coalesce(sum(given), 0) AS given FROM mall_chances
       WHERE account = ? AND game = ? AND day = ? AND cause LIKE 'order %'`,
      account,
      orderChances.game,
      dateText(new Date()),
    )!;
    return Math.max(0, Math.min(Math.floor(cents / orderChances.each), orderChances.most - given));
  },
  /** How many stay while so much is kept of it: a little money back for what came damaged takes none. */
  left: (cents: number) => Math.round(cents / orderChances.each),
};

/** What has brought them stood there twice: those that weren't used go. */
export const dropChances = (cause: string) =>
  run('UPDATE mall_chances SET num = min(num, 0) WHERE cause = ?', cause);

/**
 * What has brought them is undone, or brings only `kept` by now. Those that were used are missing from then on, and the
 * next ones make up for them: or one buys, plays, and returns the goods, without end.
 */
export const takeChances = (cause: string, kept = 0) =>
  run(
    'UPDATE mall_chances SET num = num - given + ?, given = ? WHERE cause = ? AND given > ?',
    kept,
    kept,
    cause,
    kept,
  );
