import { randomInt } from 'node:crypto';
import { IS_NEIGHBOUR_SQL } from '../../community/neighbourSeeds';
import { findGoods, goodsOf, optionsOf, goodsForPicker } from '../goods/goods';
import { takePieces, returnToStock } from '../goods/stock';
import { cardOffer, cardsFrom } from '../people/card';
import { couponRecord } from '../people/coupon';
import { payReward, undoReward } from '../people/rewards';
import { friendsFirstRewards, pastInvitations, runningInvitation, type Prize } from '../seeds/fission';
import { accountByPhone, demo, onAccountsMerged } from '../../base/accountRecords';
import { insert, row, rows, run, table } from '../../base/database';
import { scheduleJob, onJob } from '../../base/due';
import { centsText, timeChange } from '@/resources/base/format';
import { DAY, MINUTE } from '@/resources/base/time';
import { couponText } from '@/resources/mall/people/coupon';
import { CLAIM_PERIOD, type InviteReward, type RewardKind } from '@/resources/mall/plugins/fission';

/**
 * Stores the activities of "邀请有礼", their participants, and the rewards that users have won by taking part and by
 * inviting friends. fission.ts answers the calls.
 *
 * In names, a `prize` is a reward that an activity offers, and `won` one that a user has won.
 */

/** An invitation activity. When it ends, the next one with the same rewards begins. */
export interface Activity {
  id: number;
  name: string;
  /** The number of cells in the page's grid of friends and rewards. */
  number: number;
  /** The duration, and the end in milliseconds since 1970. */
  days: number;
  ends: number;
}

/** A reward of an activity. */
export interface PrizeRow {
  id: number;
  activity: number;
  kind: RewardKind;
  /** The number of friends who have to take part; 0: the first reward, which everybody gets. */
  people: number;
  /** The amount, in cents or points; a random one if `most` is larger than `least`. */
  least: number;
  most: number;
  /** The id of the coupon, the card, or the kind of goods; 0 for cash, balance and points. */
  what: number;
  /** Shown in place of the goods' own picture; empty without one. */
  picture: string;
}

/**
 * A reward that a user has won. Coupons, cards, points and balance are paid out at once; cash and goods have to be
 * claimed.
 */
export interface WonReward {
  id: number;
  account: number;
  /** The id of its `PrizeRow`. */
  prize: number;
  /** In cents or points. */
  amount: number;
  at: string;
  /** The deadline for claiming it. */
  until: string;
  /** 1: paid out or handed over. Rewards that are ordered have an `order_id` instead. */
  done: 0 | 1;
  /** 1: a piece of the goods is reserved for the winner; 0 again once they have ordered or received it. */
  aside: 0 | 1;
  order_id: number | null;
}

// fission_people has the participants; `inviter` is the user whose link has brought them. fission_won has the
// `WonReward`s. Their ids are never used again (AUTOINCREMENT), as the logs of points and balance name rewards by them.
table(
  `CREATE TABLE fission_activities (
    id INTEGER PRIMARY KEY, name TEXT NOT NULL, number INTEGER NOT NULL, days INTEGER NOT NULL, ends INTEGER NOT NULL
  );
  CREATE TABLE fission_prizes (
    id INTEGER PRIMARY KEY, activity INTEGER NOT NULL REFERENCES fission_activities, kind TEXT NOT NULL,
    people INTEGER NOT NULL, least INTEGER NOT NULL, most INTEGER NOT NULL, what INTEGER NOT NULL,
    picture TEXT NOT NULL
  );
  CREATE TABLE fission_people (
    id INTEGER PRIMARY KEY, activity INTEGER NOT NULL REFERENCES fission_activities,
    account INTEGER NOT NULL REFERENCES accounts, inviter INTEGER REFERENCES accounts, UNIQUE (activity, account)
  );
  CREATE INDEX fission_friends ON fission_people (activity, inviter);
  CREATE TABLE fission_won (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts,
    prize INTEGER NOT NULL REFERENCES fission_prizes, amount INTEGER NOT NULL, at TEXT NOT NULL, until TEXT NOT NULL,
    done INTEGER NOT NULL DEFAULT 0, aside INTEGER NOT NULL DEFAULT 0,
    order_id INTEGER REFERENCES mall_orders, UNIQUE (account, prize)
  );
  CREATE INDEX fission_ordered ON fission_won (order_id);`,
  seed,
);

