import { Refusal } from '../../base/answer';
import { insert, row, run, table } from '../../base/database';
import { dateText } from '@/resources/base/format';
import { ORDER_CHANCES, type Game } from '@/resources/mall/plugins/prizeGames';

// Users' chances to play a prize game, by what brought them (`cause`, such as "order 12"): how many were given out
// (`given`), and how many are left (`num`). `num` is below 0 if chances were taken back after the user had used them.
table(`CREATE TABLE mall_chances (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, game TEXT NOT NULL, given INTEGER NOT NULL,
    num INTEGER NOT NULL, cause TEXT NOT NULL, day TEXT NOT NULL
  );
  CREATE INDEX mall_chances_of ON mall_chances (account, game);
  CREATE INDEX mall_chances_from ON mall_chances (cause);`);

export const giveChances = (account: number, game: Game, num: number, cause = '') =>
  insert('mall_chances', { account, game, given: num, num, cause, day: dateText(new Date()) });

/** The number of chances that a user has left. */
export const chancesOf = (account: number, game: Game) =>
  row<{ num: number }>(
    'SELECT max(0, coalesce(sum(num), 0)) AS num FROM mall_chances WHERE account = ? AND game = ?',
    account,
    game,
  )!.num;

/** Uses up the user's oldest chance. */
export function useChance(account: number, game: Game) {
  if (!chancesOf(account, game)) throw new Refusal('暂无抽奖机会，看看怎样获得吧');
  run(
    `UPDATE mall_chances SET num = num - 1
     WHERE id = (SELECT min(id) FROM mall_chances WHERE account = ? AND game = ? AND num > 0)`,
    account,
    game,
  );
}

/**
 * The chances that orders bring for one of the games: one for each `each` cents, at most `most` per day. Without that
 * limit a user could buy, win prizes and return the goods, again and again.
 */
export const orderChances = {
  ...ORDER_CHANCES,
  /** The number of chances for a new order that costs `cents`. */
  earnedBy(account: number, cents: number) {
    const { given } = row<{ given: number }>(
      `SELECT coalesce(sum(given), 0) AS given FROM mall_chances
       WHERE account = ? AND game = ? AND day = ? AND cause LIKE 'order %'`,
      account,
      orderChances.game,
      dateText(new Date()),
    )!;
    return Math.max(0, Math.min(Math.floor(cents / orderChances.each), orderChances.most - given));
  },
  /**
   * The number of chances that an order keeps if `cents` of it aren't refunded. It is rounded, so that a small refund
   * for damage takes none.
   */
  keptFor: (cents: number) => Math.round(cents / orderChances.each),
};

/**
 * Removes the unused chances of a cause. If two merged accounts both had the same reward, this takes one of the two
 * back: each has its own cause.
 */
export const dropUnusedChances = (cause: string) =>
  run('UPDATE mall_chances SET num = min(num, 0) WHERE cause = ?', cause);

/**
 * Reduces the chances of a cause to `kept`, after a refund. Chances that were already used count against later ones:
 * else a user could buy, play and return the goods without end. The user has used `given - num` chances, so `kept`
 * minus these are left.
 */
export const reduceChances = (cause: string, kept = 0) =>
  run(
    'UPDATE mall_chances SET num = num - given + ?, given = ? WHERE cause = ? AND given > ?',
    kept,
    kept,
    cause,
    kept,
  );
