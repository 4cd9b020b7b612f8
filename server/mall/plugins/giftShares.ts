import { randomBytes } from 'node:crypto';
import { unguessableNumber } from '../people/card';
import { onOrder } from '../orderEvents';
import { findOrder, linesOf, orderedGoods, sumOf, type LineRow } from '../orderRecords';
import { finishOrder, refundPieces, saveRemark } from '../orders/orderSteps';
import { addReturned, cancelRemark, notifyBuyerOfReturned } from '../orders/returned';
import { onAccountsMerged, type AccountRow } from '../../base/accountRecords';
import { Refusal } from '../../base/answer';
import { insert, row, rows, run, table, transaction } from '../../base/database';
import { cancelJob, scheduleJob, onJob, timeUntilJob } from '../../base/due';
import { settings } from '../../base/settings';
import { notify, noticeHtml } from '../../community/notice';
import { timeChange, timeOf } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import { claimText, type GiftChoice } from '@/resources/mall/plugins/gift';

/**
 * Decides who gets what of a gift.
 *
 * - A gift is divided into shares when the giver orders it: one for each piece, or one with all of it.
 * - A user who opens the link takes part. Depending on the gift they get a share at once, or by a draw.
 * - The owner of a share claims it by ordering its delivery, or passes it on to another user by a link.
 * - Shares that nobody takes or claims in time are returned: the giver gets the money back. Deadlines that passed while
 *   the server was off are handled when it starts.
 */

/**
 * A gift. `type` is the way in which it is opened:
 *
 * - 'direct_open': each user who takes part gets a share at once, until none is left.
 * - 'time_open': the winners are drawn at `open_time`.
 * - 'num_open': the winners are drawn once `open_num` users take part.
 */
export interface GiftRow extends Required<GiftChoice> {
  /** A random number: anybody who knows it can take part. */
  id: number;
  /** The giver, and the order by which they have bought it. */
  account: number;
  order_id: number;
  /** The time of the draw; empty for gifts that are given in another way. */
  open_time: string;
  bless_word: string;
  /** The path of the giver's voice message; empty without one. */
  bless_music: string;
  /** Empty until it is paid. */
  paid_at: string;
  /** 1: the winners were drawn. */
  drawn: 0 | 1;
}

/** The part of a gift that one user gets: a piece of an order line, or all of the gift if `line` is null. */
export interface ShareRow {
  id: number;
  gift: number;
  line: number | null;
  /** The id of the `TakeRow` of its present owner; null if nobody has got it. */
  take: number | null;
  /** 1: it was returned to the shop, and paid back to the giver. */
  gone: 0 | 1;
}

/**
 * A user's part in a gift: they have taken part by its link, or have taken over a share that another user has passed
 * on.
 */