export const findActivity = (id: number) =>
  row<Activity>('SELECT * FROM fission_activities WHERE id = ?', id);
export const prizesOf = (activity: number) =>
  rows<PrizeRow>('SELECT * FROM fission_prizes WHERE activity = ? ORDER BY people, id', activity);
export const findPrize = (id: number) => row<PrizeRow>('SELECT * FROM fission_prizes WHERE id = ?', id)!;
export const findWon = (id: number) => row<WonReward>('SELECT * FROM fission_won WHERE id = ?', id);
export const wonBy = (account: number, prize: number) =>
  row<WonReward>('SELECT * FROM fission_won WHERE account = ? AND prize = ?', account, prize);
export const participantIn = (activity: number, account: number) =>
  row<{ id: number; inviter: number | null }>(
    'SELECT id, inviter FROM fission_people WHERE activity = ? AND account = ?',
    activity,
    account,
  );

export const OVER_MESSAGE = '活动已结束';
export const isOver = ({ ends }: Activity) => ends <= Date.now();
/** Whether the deadline for claiming a reward has passed. */
export const isLate = ({ until }: WonReward) => until <= timeChange(Date.now());

/**
 * Whether the winner gets a reward by an order, as with goods for inviting friends. Cash, and goods that are the first
 * reward, are handed over by the customer service.
 */
export const needsOrder = ({ kind, people }: PrizeRow) => kind === 'goods' && people > 0;

const ACTIVITY_ENDS = 'fission activity ends';
/** Begins an activity, which still lacks its rewards, and schedules its end. */
function openActivity({ name, number, days }: Pick<Activity, 'name' | 'number' | 'days'>) {
  scheduleJob(
    days * DAY,
    ACTIVITY_ENDS,
    insert('fission_activities', { name, number, days, ends: Date.now() + days * DAY }),
  );
  return row<Activity>('SELECT * FROM fission_activities ORDER BY id DESC')!;
}
// When an activity ends, a new one with the same rewards begins.
onJob(ACTIVITY_ENDS, (ended) => {
  const { id } = openActivity(findActivity(Number(ended))!);
  for (const { id: _ended, ...prize } of prizesOf(Number(ended)))
    insert('fission_prizes', { ...prize, activity: id });
});

/** The running activity: the one that ends last. */
export const currentActivity = () => row<Activity>('SELECT * FROM fission_activities ORDER BY ends DESC')!;

/** Records a reward for its winner, and pays it out if that needs no claim. Runs in the caller's transaction. */
export function addReward(account: number, prize: PrizeRow) {
  const { kind, least, most, what } = prize;
  // Random amounts are multiples of 10 cents.
  const amount = most > least ? randomInt(least / 10, most / 10 + 1) * 10 : least;
  const until = findActivity(prize.activity)!.ends + CLAIM_PERIOD;
  const hasToBeClaimed = kind === 'cash' || kind === 'goods';
  const id = insert('fission_won', {
    account,
    prize: prize.id,
    amount,
    at: timeChange(Date.now()),
    until: timeChange(until),
    done: Number(!hasToBeClaimed),
  });
  if (kind === 'goods') reserveUntil(until, id);
  payReward(account, causeOf(id), '邀请有礼', {
    ...(kind === 'integral' && { integral: amount }),
    ...(kind === 'balance' && { balance: amount }),
    ...(kind === 'coupon' && { coupons: [what] }),
    ...(kind === 'card' && { cards: [what] }),
  });
  return findWon(id)!;
}
/** The name of a won reward in the logs of points and balance, and on the coupons and cards that it has brought. */
const causeOf = (won: number) => `fission ${won}`;

/** Adds a participant, who wins the first reward. */
export function addParticipant(activity: number, account: number, inviter: number | null = null) {
  insert('fission_people', { activity, account, inviter });
  return addReward(account, prizesOf(activity)[0]!);
}

// Every four days a simulated neighbour takes part, so that the page always shows a recent reward.
const NEIGHBOUR_ENTERS = 'fission neighbour comes';
const awaitNeighbour = () => scheduleJob(4 * DAY, NEIGHBOUR_ENTERS, '');
onJob(NEIGHBOUR_ENTERS, () => {
  const { id: activity } = currentActivity();
  const neighbour = row<{ id: number }>(
    `SELECT id FROM accounts WHERE ${IS_NEIGHBOUR_SQL}
       AND id NOT IN (SELECT account FROM fission_people WHERE activity = ?) ORDER BY id`,
    activity,
  );
  if (neighbour) addParticipant(activity, neighbour.id);
  awaitNeighbour();
});

