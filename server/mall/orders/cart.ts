import * as v from 'valibot';
import { goodsOf, pickable } from '../goods/goods';
import { costsOf, lineOf, pictureOf, whyNotLine } from './checkoutLines';
import { orderingOf } from '../plugins';
import { shopOf, waysOf, whyClosed } from '../goods/shops';
import type { AccountRow } from '../../base/accounts';
import { answer, answerAll, Refusal } from '../../base/answer';
import { row, rows, run, table, transaction } from '../../base/database';
import { id, list, whole } from '../../base/shapes';
import { centsText } from '@/resources/base/format';
import {
  addToMallCart,
  cartList,
  cartNums,
  deleteFromCart,
  editCart,
  type CartLine,
  type CartShop,
} from '@/resources/mall/cart';
import { mostOf, whyNot } from '@/resources/mall/goods';

// A line that a sale has put there carries its sign, and is bought in it. Phones remember lines by their ids: none is
// given out again.
table(`CREATE TABLE mall_cart (
  id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts,
  attr INTEGER NOT NULL REFERENCES mall_attrs, num INTEGER NOT NULL CHECK (num > 0),
  sign TEXT NOT NULL DEFAULT '', UNIQUE (account, attr, sign)
);`);

/** How many pieces lie in somebody's cart. */
export const piecesOf = (account: number) =>
  row<{ nums: number }>('SELECT coalesce(sum(num), 0) AS nums FROM mall_cart WHERE account = ?', account)!
    .nums;

answerAll(cartNums, ({ user }) => ({ nums: user ? piecesOf(user.id) : 0 }));

/** The pieces of some goods in somebody's cart, by their kind; those of a sale count apart. */
export const kindsInCart = (account: number, goods: number, sign = '') =>
  new Map(
    rows<{ attr: number; num: number }>(
      `SELECT attr, num FROM mall_cart JOIN mall_attrs ON mall_attrs.id = attr
       WHERE account = ? AND goods = ? AND sign = ?`,
      ...[account, goods, sign],
    ).map(({ attr, num }) => [attr, num]),
  );
export const sum = (kinds: Map<number, number>) => [...kinds.values()].reduce((all, num) => all + num, 0);

/** Refuses more pieces of a kind than this person can have, beside those of other kinds that lie there. */
function checkPieces(user: AccountRow, goods_id: number, kind: number, num: number, others: number) {
  const goods = pickable(goods_id, user);
  const attr = goods.attr.find(({ id }) => id === kind);
  if (!attr) throw new Refusal('请先选规格');
  // A line stays within its stock; what one person may have counts over all kinds.
  const reason = whyNot(goods, attr, num, true) ?? whyNot(goods, { stock: Infinity }, others + num, true);
  if (reason) throw new Refusal(reason);
}

/** From now on, what `count` makes of the pieces of a kind lies in somebody's cart. Fewer are never refused. */
export function changeCart(
  user: AccountRow,
  { goods_id, attr }: { goods_id: number; attr: number },
  count: (has: number) => number,
) {
  const kinds = kindsInCart(user.id, goods_id);
  const has = kinds.get(attr) ?? 0;
  const num = count(has);
  if (num > has) checkPieces(user, goods_id, attr, num, sum(kinds) - has);
  if (num)
    run(
      `INSERT INTO mall_cart (account, attr, num) VALUES (?, ?, ?)
       ON CONFLICT DO UPDATE SET num = excluded.num`,
      ...[user.id, attr, num],
    );
  else run(`DELETE FROM mall_cart WHERE account = ? AND attr = ? AND sign = ''`, user.id, attr);
}

const pieces = whole('商品数量有误', 1, 9999);
const shape = v.object({ goods_id: id(), attr: id(), num: pieces });
answer(addToMallCart, shape, ({ asked, user }) => {
  changeCart(user, asked, (has) => has + asked.num);
  return '加入购物车成功';
});

interface CartRow {
  id: number;
  goods: number;
  attr: number;
  num: number;
  sign: string;
}
const linesIn = (account: number, where = 'TRUE') =>
  rows<CartRow>(
    `SELECT mall_cart.id, goods, attr, num, sign FROM mall_cart JOIN mall_attrs ON mall_attrs.id = attr
     WHERE account = ? AND ${where} ORDER BY mall_cart.id DESC`,
    account,
  );

function shown(user: AccountRow, { id, goods: of, attr: kind, num, sign }: CartRow): CartLine {
  const line = lineOf(user, goodsOf(of), kind, { num, cart: id, sign });
  const { goods, pick, attr } = line;
  const [cost] = costsOf({ user, lines: [{ ...line, num: 1 }], entry: {} });
  return {
    ...{ id, goods_id: of, goods_attr_id: kind, num, sign, name: pick.name, page_url: pick.page_url },
    ...{ cover_pic: pictureOf(pick, attr) || pick.cover_pic, unit: pick.unit, attr_list: attr.attr_list },
    ...{ price: centsText(cost!.cents), stock: mostOf(pick, attr.stock), min_number: pick.min_number },
    ...{
      send_types: waysOf(goods),
      invalid:
        whyClosed(shopOf(goods.mch)) ??
        whyNotLine(line, 1, pick.min_number) ??
        orderingOf(sign).whyNot?.({ user, lines: [line], entry: {} }) ??
        '',
    },
  };
}

/** What can't be bought any more stands last. */
answerAll(cartList, ({ user }) => {
  const lines = user
    ? linesIn(user.id).map((line) => ({ line: shown(user, line), mch: goodsOf(line.goods).mch }))
    : [];
  return {
    list: [...new Set(lines.map(({ mch }) => mch))].map((mch): CartShop => {
      const { mch_id, name, is_open } = shopOf(mch);
      const own = lines.flatMap(({ line, mch }) => (mch === mch_id ? line : []));
      const goods_list = [...own.filter(({ invalid }) => !invalid), ...own.filter(({ invalid }) => invalid)];
      return { mch_id, name, is_open, goods_list };
    }),
  };
});

answer(editCart, v.object({ id: id(), num: pieces, attr: id() }), ({ asked, user }) =>
  transaction(() => {
    const [line] = linesIn(user.id, `mall_cart.id = ${asked.id}`);
    if (!line) throw new Refusal('购物车有变动，请刷新后再试');
    const kinds = kindsInCart(user.id, line.goods, line.sign);
    const attr = asked.attr || line.attr;
    // Another kind may lie there already: both become one line.
    const there = attr === line.attr ? 0 : (kinds.get(attr) ?? 0);
    const num = asked.num + there;
    if (attr !== line.attr || num > line.num)
      checkPieces(user, line.goods, attr, num, sum(kinds) - line.num - there);
    if (there)
      run('DELETE FROM mall_cart WHERE account = ? AND attr = ? AND sign = ?', user.id, attr, line.sign);
    run('UPDATE mall_cart SET attr = ?, num = ? WHERE id = ?', attr, num, line.id);
  }),
);

answer(deleteFromCart, v.object({ ids: list(id()) }), ({ asked, user }) => {
  for (const id of asked.ids) run('DELETE FROM mall_cart WHERE id = ? AND account = ?', id, user.id);
});
