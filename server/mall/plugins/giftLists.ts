import * as v from 'valibot';
import {
  claimOrder,
  claimUntil,
  findGift,
  findTake,
  shareHeldBy,
  hasNoOwner,
  whyOver,
  piecesOf,
  shareOf,
  sharesOf,
  passedOnBy,
  type GiftRow,
  type ShareRow,
  type TakeRow,
} from './giftShares';
import { optionsOf } from '../goods/goods';
import { orderShownToBuyer } from '../orders/order';
import { findOrder, linesOf, orderedGoods, sumOf, type LineRow, type OrderRow } from '../orderRecords';
import type { AccountRow } from '../../base/accountRecords';
import { answer, Refusal } from '../../base/answer';
import { row } from '../../base/database';
import { mallPageOfRows } from '../../base/paging';
import { id, paging } from '../../base/shapes';
import type { PageAsked } from '@/resources/base/call';
import { centsText } from '@/resources/base/format';
import { optionNames } from '@/resources/mall/goods/goods';
import {
  joinedGift,
  joinedGifts,
  sentGift,
  sentGifts,
  wonGift,
  wonGifts,
  type GiftLine,
  type GiftWithGreeting,
  type GiftState,
  type SentGift,
  type TakenGift,
} from '@/resources/mall/plugins/gift';

/**
 * The lists and details of a user's gifts: those that they have sent, and those that they have taken part in.
 *
 * A gift is divided into shares. A `TakeRow` is a user's part in a gift; it has a share once the user has got one, and
 * calls name its id `user_order_id`. The user claims the share by ordering its delivery: that is the `claimOrder`.
 */

/** A condition as the app expects it: 1 for yes, 0 for no. */
export const flag = (value: unknown): 0 | 1 => (value ? 1 : 0);

/** The pieces of an order line, as gift pages show them. */
function shownLine({ line, num }: { line: LineRow; num: number }) {
  const { name, attr_list, pic_url, goods_attr } = orderedGoods(line);
  const cover_pic = goods_attr.cover_pic;
  return {
    goods_id: line.goods,
    goods_attr_id: line.attr,
    name,
    attr: optionNames({ attr_list }),
    num,
    cover_pic,
    goods: { goodsWarehouse: { name, cover_pic: pic_url } },
    goods_info: JSON.stringify({ attr_list, pic_url: cover_pic }),
  };
}
/** The goods of a gift, or of one share of it, as gift pages show them. */
export const linesIn = (gift: GiftRow, share?: ShareRow) => piecesOf(gift, share).map(shownLine);

export const hasSeveralLines = (lines: unknown[]) => flag(lines.length > 1);

export const personOf = (account: number) => {
  const { name, headerimg } = row<AccountRow>('SELECT * FROM accounts WHERE id = ?', account)!;
  return { nickname: name, avatar: headerimg ?? '' };
};

/**
 * The user from whom a gift comes: its giver, or the user who has passed a share on. `turn_no` is the number in the
 * link of a share that is passed on; empty for the gift's own link.
 */
export function senderOf({ id, account }: GiftRow, turn_no = '') {
  const takenOver =
    turn_no && row<TakeRow>('SELECT * FROM mall_gift_takes WHERE gift = ? AND by_turn = ?', id, turn_no);
  const previousOwnerSql =
    'SELECT * FROM mall_gift_takes WHERE gift = ? AND share = ? AND id < ? ORDER BY id DESC';
  // Once another user has taken the share over, its previous owner no longer has the `turn_no`, and is found as the
  // user who got the share before. For the gift's own link nobody is found: then the gift comes from its giver.
  const from = takenOver
    ? row<TakeRow>(previousOwnerSql, id, takenOver.share, takenOver.id)
    : passedOnBy(turn_no, id);
  const giver = personOf(account);
  return from && from.account !== account ? { ...personOf(from.account), giver: giver.nickname } : giver;
}