/** Whether the winner can have the goods of a reward now: a piece is reserved or in stock. */
export const isAvailable = ({ aside, prize }: WonReward) =>
  Boolean(aside || row('SELECT 1 FROM mall_attrs WHERE id = ? AND stock > 0', findPrize(prize).what));

/** Reserves a piece for the winner. If the goods are sold out, the reward stays valid, and can be claimed later. */
export function reservePiece(won: WonReward) {
  if (won.aside || !isAvailable(won)) return;
  takePieces(findPrize(won.prize).what, 1);
  run('UPDATE fission_won SET aside = 1 WHERE id = ?', won.id);
}

/** Puts a reserved piece back into the stock. */
function releasePiece({ id, prize }: WonReward) {
  if (run('UPDATE fission_won SET aside = 0 WHERE id = ? AND aside = 1', id).changes)
    returnToStock(findPrize(prize).what, 1);
}

const DEADLINE_PASSES = 'fission reward late';
/** Reserves the goods of a reward until its deadline. */
function reserveUntil(until: number, id: number) {
  reservePiece(findWon(id)!);
  scheduleJob(until - Date.now(), DEADLINE_PASSES, id);
}
onJob(DEADLINE_PASSES, (id) => {
  const won = findWon(Number(id));
  if (won) releasePiece(won);
});

// When two accounts are merged that have both won the same reward, the user keeps only one of the two. If one was
// ordered or handed over already, the other is deleted.
onAccountsMerged((from, into) => {
  for (const won of rows<WonReward>('SELECT * FROM fission_won WHERE account = ?', from)) {
    const other = wonBy(into, won.prize);
    if (!other) continue;
    const isClaimed = ({ done, order_id }: WonReward) => Boolean(done || order_id);
    const duplicate = isClaimed(won) && !isClaimed(other) ? other : won;
    // The balances of both accounts were added up before, in that of `into`.
    undoReward(into, causeOf(duplicate.id));
    releasePiece(duplicate);
    run('DELETE FROM fission_won WHERE id = ?', duplicate.id);
  }
});

const goodsOfKind = (attr: number) =>
  goodsOf(row<{ goods: number }>('SELECT goods FROM mall_attrs WHERE id = ?', attr)!.goods);

function nameOf({ kind, what }: PrizeRow) {
  if (kind === 'coupon') return couponText(couponRecord(what));
  if (kind === 'card') return cardOffer(what).name;
  return kind === 'goods' ? goodsOfKind(what).name : '';
}

export const amountText = (kind: RewardKind, amount: number) =>
  kind === 'cash' || kind === 'balance' ? centsText(amount) : String(amount);

/** The fields that tell what a reward is; `amount` is what the user has won, or else the most that can be won. */
export const giftOf = (prize: PrizeRow, amount = prize.most) => ({
  // The app expects the kind in this field.
  status: prize.kind,
  real_reward: amountText(prize.kind, amount),
  name: nameOf(prize),
  cover_pic: prize.picture || (prize.kind === 'goods' ? goodsOfKind(prize.what).cover : ''),
});

/** The goods of a reward, as the checkout page expects them. */
export function goodsWon({ kind, what }: PrizeRow) {
  if (kind !== 'goods') return;
  const { id } = goodsOfKind(what);
  return { id, attr: optionsOf(what), attr_id: what };
}

/**
 * A reward as the activity's page shows it to a user. `isReached`: they have invited enough friends for it. `account`
 * is 0 for visitors.
 */
export function shownReward(prize: PrizeRow, isReached: boolean, account = 0): InviteReward {
  const { id, kind, people, least, most, what } = prize;
  const won = wonBy(account, id);
  const [card] = won && kind === 'card' ? cardsFrom(account, causeOf(won.id)) : [];
  return {
    ...giftOf(prize, won?.amount),
    // 0: the first reward. 1: a reward for inviting friends.
    type: people ? 1 : 0,
    // 1: the user has it. -1: they can take it. -2: they have to invite more friends.
    is_exchange: won ? 1 : isReached ? -1 : -2,
    people_number: people,
    reward_id: id,
    // The range of a random amount of cash, in yuan; `max_number` is 0 if the amount is fixed.
    min_number: least / 100,
    max_number: most > least ? most / 100 : 0,
    ...(kind === 'coupon' && { coupon: { id: what } }),
    ...(card && { card: { user_card_id: card.id } }),
  };
}

