import { randomBytes } from 'node:crypto';
import { newNumber } from '../people/card';
import { onOrder } from '../orderEvents';
import { findOrder, linesOf, orderedGoods, sumOf, type LineRow } from '../orderRecords';
import { finishOrder, giveBackPieces, saveRemark } from '../orders/orderSteps';
import { addReturned, remarkOn, tellBuyer } from '../orders/returned';
import { onJoin, type AccountRow } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { cancelDue, dueIn, onDue, timeUntil } from '../../base/due';
import { settings } from '../../base/settings';
import { tell, words } from '../../community/notice';
import { timeChange, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { claimText, type GiftChoice } from '@/resources/mall/plugins/gift';

/**
 * Who gets what of a gift. Its pieces leave the stock when the giver orders; from then on each of them lies in one share,
 * which ends with somebody, or goes back with its money. That happens by the clock, also while the server is off.
 */

export interface GiftRow extends Required<GiftChoice> {
  /** Whoever knows it can take part. */
  id: number;
  /** Who gives it, and the order by which it was paid. */
  account: number;
  order_id: number;
  /** Empty where the clock draws nothing. */
  open_time: string;
  bless_word: string;
  /** The path of the voice; empty without one. */
  bless_music: string;
  /** Empty until then. */
  paid_at: string;
  drawn: 0 | 1;
}

/** What one person gets: a piece of a line, or without one all of the gift. */
export interface ShareRow {
  id: number;
  gift: number;
  line: number | null;
  /** Who has it now. */
  take: number | null;
  /** It has gone back. */
  gone: 0 | 1;
}

/** Somebody takes part, or has taken over what was sent on. */
export interface TakeRow {
  id: number;
  gift: number;
  account: number;
  created_at: string;
  /** What they have got, or had. */
  share: number | null;
  /** By which number they took it over; empty for who takes part. */
  by_turn: string;
  /** By which number somebody else can take it over. */
  turn_no: string | null;
  /** By which it is claimed. */
  order_id: number | null;
  /** 1: it has had more time already, by a claim that was closed or by being sent on. */
  is_late: 0 | 1;
}

table(`CREATE TABLE mall_gifts (
    id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts,
    order_id INTEGER NOT NULL UNIQUE REFERENCES mall_orders, type TEXT NOT NULL, open_type INTEGER NOT NULL,
    open_num INTEGER NOT NULL, open_time TEXT NOT NULL, bless_word TEXT NOT NULL, bless_music TEXT NOT NULL,
    paid_at TEXT NOT NULL DEFAULT '', drawn INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX mall_gifts_of ON mall_gifts (account, order_id);
  CREATE TABLE mall_gift_shares (
    id INTEGER PRIMARY KEY, gift INTEGER NOT NULL REFERENCES mall_gifts, line INTEGER REFERENCES mall_order_lines,
    take INTEGER, gone INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX mall_gift_shares_of ON mall_gift_shares (gift);
  CREATE TABLE mall_gift_takes (
    id INTEGER PRIMARY KEY, gift INTEGER NOT NULL REFERENCES mall_gifts, account INTEGER NOT NULL REFERENCES accounts,
    created_at TEXT NOT NULL, share INTEGER REFERENCES mall_gift_shares, by_turn TEXT NOT NULL DEFAULT '',
    turn_no TEXT UNIQUE, order_id INTEGER REFERENCES mall_orders, is_late INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX mall_gift_takes_of ON mall_gift_takes (account);
  CREATE INDEX mall_gift_takes_in ON mall_gift_takes (gift, account);
  CREATE INDEX mall_gift_takes_by ON mall_gift_takes (order_id);`);

// A draw that is still to come has one chance for each person, and none for whoever gives it.
onJoin((from, into) =>
  run(
    `DELETE FROM mall_gift_takes WHERE share IS NULL AND account IN (?1, ?2)
     AND gift IN (SELECT id FROM mall_gifts WHERE NOT drawn)
     AND (gift IN (SELECT id FROM mall_gifts WHERE account IN (?1, ?2))
       OR (account = ?1 AND gift IN (SELECT gift FROM mall_gift_takes WHERE account = ?2)))`,
    from,
    into,
  ),
);

export const findGift = (id: number) => row<GiftRow>('SELECT * FROM mall_gifts WHERE id = ?', id);
export const giftOfOrder = (order: number) =>
  row<GiftRow>('SELECT * FROM mall_gifts WHERE order_id = ?', order);
export const sharesOf = (gift: number) =>
  rows<ShareRow>('SELECT * FROM mall_gift_shares WHERE gift = ? ORDER BY id', gift);
const findShare = (id: number) => row<ShareRow>('SELECT * FROM mall_gift_shares WHERE id = ?', id);
export const findTake = (id: number) => row<TakeRow>('SELECT * FROM mall_gift_takes WHERE id = ?', id);

/** Nobody has it, and it hasn't gone back. */
export const isFree = ({ take, gone }: ShareRow) => !take && !gone;

/** How many pieces of a line lie in a share. */
const numIn = ({ id, num }: LineRow, { line }: ShareRow) => (line === null ? num : Number(line === id));

/** The pieces of a gift, or of one share of it. */
export const piecesOf = ({ order_id }: GiftRow, share?: ShareRow) =>
  linesOf(order_id)
    .map((line) => ({ line, num: share ? numIn(line, share) : line.num }))
    .filter(({ num }) => num);

export const nameOf = (lines: { name: string }[]) => (lines.length > 1 ? '大礼包' : lines[0]!.name);

type NewGift = Omit<GiftRow, 'id' | 'paid_at' | 'drawn'>;

/** Puts the pieces of an order into a gift. */
export function pack(gift: NewGift) {
  const id = insert('mall_gifts', { id: newNumber(), ...gift });
  const lines = gift.open_type
    ? linesOf(gift.order_id).flatMap(({ id, num }) => Array(num).fill(id))
    : [null];
  for (const line of lines) insert('mall_gift_shares', { gift: id, line });
}

const DRAWS = 'mall gift draws';
const GOES_BACK = 'mall gift goes back';
const LAPSES = 'mall gift lapses';

/** It is paid: from now on it can be taken. */
export function open({ id, type, open_time }: GiftRow) {
  run('UPDATE mall_gifts SET paid_at = ? WHERE id = ?', timeChange(Date.now()), id);
  if (type === 'time_open') dueIn(timeOf(open_time) - Date.now(), DRAWS, id);
  else dueIn(settings.giftBack, GOES_BACK, id);
}

const untaken = (pieces: number) => `有${pieces}件没有人领取`;

/** Some shares go back, with the money for their pieces: nobody has taken them, or said where they are to go. */
export function returnShares(gift: GiftRow, shares: ShareRow[]) {
  const { order_id } = gift;
  for (const { id } of shares) run('UPDATE mall_gift_shares SET gone = 1 WHERE id = ?', id);
  const back = linesOf(order_id)
    .map((line) => ({ line, num: sumOf(shares, (share) => numIn(line, share)) }))
    .filter(({ num }) => num);
  if (back.length) {
    const returned = addReturned(back.map(({ line, num }) => giveBackPieces(line, num)));
    tellBuyer(order_id, untaken(sumOf(back, ({ num }) => num)), returned);
    saveRemark(order_id, remarkOn(untaken(sumOf(linesOf(order_id), ({ gone }) => gone)), returned));
  }
  endWhenOver(gift);
}

/** The giver's order is over once each share has come to somebody, or gone back. */
function endWhenOver({ id, order_id }: GiftRow) {
  const isOpen = row(
    `SELECT 1 FROM mall_gift_shares AS share LEFT JOIN mall_gift_takes AS taken ON taken.id = take
       LEFT JOIN mall_orders ON mall_orders.id = order_id
     WHERE share.gift = ? AND NOT gone AND coalesce(is_confirm, 0) = 0`,
    id,
  );
  if (!isOpen) finishOrder(order_id);
}
onOrder('received', ({ id }) => {
  const taken = row<TakeRow>('SELECT * FROM mall_gift_takes WHERE order_id = ?', id);
  if (taken) endWhenOver(findGift(taken.gift)!);
});

/** Somebody has so much time to claim it from now on. */
function waitForClaim(take: number, time = settings.giftBack) {
  cancelDue(LAPSES, take);
  dueIn(time, LAPSES, take);
}
onDue(LAPSES, (said) => {
  const take = findTake(Number(said))!;
  const share = heldBy(take);
  if (share && !take.order_id) returnShares(findGift(take.gift)!, [share]);
});

/** Until when they have to say where it goes; nothing where it waits for them. */
export function claimUntil(take: number) {
  const left = timeUntil(LAPSES, take);
  return left ? timeChange(Date.now() + left) : undefined;
}

/**
 * The time of what somebody has goes on, whoever gets it next. Where less than a day is left they have that, but once, or
 * the giver could wait for the money without end.
 */
function timeFor({ id, is_late }: TakeRow) {
  const [left, day] = [timeUntil(LAPSES, id), Math.min(DAY, settings.giftBack)];
  return is_late || left >= day ? { time: left, is_late } : { time: day, is_late: 1 as const };
}

export function give(share: ShareRow, take: number, time?: number) {
  run('UPDATE mall_gift_shares SET take = ? WHERE id = ?', take, share.id);
  run('UPDATE mall_gift_takes SET share = ? WHERE id = ?', share.id, take);
  waitForClaim(take, time);
}

function tellWinner(gift: GiftRow, share: ShareRow, take: number) {
  const won = nameOf(piecesOf(gift, share).map(({ line }) => orderedGoods(line)));
  const said = words`恭喜您，抽中了邻居送的“${won}”，请在${claimText(claimUntil(take)!)}，过期会退回。`;
  const page = `/plugins/gift/detail/detail?gift_id=${take}&status=1`;
  tell(findTake(take)!.account, 'system', `${said}<a href="${page}">填写地址</a>`);
}

const byChance = (gift: number) =>
  rows<{ id: number }>('SELECT id FROM mall_gift_takes WHERE gift = ? ORDER BY random()', gift);

/** The first of these people win; what is left over goes back. */
export function draw(gift: GiftRow, people = byChance(gift.id)) {
  if (!run('UPDATE mall_gifts SET drawn = 1 WHERE id = ? AND NOT drawn', gift.id).changes) return;
  const shares = rows<ShareRow>('SELECT * FROM mall_gift_shares WHERE gift = ? ORDER BY random()', gift.id);
  people.slice(0, shares.length).forEach(({ id }, at) => {
    give(shares[at]!, id);
    tellWinner(gift, shares[at]!, id);
  });
  returnShares(gift, shares.slice(people.length));
}
onDue(DRAWS, (gift) => draw(findGift(Number(gift))!));

onDue(GOES_BACK, (said) => {
  const gift = findGift(Number(said))!;
  returnShares(gift, sharesOf(gift.id).filter(isFree));
});

/** What somebody has got of a gift, also where they have it no more. */
export const shareOf = (take?: TakeRow) => (take?.share ? findShare(take.share) : undefined);

/** The same, as long as they haven't sent it on and it hasn't gone back. */
export function heldBy(take: TakeRow) {
  const share = shareOf(take);
  return share?.take === take.id && !share.gone ? share : undefined;
}

/** How somebody takes part in a gift itself. */
export const ownPart = (gift: number, account?: number) =>
  row<TakeRow>(
    `SELECT * FROM mall_gift_takes WHERE gift = ? AND account = ? AND by_turn = ''`,
    gift,
    account ?? 0,
  );

/** Why nobody can take part any more. 1: others have got it. 2: it has gone back. */
export function overBecause({ id, type, drawn, open_time }: GiftRow): 0 | 1 | 2 {
  const shares = sharesOf(id);
  const isBack = ({ take, gone }: ShareRow) => !take && gone;
  if (shares.every(isBack)) return 2;
  if (type !== 'direct_open' && (drawn || (type === 'time_open' && timeOf(open_time) <= Date.now())))
    return 1;
  if (shares.some(isFree)) return 0;
  return shares.some(isBack) ? 2 : 1;
}

export const newTake = (take: Pick<TakeRow, 'gift' | 'account'> & Partial<TakeRow>) =>
  insert('mall_gift_takes', { created_at: timeChange(Date.now()), ...take });

/** Somebody takes part, once; answers their record, or 0 where others were faster. */
export const takePart = (gift: GiftRow, { id: account }: Pick<AccountRow, 'id'>) =>
  transaction(() => {
    const known = ownPart(gift.id, account);
    if (known) return known.id;
    const over = overBecause(gift);
    if (over === 2) throw new Refusal('礼物已退回');
    if (over && gift.type === 'direct_open') return 0;
    if (over) throw new Refusal('已经开奖了');
    const take = newTake({ gift: gift.id, account });
    if (gift.type === 'direct_open') give(sharesOf(gift.id).find(isFree)!, take);
    const people = 'SELECT count(*) AS count FROM mall_gift_takes WHERE gift = ?';
    if (gift.type === 'num_open' && row<{ count: number }>(people, gift.id)!.count >= gift.open_num)
      draw(gift);
    return take;
  });

/** Who sends something on by this number; nobody once it is taken or claimed. */
export const turnedBy = (turn_no: string, gift: number) =>
  row<TakeRow>('SELECT * FROM mall_gift_takes WHERE turn_no = ? AND gift = ?', turn_no, gift);

/** Who has taken over what was sent on by this number. */
export const takenBy = (turn_no: string, gift: number) =>
  row<TakeRow>('SELECT * FROM mall_gift_takes WHERE by_turn = ? AND gift = ?', turn_no, gift);

/** What is sent on belongs to whoever comes first. */
export const takeOver = (gift: GiftRow, turn_no: string, { id: account }: Pick<AccountRow, 'id'>) =>
  transaction(() => {
    const known = takenBy(turn_no, gift.id);
    if (known?.account === account) return known.id;
    const from = turnedBy(turn_no, gift.id);
    if (!from) throw new Refusal('礼物已被领取');
    const share = heldBy(from);
    if (!share) throw new Refusal('礼物已退回');
    if (from.account === account) return from.id;
    run('UPDATE mall_gift_takes SET turn_no = NULL WHERE id = ?', from.id);
    const { time, is_late } = timeFor(from);
    const take = newTake({ gift: gift.id, account, by_turn: turn_no, is_late });
    give(share, take, time);
    return take;
  });

/** What somebody has got and can still dispose of. */
export function claimable({ id: account }: Pick<AccountRow, 'id'>, id: number) {
  const take = findTake(id);
  if (take?.account !== account || !take.share) throw new Refusal('礼物不存在', 404);
  const share = heldBy(take);
  if (!share) throw new Refusal('礼物已转赠或退回');
  if (take.order_id) throw new Refusal('礼物已提交领取，可在“我的礼物”里查看');
  return { take, share, gift: findGift(take.gift)! };
}

/** The number by which it can be taken over: a link that was sent stays good until somebody has it. */
export const sendOn = (user: AccountRow, id: number) =>
  transaction(() => {
    const { take } = claimable(user, id);
    if (take.turn_no) return take.turn_no;
    const turn_no = randomBytes(12).toString('hex');
    run('UPDATE mall_gift_takes SET turn_no = ? WHERE id = ?', turn_no, take.id);
    return turn_no;
  });

/** An order takes what somebody has got. */
export const claim = (take: number, order: number) =>
  run('UPDATE mall_gift_takes SET order_id = ?, turn_no = NULL WHERE id = ?', order, take);

/** That order is closed: it can be claimed again. */
export function unclaim(order: number) {
  const take = row<TakeRow>('SELECT * FROM mall_gift_takes WHERE order_id = ?', order)!;
  const { time, is_late } = timeFor(take);
  run('UPDATE mall_gift_takes SET order_id = NULL, is_late = ? WHERE id = ?', is_late, take.id);
  waitForClaim(take.id, time);
}

/** The order by which somebody claims it. */
export const claimOrder = ({ order_id }: TakeRow) => (order_id ? findOrder(order_id) : undefined);