/** How a gift is opened, and its greeting; `root` is the server's address, for the URL of the voice message. */
export const logOf = (gift: GiftRow, root: string): GiftWithGreeting => {
  const { type, open_type, open_num, open_time, bless_word, bless_music } = gift;
  const choice = { type, open_type, open_num, open_time };
  return { ...choice, bless_word, bless_music: bless_music && root + bless_music };
};

/** The gift with this id; refuses users who aren't its giver. */
export function ownGift({ id }: AccountRow, gift_id: number) {
  const gift = findGift(gift_id);
  if (gift?.account !== id) throw new Refusal('礼物不存在', 404);
  return gift;
}

/** A state as the app's number, by which pages choose buttons, and as text. */
type State = [GiftState, string];

/** The state of a user's part in a gift: waiting for the draw, lost, or how far the delivery is. */
function stateOf(take: TakeRow, gift: GiftRow): State {
  if (!take.share) {
    if (gift.drawn) return [4, '未中奖'];
    const wasReturned = whyOver(gift) === 2;
    return wasReturned ? [5, '已退回'] : [6, '待开奖'];
  }
  // The user has got a share, but doesn't own it any more.
  if (!shareHeldBy(take)) {
    const isLastOwner = shareOf(take)!.take === take.id;
    return [5, isLastOwner ? '已退回' : '已转赠'];
  }
  const order = claimOrder(take);
  if (!order) return [1, '待填写地址'];
  if (!order.status) return [1, '待付款'];
  if (order.is_confirm) return [7, '已完成'];
  if (order.is_send) return [2, '待收货'];
  return [3, order.send_type === 'offline' ? '待自提' : '待发货'];
}

/** The state of a whole gift, as its giver reads it. */
export function stateOfSent(gift: GiftRow, order: OrderRow): State {
  const shares = sharesOf(gift.id);
  const hasDraw = gift.type !== 'direct_open';
  if (shares.every(({ gone }) => gone)) return [5, '已退款'];
  if (hasDraw && !gift.drawn) return [6, '待开奖'];
  if (shares.some(hasNoOwner)) return [1, '待领取'];
  if (order.is_sale) return [7, '已完成'];
  return [2, hasDraw ? '已开奖' : '已领取'];
}

function shownSent(gift: GiftRow): SentGift {
  const order = findOrder(gift.order_id)!;
  const detail = linesIn(gift);
  const { id, type, open_type, open_num, open_time } = gift;
  const [status_num, status] = stateOfSent(gift, order);
  return {
    id,
    type,
    open_type,
    open_num,
    open_time,
    status,
    status_num,
    is_big_gift: hasSeveralLines(detail),
    num: sumOf(detail, ({ num }) => num),
    sendOrder: [{ order_no: order.no, total_pay_price: centsText(order.total), detail }],
  };
}

function shownTaken(take: TakeRow, root: string): TakenGift {
  const gift = findGift(take.gift)!;
  const detail = linesIn(gift, shareOf(take));
  const order = claimOrder(take);
  const [status_num, status] = stateOf(take, gift);
  return {
    id: take.id,
    gift_id: gift.id,
    ...(order && { order_no: order.no }),
    status,
    status_num,
    notPayOrder: Boolean(order && !order.status),
    is_big_gift: hasSeveralLines(detail),
    detail,
    claim_until: status_num === 1 && !order ? claimUntil(take.id) : undefined,
    giftLog: logOf(gift, root),
    sendUser: senderOf(gift, take.by_turn),
    giftOrder: order ? [{ order_id: order.id }] : [],
  };
}

const pageForm = v.object(paging);
/**
 * A page of a user's gifts or parts in gifts, the latest first. `fromSql` selects the records under the alias `mine`;
 * `sortColumn` is an id that is higher for later records.
 */