/** The id of the kind, coupon or card that a seed names; 0 for other rewards. */
function findRecord({ kind, what = '' }: Prize) {
  if (kind === 'goods') {
    const { id } = findGoods('instr(name, ?) = 1', what)[0]!;
    return goodsForPicker(id).attr.find(({ stock }) => stock)!.id;
  }
  if (kind !== 'coupon' && kind !== 'card') return 0;
  return row<{ id: number }>(`SELECT id FROM mall_${kind}s WHERE instr(name, ?) = 1`, what)!.id;
}

/** Adds the rewards of the seeds to an activity. */
function addPrizes(activity: number, prizes: Prize[]) {
  for (const prize of prizes) {
    const { kind, people, amount = 1, picture = '' } = prize;
    // The seeds have money in yuan, the table in cents.
    const unit = kind === 'cash' || kind === 'balance' ? 100 : 1;
    const [least, most] = [amount].flat() as [number, number?];
    insert('fission_prizes', {
      activity,
      kind,
      people,
      what: findRecord(prize),
      picture,
      least: least * unit,
      most: (most ?? least) * unit,
    });
  }
  return prizesOf(activity);
}

/** Creates past activities with the rewards of the demo resident, and the running one with their friends. */
function seed() {
  const resident = accountByPhone(demo.resident)!;
  const setWinningTime = (won: WonReward, at: number) =>
    run('UPDATE fission_won SET at = ? WHERE id = ?', timeChange(at), won.id);

  // `ends` of a seed is a number of days from now, negative for past activities. `open` has the kinds of rewards that
  // the resident hasn't claimed.
  for (const { name, number, ends: endDay, prizes, open } of [...pastInvitations].reverse()) {
    const ends = Date.now() + endDay * DAY;
    const activity = insert('fission_activities', { name, number, days: 10, ends });
    insert('fission_people', { activity, account: resident.id, inviter: null });
    const until = ends + CLAIM_PERIOD;
    addPrizes(activity, prizes).forEach((prize, index) => {
      const isUnclaimed = open.includes(prize.kind);
      const id = insert('fission_won', {
        account: resident.id,
        prize: prize.id,
        amount: prize.least,
        until: timeChange(until),
        // One reward each day, at different times.
        at: timeChange(ends - (9 - index) * DAY - index * 47 * MINUTE),
        done: Number(!isUnclaimed),
      });
      if (isUnclaimed && prize.kind === 'goods' && until > Date.now()) reserveUntil(until, id);
    });
  }

  const { name, number, ends: days, prizes } = runningInvitation;
  const activity = openActivity({ name, number, days });
  const [first, coupon] = addPrizes(activity.id, prizes) as [PrizeRow, PrizeRow];
  /**
   * Adds a participant as if `minutes` ago, whose first reward was `cents`. This reward is cash, which isn't paid out
   * before it is claimed: so its amount can still be changed.
   */
  const addEarlier = (account: number, inviter: number | null, cents: number, minutes: number) => {
    const won = addParticipant(activity.id, account, inviter);
    run('UPDATE fission_won SET amount = ? WHERE id = ?', cents, won.id);
    setWinningTime(won, Date.now() - minutes * MINUTE);
  };
  addEarlier(resident.id, null, first.most, 2 * 24 * 60);
  // The resident's friends, one about every hour; the last one took part three minutes ago.
  rows<{ id: number }>(
    `SELECT id FROM accounts WHERE ${IS_NEIGHBOUR_SQL} ORDER BY id LIMIT ?`,
    friendsFirstRewards.length,
  ).forEach(({ id }, index) =>
    addEarlier(
      id,
      resident.id,
      friendsFirstRewards[index]! * 100,
      (friendsFirstRewards.length - index) * 63 - 60,
    ),
  );
  setWinningTime(addReward(resident.id, coupon), Date.now() - 300 * MINUTE);
  awaitNeighbour();
}
