import * as v from 'valibot';
import { findActivity, discountsOf, whyNotNow } from './activities';
import { isOfferedTo, pickInActivity } from './activityGoods';
import { joinPieces } from '../orders/cart';
import { pictureOf } from '../orders/checkoutLines';
import { runWithTicket, resultOfTicket } from '../tickets';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { row, rows, run, table, transaction } from '../../base/database';
import { id, maybe, text, whole } from '../../base/shapes';
import { centsText } from '@/resources/base/format';
import { FOR_CART, maxQuantity, whyCannotBuy } from '@/resources/mall/goods/goods';
import {
  activityCart,
  addedToActivityCart,
  addToActivityCart,
  cartSums,
  clearActivityCart,
  editActivityCart,
  MAX_PIECES_PER_LINE,
  NOT_IN_ACTIVITY,
  type ActivityCartLine,
} from '@/resources/mall/community/goods';

// The carts of the neighbours' group buy: users have one for each activity. AUTOINCREMENT: phones remember lines by
// their ids, so no id may be used again.
table(`CREATE TABLE mall_activity_cart (
  id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts,
  activity INTEGER NOT NULL REFERENCES mall_activities, attr INTEGER NOT NULL REFERENCES mall_attrs,
  num INTEGER NOT NULL CHECK (num > 0), UNIQUE (account, activity, attr)
);`);
// When two accounts are merged, their carts are, too: pieces of the same kind in the same activity are added up.
joinPieces('mall_activity_cart', 'activity, attr');

/** A line of an activity's cart. */
interface CartRow {
  id: number;
  activity: number;
  goods: number;
  attr: number;
  num: number;
}
const linesOf = (account: number, activity: number) =>
  rows<CartRow>(
    `SELECT mall_activity_cart.id, activity, goods, attr, num
     FROM mall_activity_cart JOIN mall_attrs ON mall_attrs.id = attr
     WHERE account = ? AND activity = ? ORDER BY mall_activity_cart.id`,
    account,
    activity,
  );

const takeOut = (account: number, id: number) =>
  run('DELETE FROM mall_activity_cart WHERE id = ? AND account = ?', id, account);

/** Takes `num` ordered pieces out of a line. The rest stays: the buyer may have added more on another phone. */
export function takeFromActivityCart(account: number, id: number, num: number) {
  const keepRest = 'UPDATE mall_activity_cart SET num = num - ? WHERE id = ? AND account = ? AND num > ?';
  if (!run(keepRest, num, id, account, num).changes) takeOut(account, id);
}

/** Whether a line still has at least `num` pieces: the buyer may have ordered some on another phone. */
export const isInActivityCart = (account: number, { id, activity, attr, num }: Omit<CartRow, 'goods'>) =>
  Boolean(
    row(
      'SELECT 1 FROM mall_activity_cart WHERE id = ? AND account = ? AND activity = ? AND attr = ? AND num >= ?',
      id,
      account,
      activity,
      attr,
      num,
    ),
  );

/** A line as the cart page shows it. It can't be ordered if `captain` has switched the goods off. */
function shownLine(
  user: AccountRow,
  { id, activity, goods, attr, num }: CartRow,
  captain: number,
): ActivityCartLine {
  // With `attr` the line's kind is found even if the shop has deleted it since.
  const goodsToPick = pickInActivity(findActivity(activity), goods, user, attr);
  const kind = goodsToPick.attr.find((one) => one.id === attr)!;
  const canBuyOne = isOfferedTo(captain, activity, goods) && !whyCannotBuy(goodsToPick, kind, 1, FOR_CART);
  return {
    id,
    goods_id: goods,
    goods_attr_id: attr,
    num,
    name: goodsToPick.name,
    unit: goodsToPick.unit,
    pic_url: pictureOf(goodsToPick, kind) || goodsToPick.cover_pic,
    attr_list: kind.attr_list,
    price: kind.price,
    // The most pieces that the buyer can choose.
    stock: Math.min(MAX_PIECES_PER_LINE, maxQuantity(goodsToPick, kind.stock)),
    is_exist: canBuyOne ? 1 : 0,
  };
}