function pageOfMine<Found, Shown>(
  [fromSql, sortColumn]: [fromSql: string, sortColumn: string],
  account: number,
  asked: PageAsked,
  show: (found: Found) => Shown,
) {
  const sql = `SELECT mine.* ${fromSql} ORDER BY ${sortColumn} DESC`;
  const { list, pagination } = mallPageOfRows<Found>(asked, sql, account);
  return { list: list.map(show), pagination };
}

const fromPaidGifts = `FROM mall_gifts AS mine WHERE account = ? AND paid_at <> ''`;
answer(sentGifts, pageForm, ({ asked, user }) =>
  pageOfMine([fromPaidGifts, 'order_id'], user.id, asked, shownSent),
);

const fromAllParts = 'FROM mall_gift_takes AS mine WHERE account = ?';
// Without shares that the user has taken over from another one: then `by_turn` has the number in the link for that.
const fromWonDraws = `${fromAllParts} AND share IS NOT NULL AND by_turn = ''
  AND (SELECT drawn FROM mall_gifts WHERE mall_gifts.id = gift)`;
for (const [call, fromSql] of [
  [joinedGifts, fromAllParts],
  [wonGifts, fromWonDraws],
] as const)
  answer(call, pageForm, ({ asked, user, root }) =>
    pageOfMine([fromSql, 'id'], user.id, asked, (take: TakeRow) => shownTaken(take, root)),
  );

/**
 * The state of one share, as the giver reads it. It doesn't tell that a receiver still has to pay the freight, only
 * that the address is missing.
 */
function stateOfShare(gift: GiftRow, { take, gone }: ShareRow): State {
  if (gone) return [5, '已退款'];
  // 'direct_open': there is no draw, and whoever comes first gets a share.
  if (!take) return gift.type === 'direct_open' ? [1, '待领取'] : [6, '待开奖'];
  const [state, text] = stateOf(findTake(take)!, gift);
  return [state, state === 1 ? '待填写地址' : state === 7 ? '已收到' : text];
}

function shownShare(gift: GiftRow, share: ShareRow) {
  const [status_num, status] = stateOfShare(gift, share);
  const user = share.take ? personOf(findTake(share.take)!.account) : undefined;
  return { id: share.id, user, status, status_num, detail: linesIn(gift, share) };
}

answer(sentGift, v.object({ gift_id: id() }), ({ asked, user, root }) => {
  const gift = ownGift(user, asked.gift_id);
  const { sendOrder, ...sent } = shownSent(gift);
  const [{ order_no, total_pay_price }] = sendOrder;
  return {
    detail: {
      ...sent,
      ...logOf(gift, root),
      order_no,
      total_pay_price,
      created_at: gift.paid_at,
      // What the giver has got back for returned shares.
      refund_price: centsText(sumOf(linesOf(gift.order_id), ({ gone_paid }) => gone_paid)),
      // 1: other users can still take part by the link.
      is_share: flag(gift.paid_at && !whyOver(gift)),
      detail: sharesOf(gift.id).map((share) => shownShare(gift, share)),
    },
  };
});

/** The ids of the options that make up a kind. */
const chosenOf = ({ goods_attr_id }: GiftLine) =>
  optionsOf(goods_attr_id).map(({ attr_id, attr_group_id }) => ({ attr_id, attr_group_id }));

for (const call of [wonGift, joinedGift])
  answer(call, v.object({ user_order_id: id() }), ({ asked, user, root }) => {
    const take = findTake(asked.user_order_id);
    if (take?.account !== user.id) throw new Refusal('礼物不存在', 404);
    const { detail, ...taken } = shownTaken(take, root);
    const order = claimOrder(take);
    return {
      detail: {
        ...taken,
        created_at: take.created_at,
        ...(order && { order: orderShownToBuyer(order) }),
        // In lists, `goods_info` is a JSON text; here it has the ids of the options.
        detail: detail.map((line) => ({ ...line, goods_info: chosenOf(line) })),
      },
      template_message_captain: ['gift-parcel'],
    };
  });
