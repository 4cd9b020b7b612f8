import { randomInt } from 'node:crypto';
import '../../community/neighbourSeeds';
import { findGoods, goodsOf, optionsOf, pickable } from '../goods/goods';
import { putAside, putBack } from '../goods/stock';
import { cardOffer, cardsFrom } from '../people/card';
import { couponRecord } from '../people/coupon';
import { payOut, undoReward } from '../people/rewards';
import { friendsGot, over, running, type Prize } from '../seeds/fission';
import { accountByPhone, demo, onJoin } from '../../base/accountRecords';
import { insert, row, rows, run, table } from '../../base/database';
import { dueIn, onDue } from '../../base/due';
import { centsText, timeChange } from '@/resources/base/format';
import { DAY, MINUTE } from '@/resources/base/time';
import { couponText } from '@/resources/mall/people/coupon';
import { CLAIMED_WITHIN, type InviteReward, type RewardKind } from '@/resources/mall/plugins/fission';

export interface Activity {
  id: number;
  name: string;
  number: number;
  days: number;
  ends: number;
}

export interface PrizeRow {
  id: number;
  activity: number;
  kind: RewardKind;
  people: number;
  /** Cents or points. */
  least: number;
  most: number;
  /** The coupon, the card, or the kind of goods. */
  what: number;
  /** In place of the goods' own. */
  picture: string;
}

/** What somebody has won. Coupons, cards, points and balance are theirs at once; all else waits to be claimed. */
export interface Won {
  id: number;
  account: number;
  prize: number;
  amount: number;
  at: string;
  until: string;
  done: 0 | 1;
  /** 1: a piece of the goods is put aside for them. */
  aside: 0 | 1;
  order_id: number | null;
}

// What a reward has brought is told by its id, which is never given out again.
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
export const findWon = (id: number) => row<Won>('SELECT * FROM fission_won WHERE id = ?', id);
export const wonBy = (account: number, prize: number) =>
  row<Won>('SELECT * FROM fission_won WHERE account = ? AND prize = ?', account, prize);
export const personIn = (activity: number, account: number) =>
  row<{ id: number; inviter: number | null }>(
    'SELECT id, inviter FROM fission_people WHERE activity = ? AND account = ?',
    activity,
    account,
  );

export const OVER = '活动已结束';
export const isOver = ({ ends }: Activity) => ends <= Date.now();
export const isLate = ({ until }: Won) => until <= timeChange(Date.now());

/** Goods for friends are ordered. What else somebody doesn't have at once is handed over by the customer service. */
export const isOrdered = ({ kind, people }: PrizeRow) => kind === 'goods' && people > 0;

// One that is over begins anew, with the same rewards.
const ENDS = 'fission activity ends';
function open({ name, number, days }: Pick<Activity, 'name' | 'number' | 'days'>) {
  dueIn(
    days * DAY,
    ENDS,
    insert('fission_activities', { name, number, days, ends: Date.now() + days * DAY }),
  );
  return row<Activity>('SELECT * FROM fission_activities ORDER BY id DESC')!;
}
onDue(ENDS, (before) => {
  const { id } = open(findActivity(Number(before))!);
  for (const { id: _before, ...prize } of prizesOf(Number(before)))
    insert('fission_prizes', { ...prize, activity: id });
});

export const current = () => row<Activity>('SELECT * FROM fission_activities ORDER BY ends DESC')!;

/** Somebody has won something; belongs into the transaction of that. */
export function win(account: number, prize: PrizeRow) {
  const { kind, least, most, what } = prize;
  // In whole jiao.
  const amount = most > least ? randomInt(least / 10, most / 10 + 1) * 10 : least;
  const until = findActivity(prize.activity)!.ends + CLAIMED_WITHIN;
  const waits = kind === 'cash' || kind === 'goods';
  const id = insert('fission_won', {
    account,
    prize: prize.id,
    amount,
    at: timeChange(Date.now()),
    until: timeChange(until),
    done: Number(!waits),
  });
  if (kind === 'goods') keepUntil(until, id);
  payOut(account, causeOf(id), '邀请有礼', {
    ...(kind === 'integral' && { integral: amount }),
    ...(kind === 'balance' && { balance: amount }),
    ...(kind === 'coupon' && { coupons: [what] }),
    ...(kind === 'card' && { cards: [what] }),
  });
  return findWon(id)!;
}
const causeOf = (won: number) => `fission ${won}`;

/** Somebody takes part from now on, and has the first reward. */
export function enter(activity: number, account: number, inviter: number | null = null) {
  insert('fission_people', { activity, account, inviter });
  return win(account, prizesOf(activity)[0]!);
}

// Neighbours go on coming: there is always somebody who has just got something.
const COMES = 'fission neighbour comes';
const awaitNeighbour = () => dueIn(4 * DAY, COMES, '');
onDue(COMES, () => {
  const { id: activity } = current();
  const neighbour = row<{ id: number }>(
    `SELECT id FROM accounts WHERE phone IS NULL AND headerimg IS NOT NULL
       AND id NOT IN (SELECT account FROM fission_people WHERE activity = ?) ORDER BY id`,
    activity,
  );
  if (neighbour) enter(activity, neighbour.id);
  awaitNeighbour();
});

/** Whether whoever has won some goods can have them now. */
export const isThere = ({ aside, prize }: Won) =>
  Boolean(aside || row('SELECT 1 FROM mall_attrs WHERE id = ? AND stock > 0', findPrize(prize).what));