export interface TakeRow {
  id: number;
  gift: number;
  account: number;
  created_at: string;
  /** The share that they have got, even if they have passed it on since. */
  share: number | null;
  /** The `turn_no` by which they have taken it over; empty if they have taken part themselves. */
  by_turn: string;
  /** The number in the link by which another user can take the share over; null if it isn't passed on. */
  turn_no: string | null;
  /** The order that has the share delivered. */
  order_id: number | null;
  /** 1: the deadline for claiming was extended once, after a closed order or a change of owner. */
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

// When two accounts are merged before a draw, the user takes part once, and not at all if one of them is the giver.
onAccountsMerged((from, into) =>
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

/** Whether a share has no owner yet, and wasn't returned. */
export const hasNoOwner = ({ take, gone }: ShareRow) => !take && !gone;

/** The number of pieces that a share has of an order line. */
const piecesInShare = ({ id, num }: LineRow, { line }: ShareRow) =>
  line === null ? num : Number(line === id);

/** The pieces of a gift, or of one share of it. */
export const piecesOf = ({ order_id }: GiftRow, share?: ShareRow) =>
  linesOf(order_id)
    .map((line) => ({ line, num: share ? piecesInShare(line, share) : line.num }))
    .filter(({ num }) => num);

/** The name of a gift or share with these lines: that of its goods, or "大礼包" for several goods. */
export const nameOf = (lines: { name: string }[]) => (lines.length > 1 ? '大礼包' : lines[0]!.name);

type NewGift = Omit<GiftRow, 'id' | 'paid_at' | 'drawn'>;

/** Creates the gift of an order, with its shares. */
export function createGift(gift: NewGift) {
  const id = insert('mall_gifts', { id: unguessableNumber(), ...gift });
  // `open_type` 1: each receiver gets one piece. 0: one receiver gets all.
  const lineOfEachShare = gift.open_type
    ? linesOf(gift.order_id).flatMap(({ id, num }) => Array(num).fill(id))
    : [null];
  for (const line of lineOfEachShare) insert('mall_gift_shares', { gift: id, line });
}

/** The time of a gift's draw. */
const DRAW = 'mall gift draws';
/** The deadline for taking part in a gift. */
const TAKE_DEADLINE = 'mall gift goes back';
/** The deadline for claiming a share, after a user has got it. */
const CLAIM_DEADLINE = 'mall gift lapses';

/** Opens a gift once it is paid: from then on users can take part. */
export function openGift({ id, type, open_time }: GiftRow) {
  run('UPDATE mall_gifts SET paid_at = ? WHERE id = ?', timeChange(Date.now()), id);
  if (type === 'time_open') scheduleJob(timeOf(open_time) - Date.now(), DRAW, id);
  else scheduleJob(settings.giftBack, TAKE_DEADLINE, id);
}

const untakenText = (pieces: number) => `有${pieces}件没有人领取`;

/** Returns shares that nobody has taken or claimed in time, and pays their price back to the giver. */
export function returnShares(gift: GiftRow, shares: ShareRow[]) {
  const { order_id } = gift;
  for (const { id } of shares) run('UPDATE mall_gift_shares SET gone = 1 WHERE id = ?', id);
  const returnedLines = linesOf(order_id)
    .map((line) => ({ line, num: sumOf(shares, (share) => piecesInShare(line, share)) }))
    .filter(({ num }) => num);
  // There is nothing to return if users have got all shares.
  if (returnedLines.length) {
    const refunded = addReturned(returnedLines.map(({ line, num }) => refundPieces(line, num)));
    notifyBuyerOfReturned(order_id, untakenText(sumOf(returnedLines, ({ num }) => num)), refunded);
    // The remark on the order names all pieces that were returned so far.
    saveRemark(order_id, cancelRemark(untakenText(sumOf(linesOf(order_id), ({ gone }) => gone)), refunded));
  }
  finishIfComplete(gift);
}

/** Finishes the giver's order once each share has been received or returned. */
function finishIfComplete({ id, order_id }: GiftRow) {
  const hasOpenShare = row(
    `SELECT 1 FROM mall_gift_shares AS share LEFT JOIN mall_gift_takes AS taken ON taken.id = take
       LEFT JOIN mall_orders AS delivery ON delivery.id = taken.order_id
     WHERE share.gift = ? AND NOT gone AND coalesce(delivery.is_confirm, 0) = 0`,
    id,
  );
  if (!hasOpenShare) finishOrder(order_id);
}
onOrder('received', ({ id }) => {
  const taken = row<TakeRow>('SELECT * FROM mall_gift_takes WHERE order_id = ?', id);
  if (taken) finishIfComplete(findGift(taken.gift)!);
});

/** Sets the deadline for claiming a share to `time` milliseconds from now. */
function setClaimDeadline(take: number, time = settings.giftBack) {
  cancelJob(CLAIM_DEADLINE, take);
  scheduleJob(time, CLAIM_DEADLINE, take);
}
onJob(CLAIM_DEADLINE, (takeId) => {
  const take = findTake(Number(takeId))!;
  const share = shareHeldBy(take);
  if (share && !take.order_id) returnShares(findGift(take.gift)!, [share]);
});

/** The deadline for claiming a share; undefined if there is none. */
export function claimUntil(take: number) {
  const left = timeUntilJob(CLAIM_DEADLINE, take);
  return left ? timeChange(Date.now() + left) : undefined;
}

/**
 * The time for claiming a share after its order was closed, or after another user has taken it over: what is left until
 * the deadline, or 0 if that passed while the order was open. Less than a day is extended to a day, but only once: else
 * the share could be passed on for ever, and the giver would never get the money back.
 */
function claimTimeLeft({ id, is_late }: TakeRow) {
  const left = timeUntilJob(CLAIM_DEADLINE, id);
  // The usual time for claiming can be set to less than a day.
  const minimum = Math.min(DAY, settings.giftBack);
  return is_late || left >= minimum ? { time: left, is_late } : { time: minimum, is_late: 1 as const };
}

/** Gives a share to a user who takes part; `time` is how long they can claim it, if not as long as usual. */
export function giveShare(share: ShareRow, take: number, time?: number) {
  run('UPDATE mall_gift_shares SET take = ? WHERE id = ?', take, share.id);
  run('UPDATE mall_gift_takes SET share = ? WHERE id = ?', share.id, take);
  setClaimDeadline(take, time);
}

/** Tells a user that they have won a share, and until when they have to claim it. */
function notifyWinner(gift: GiftRow, share: ShareRow, take: number) {
  const won = nameOf(piecesOf(gift, share).map(({ line }) => orderedGoods(line)));
  const notice = noticeHtml`恭喜您，抽中了邻居送的“${won}”，请在${claimText(claimUntil(take)!)}，过期会退回。`;
  // The page expects the id of the user's part in `gift_id`. `status` 1: the user has won the gift.
  const page = `/plugins/gift/detail/detail?gift_id=${take}&status=1`;
  notify(findTake(take)!.account, 'system', `${notice}<a href="${page}">填写地址</a>`);
}

const participantsInRandomOrder = (gift: number) =>
  rows<{ id: number }>('SELECT id FROM mall_gift_takes WHERE gift = ? ORDER BY random()', gift);

/**
 * Gives one share each to the first of these `people`: all participants in random order, except in demo data, which
 * name the winners first. Shares that are left over are returned to the giver.
 */
export function drawWinners(gift: GiftRow, people = participantsInRandomOrder(gift.id)) {
  if (!run('UPDATE mall_gifts SET drawn = 1 WHERE id = ? AND NOT drawn', gift.id).changes) return;
  const shares = rows<ShareRow>('SELECT * FROM mall_gift_shares WHERE gift = ? ORDER BY random()', gift.id);
  people.slice(0, shares.length).forEach(({ id }, index) => {
    giveShare(shares[index]!, id);
    notifyWinner(gift, shares[index]!, id);
  });
  returnShares(gift, shares.slice(people.length));
}
onJob(DRAW, (gift) => drawWinners(findGift(Number(gift))!));

onJob(TAKE_DEADLINE, (giftId) => {
  const gift = findGift(Number(giftId))!;
  returnShares(gift, sharesOf(gift.id).filter(hasNoOwner));
});

/** The share that a user has got, even if they have passed it on or it was returned. */
export const shareOf = (take?: TakeRow) => (take?.share ? findShare(take.share) : undefined);

/** The share that a user still owns; undefined if it was passed on or returned. */
export function shareHeldBy(take: TakeRow) {
  const share = shareOf(take);
  return share?.take === take.id && !share.gone ? share : undefined;
}

/** The user's part in a gift by its own link, not by a share that was passed on to them. */
export const ownPart = (gift: number, account?: number) =>
  row<TakeRow>(
    `SELECT * FROM mall_gift_takes WHERE gift = ? AND account = ? AND by_turn = ''`,
    gift,
    account ?? 0,
  );

/** Why no more users can take part. 0: they can. 1: all shares are given or drawn. 2: shares were returned. */
export function whyOver({ id, type, drawn, open_time }: GiftRow): 0 | 1 | 2 {
  const shares = sharesOf(id);
  // A share that its owner didn't claim in time counts as given.
  const wasReturnedUntaken = ({ take, gone }: ShareRow) => !take && gone;
  if (shares.every(wasReturnedUntaken)) return 2;
  const isDrawTime = type === 'time_open' && timeOf(open_time) <= Date.now();
  if (type !== 'direct_open' && (drawn || isDrawTime)) return 1;
  if (shares.some(hasNoOwner)) return 0;
  return shares.some(wasReturnedUntaken) ? 2 : 1;
}

export const newTake = (take: Pick<TakeRow, 'gift' | 'account'> & Partial<TakeRow>) =>
  insert('mall_gift_takes', { created_at: timeChange(Date.now()), ...take });

/** Lets a user take part, once. Answers the id of their `TakeRow`, or 0 if other users have taken all shares. */
export const takePart = (gift: GiftRow, { id: account }: Pick<AccountRow, 'id'>) =>
  transaction(() => {
    const known = ownPart(gift.id, account);
    if (known) return known.id;
    const over = whyOver(gift);
    const wereSharesReturned = over === 2;
    if (wereSharesReturned) throw new Refusal('礼物已退回');
    if (over && gift.type === 'direct_open') return 0;
    if (over) throw new Refusal('已经开奖了');
    const take = newTake({ gift: gift.id, account });
    if (gift.type === 'direct_open') giveShare(sharesOf(gift.id).find(hasNoOwner)!, take);
    const countSql = 'SELECT count(*) AS count FROM mall_gift_takes WHERE gift = ?';
    if (gift.type === 'num_open' && row<{ count: number }>(countSql, gift.id)!.count >= gift.open_num)
      drawWinners(gift);
    return take;
  });

/** The part of the user who passes a share on with this `turn_no`; undefined once it is taken over or claimed. */
export const passedOnBy = (turn_no: string, gift: number) =>
  row<TakeRow>('SELECT * FROM mall_gift_takes WHERE turn_no = ? AND gift = ?', turn_no, gift);

/** The part of the user who has taken over the share with this `turn_no`. */
export const takenOverBy = (turn_no: string, gift: number) =>
  row<TakeRow>('SELECT * FROM mall_gift_takes WHERE by_turn = ? AND gift = ?', turn_no, gift);

/** Gives a share that is passed on to the first user who opens the link; answers the id of their `TakeRow`. */
export const takeOver = (gift: GiftRow, turn_no: string, { id: account }: Pick<AccountRow, 'id'>) =>
  transaction(() => {
    const known = takenOverBy(turn_no, gift.id);
    if (known?.account === account) return known.id;
    const from = passedOnBy(turn_no, gift.id);
    if (!from) throw new Refusal('礼物已被领取');
    const share = shareHeldBy(from);
    if (!share) throw new Refusal('礼物已退回');
    if (from.account === account) return from.id;
    run('UPDATE mall_gift_takes SET turn_no = NULL WHERE id = ?', from.id);
    const { time, is_late } = claimTimeLeft(from);
    const take = newTake({ gift: gift.id, account, by_turn: turn_no, is_late });
    giveShare(share, take, time);
    return take;
  });

/** The share of a user's `TakeRow`, if they can still claim it or pass it on; refuses all others. */
export function findClaimableShare({ id: account }: Pick<AccountRow, 'id'>, takeId: number) {
  const take = findTake(takeId);
  if (take?.account !== account || !take.share) throw new Refusal('礼物不存在', 404);
  const share = shareHeldBy(take);
  if (!share) throw new Refusal('礼物已转赠或退回');
  if (take.order_id) throw new Refusal('礼物已提交领取，可在“我的礼物”里查看');
  return { take, share, gift: findGift(take.gift)! };
}

/**
 * Passes a share on: answers the number for the link. Asked again it answers the same, so that links already sent stay
 * valid.
 */
export const passOn = (user: AccountRow, takeId: number) =>
  transaction(() => {
    const { take } = findClaimableShare(user, takeId);
    if (take.turn_no) return take.turn_no;
    const turn_no = randomBytes(12).toString('hex');
    run('UPDATE mall_gift_takes SET turn_no = ? WHERE id = ?', turn_no, take.id);
    return turn_no;
  });

/** Marks a share as claimed by an order. */
export const markClaimed = (take: number, order: number) =>
  run('UPDATE mall_gift_takes SET order_id = ?, turn_no = NULL WHERE id = ?', order, take);

/** Lets a share be claimed again after its order was closed. */
export function releaseClaim(order: number) {
  const take = row<TakeRow>('SELECT * FROM mall_gift_takes WHERE order_id = ?', order)!;
  const { time, is_late } = claimTimeLeft(take);
  run('UPDATE mall_gift_takes SET order_id = NULL, is_late = ? WHERE id = ?', is_late, take.id);
  setClaimDeadline(take.id, time);
}

/** The order that has a share delivered. */
export const claimOrder = ({ order_id }: TakeRow) => (order_id ? findOrder(order_id) : undefined);
