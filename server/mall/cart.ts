/*
 * Counts and fills the carts. A cart has one row for each kind of goods; adding that kind again
 * raises its `num`, once the goods, the kind and the new total have passed their checks in the
 * same transaction.
 */
import * as v from 'valibot';
import { pickable } from './goods';
import { answer, answerAll, Refusal } from '../base/answer';
import { row, run, table, transaction } from '../base/database';
import { id, whole } from '../base/shapes';
import { addToMallCart, cartNums } from '@/resources/mall/cart';
import { whyNot } from '@/resources/mall/goods';

table(`CREATE TABLE mall_cart (
  id INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts,
  attr INTEGER NOT NULL REFERENCES mall_attrs, num INTEGER NOT NULL CHECK (num > 0), UNIQUE (account, attr)
);`);

/** How many pieces lie in somebody's cart. */
export const piecesOf = (account: number) =>
  row<{ nums: number }>('SELECT coalesce(sum(num), 0) AS nums FROM mall_cart WHERE account = ?', account)!
    .nums;

answerAll(cartNums, ({ user }) => ({ nums: user ? piecesOf(user.id) : 0 }));

const shape = v.object({ goods_id: id(), attr: id(), num: whole('商品数量有误', 1, 9999) });
answer(addToMallCart, shape, ({ asked, user }) =>
  transaction(() => {
    const goods = pickable(asked.goods_id, user);
    // Searched only among the kinds of these goods, so a kind of other goods is refused.
    const attr = goods.attr.find((one) => one.id === asked.attr);
    if (!attr) throw new Refusal('请先选规格');
    const already = row<{ num: number }>(
      'SELECT num FROM mall_cart WHERE account = ? AND attr = ?',
      ...[user.id, attr.id],
    );
    // The check below needs the total, not just the new pieces: with 2 in the cart and 3 more, it
    // judges 5.
    const num = (already?.num ?? 0) + asked.num;
    const reason = whyNot(goods, attr, num, true);
    if (reason) throw new Refusal(reason);
    // `num` is the total already, so a conflict replaces the old number; adding to it would count
    // the earlier pieces twice.
    run(
      `INSERT INTO mall_cart (account, attr, num) VALUES (?, ?, ?)
       ON CONFLICT DO UPDATE SET num = excluded.num`,
      ...[user.id, attr.id, num],
    );
    return '加入购物车成功';
  }),
);