/** Puts a piece aside for them. If none is left, the reward is theirs all the same: they come for it later. */
export function keepPiece(won: Won) {
  if (won.aside || !isThere(won)) return;
  putAside(findPrize(won.prize).what, 1);
  run('UPDATE fission_won SET aside = 1 WHERE id = ?', won.id);
}

/** They can't come for it any more: somebody else can buy it. */
function releasePiece({ id, prize }: Won) {
  if (run('UPDATE fission_won SET aside = 0 WHERE id = ? AND aside = 1', id).changes)
    putBack(findPrize(prize).what, 1);
}

const LATE = 'fission reward late';
function keepUntil(until: number, id: number) {
  keepPiece(findWon(id)!);
  dueIn(until - Date.now(), LATE, id);
}
onDue(LATE, (id) => {
  const won = findWon(Number(id));
  if (won) releasePiece(won);
});

// Whoever had two accounts has each reward once: the one that was ordered or handed over, if there is such.
onJoin((from, into) => {
  for (const won of rows<Won>('SELECT * FROM fission_won WHERE account = ?', from)) {
    const other = wonBy(into, won.prize);
    if (!other) continue;
    const isHad = ({ done, order_id }: Won) => Boolean(done || order_id);
    const gone = isHad(won) && !isHad(other) ? other : won;
    undoReward(into, causeOf(gone.id));
    releasePiece(gone);
    run('DELETE FROM fission_won WHERE id = ?', gone.id);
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

export const giftOf = (prize: PrizeRow, amount = prize.most) => ({
  status: prize.kind,
  real_reward: amountText(prize.kind, amount),
  name: nameOf(prize),
  cover_pic: prize.picture || (prize.kind === 'goods' ? goodsOfKind(prize.what).cover : ''),
});

/** The goods of a reward, as the checkout page wants them. */
export function goodsWon({ kind, what }: PrizeRow) {
  if (kind !== 'goods') return;
  const { id } = goodsOfKind(what);
  return { id, attr: optionsOf(what), attr_id: what };
}

export function shownReward(prize: PrizeRow, isReached: boolean, account = 0): InviteReward {
  const { id, kind, people, least, most, what } = prize;
  const won = wonBy(account, id);
  const [card] = won && kind === 'card' ? cardsFrom(account, causeOf(won.id)) : [];
  return {
    ...giftOf(prize, won?.amount),
    type: people ? 1 : 0,
    is_exchange: won ? 1 : isReached ? -1 : -2,
    people_number: people,
    reward_id: id,
    min_number: least / 100,
    max_number: most > least ? most / 100 : 0,
    ...(kind === 'coupon' && { coupon: { id: what } }),
    ...(card && { card: { user_card_id: card.id } }),
  };
}

/** The record that a name in the seeds means. */
function named({ kind, what = '' }: Prize) {
  if (kind === 'goods') {
    const { id } = findGoods('instr(name, ?) = 1', what)[0]!;
    return pickable(id).attr.find(({ stock }) => stock)!.id;
  }
  if (kind !== 'coupon' && kind !== 'card') return 0;
  return row<{ id: number }>(`SELECT id FROM mall_${kind}s WHERE instr(name, ?) = 1`, what)!.id;
}

function addPrizes(activity: number, prizes: Prize[]) {
  for (const prize of prizes) {
    const { kind, people, amount = 1, picture = '' } = prize;
    const unit = kind === 'cash' || kind === 'balance' ? 100 : 1;
    const [least, most] = [amount].flat() as [number, number?];
    insert('fission_prizes', {
      activity,
      kind,
      people,
      what: named(prize),
      picture,
      least: least * unit,
      most: (most ?? least) * unit,
    });
  }
  return prizesOf(activity);
}

/** What was won before the first start stands as if the servers had run. */
function seed() {
  const resident = accountByPhone(demo.resident)!;
  const date = (won: Won, at: number) =>
    run('UPDATE fission_won SET at = ? WHERE id = ?', timeChange(at), won.id);

  for (const { name, number, ends: day, prizes, open } of [...over].reverse()) {
    const ends = Date.now() + day * DAY;
    const activity = insert('fission_activities', { name, number, days: 10, ends });
    insert('fission_people', { activity, account: resident.id, inviter: null });
    const until = ends + CLAIMED_WITHIN;
    addPrizes(activity, prizes).forEach((prize, at) => {
      const waits = open.includes(prize.kind);
      const id = insert('fission_won', {
        account: resident.id,
        prize: prize.id,
        amount: prize.least,
        until: timeChange(until),
        at: timeChange(ends - (9 - at) * DAY - at * 47 * MINUTE),
        done: Number(!waits),
      });
      if (waits && prize.kind === 'goods' && until > Date.now()) keepUntil(until, id);
    });
  }

  const { name, number, ends: days, prizes } = running;
  const activity = open({ name, number, days });
  const [first, coupon] = addPrizes(activity.id, prizes) as [PrizeRow, PrizeRow];
  const come = (account: number, inviter: number | null, cents: number, minutes: number) => {
    const won = enter(activity.id, account, inviter);
    run('UPDATE fission_won SET amount = ? WHERE id = ?', cents, won.id);
    date(won, Date.now() - minutes * MINUTE);
  };
  come(resident.id, null, first.most, 2 * 24 * 60);
  rows<{ id: number }>(
    'SELECT id FROM accounts WHERE phone IS NULL AND headerimg IS NOT NULL ORDER BY id LIMIT ?',
    friendsGot.length,
  ).forEach(({ id }, at) => come(id, resident.id, friendsGot[at]! * 100, (friendsGot.length - at) * 63 - 60));
  date(win(resident.id, coupon), Date.now() - 300 * MINUTE);
  awaitNeighbour();
}