answerAll(activityCart, v.object({ activity_id: id(), middleman_id: maybe(id()) }), ({ asked, user }) => {
  const activity = findActivity(asked.activity_id);
  const list = user
    ? linesOf(user.id, activity.id).map((line) => shownLine(user, line, asked.middleman_id))
    : [];
  // `minus` is the discount, which `total` already takes into account.
  const { total, minus } = cartSums(list, discountsOf(activity));
  return { list, total: centsText(total), minus: centsText(minus) };
});

/** Sets the number of pieces of a kind in the cart, after checking that the buyer can have that many. */
function setPieces(user: AccountRow, { activity: activityId, goods, attr, num }: Omit<CartRow, 'id'>) {
  const activity = findActivity(activityId);
  const whyClosed = whyNotNow(activity);
  if (whyClosed) throw new Refusal(whyClosed);
  const goodsToPick = pickInActivity(activity, goods, user);
  if (!goodsToPick.attr.length) throw new Refusal(NOT_IN_ACTIVITY);
  const kind = goodsToPick.attr.find(({ id }) => id === attr);
  if (!kind) throw new Refusal('请先选规格');
  if (num > MAX_PIECES_PER_LINE) throw new Refusal(`每种商品最多${MAX_PIECES_PER_LINE}${goodsToPick.unit}`);
  const otherKinds = linesOf(user.id, activityId).filter(
    (line) => line.goods === goods && line.attr !== attr,
  );
  const piecesOfAllKinds = otherKinds.reduce((sum, line) => sum + line.num, num);
  // The first check is about the stock of this kind, the second about the limit for a buyer, which counts all kinds.
  // `FOR_CART`: the cart can have fewer pieces than an order needs.
  const reason =
    whyCannotBuy(goodsToPick, kind, num, FOR_CART) ??
    whyCannotBuy(goodsToPick, { stock: Infinity }, piecesOfAllKinds, FOR_CART);
  if (reason) throw new Refusal(reason);
  run(
    `INSERT INTO mall_activity_cart (account, activity, attr, num) VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET num = excluded.num`,
    user.id,
    activityId,
    attr,
    num,
  );
}

const wrongNumber = '商品数量有误';
const additionForm = v.object({
  activity_id: id(),
  goods_id: id(),
  goods_attr_id: id(),
  num: whole(wrongNumber, 1, MAX_PIECES_PER_LINE),
});
answer(addToActivityCart, additionForm, ({ asked, user }) => {
  const { activity_id: activity, goods_id: goods, goods_attr_id: attr, num } = asked;
  // The answer may get lost: with the ticket, the app can ask for the result again.
  const { queueId: queue_id, token } = runWithTicket(user, () => {
    const before = linesOf(user.id, activity).find((line) => line.attr === attr)?.num ?? 0;
    setPieces(user, { activity, goods, attr, num: before + num });
    return {};
  });
  return { queue_id, token };
});

const ticket = v.object({ queue_id: id(), token: text() });
answer(addedToActivityCart, ticket, ({ asked: { queue_id: queueId, token }, user }) =>
  resultOfTicket<object>(user, { queueId, token }),
);

// `num` 0 removes the line.
const editForm = v.object({ id: id(), num: whole(wrongNumber, 0, MAX_PIECES_PER_LINE) });
answer(editActivityCart, editForm, ({ asked: { id, num }, user }) =>
  transaction(() => {
    const line = row<CartRow>(
      `SELECT mall_activity_cart.*, goods FROM mall_activity_cart JOIN mall_attrs ON mall_attrs.id = attr
       WHERE mall_activity_cart.id = ? AND account = ?`,
      id,
      user.id,
    );
    // Also succeeds if the line is already gone.
    if (!num) return void takeOut(user.id, id);
    if (!line) throw new Refusal('购物车有变动，请刷新后再试');
    // Taking pieces out is allowed at any time, also after the activity.
    if (num > line.num) setPieces(user, { ...line, num });
    else run('UPDATE mall_activity_cart SET num = ? WHERE id = ?', num, id);
  }),
);

answer(clearActivityCart, v.object({ activity_id: id() }), ({ asked, user }) => {
  run('DELETE FROM mall_activity_cart WHERE account = ? AND activity = ?', user.id, asked.activity_id);
});
