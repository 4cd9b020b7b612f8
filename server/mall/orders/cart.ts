import * as v from 'valibot';
import { goodsOf, goodsToPick } from '../goods/goods';
import {
  bySale,
  costsOf,
  lineOf,
  offersFor,
  pictureOf,
  whyNotLines,
  type Line,
  type Picks,
} from './checkoutLines';
import { shopOf, waysOf, whyClosed } from '../goods/shops';
import { saleOf } from '../sale';
import { onJoin, type AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { row, rows, run, table, transaction } from '../../base/database';
import { id, list, maybe, whole } from '../../base/shapes';
import { centsText } from '@/resources/base/format';
import {
  addToMallCart,
  cartList,
  cartNums,
  deleteFromCart,
  editCart,
  type CartLine,
  type CartShop,
} from '@/resources/mall/orders/cart';
import { mostOf, priceOf, whyNot } from '@/resources/mall/goods/goods';

// A line that a sale has put there carries its sign and what else that needs, and is bought in it. Phones remember lines by their ids: none is
// given out again.
table(`CREATE TABLE mall_cart (
  id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts,
  attr INTEGER NOT NULL REFERENCES mall_attrs, num INTEGER NOT NULL CHECK (num > 0),
  sign TEXT NOT NULL DEFAULT '', own TEXT NOT NULL DEFAULT '{}', UNIQUE (account, attr, sign, own)
);`);

/** Pieces that two accounts of one person have put aside lie together; `place` has the columns that keep them apart. */
export const joinPieces = (cart: string, place: string) =>
  onJoin((from, into) =>
    run(
      `INSERT INTO ${cart} (account, ${place}, num) SELECT ?, ${place}, num FROM ${cart} WHERE account = ?
       ON CONFLICT DO UPDATE SET num = num + excluded.num`,
      into,
      from,
    ),
  );
joinPieces('mall_cart', 'attr, sign, own');

/** How many pieces lie in somebody's cart. */
export const piecesOf = (account: number) =>
  row<{ nums: number }>('SELECT coalesce(sum(num), 0) AS nums FROM mall_cart WHERE account = ?', account)!
    .nums;

answerAll(cartNums, ({ user }) => ({ nums: user ? piecesOf(user.id) : 0 }));

/** Where pieces lie in a cart: those of a sale apart, and those of its hours or days as well. */
type Place = Pick<CartRow, 'sign' | 'own'>;
const ordinary: Place = { sign: '', own: '{}' };

/** The pieces of some goods in somebody's cart, by their kind. */
export const kindsInCart = (account: number, goods: number, { sign, own } = ordinary) =>
  new Map(
    rows<{ attr: number; num: number }>(
      `SELECT attr, num FROM mall_cart JOIN mall_attrs ON mall_attrs.id = attr
       WHERE account = ? AND goods = ? AND sign = ? AND own = ?`,
      account,
      goods,
      sign,
      own,
    ).map(({ attr, num }) => [attr, num]),
  );
export const sum = (kinds: Map<number, number>) => [...kinds.values()].reduce((all, num) => all + num, 0);

/** Refuses more pieces of a kind than this person can have, beside those of other kinds that lie there. */
function checkPieces(user: AccountRow, line: Omit<CartRow, 'id'>, others: number) {
  const { goods: id, attr: kind, num, sign, own } = line;
  const found = goodsOf(id);
  const closed = whyClosed(shopOf(found.mch));
  if (closed) throw new Refusal(closed);
  const goods = goodsToPick(found, user, { sign, own: JSON.parse(own), kind });
  const attr = goods.attr.find(({ id }) => id === kind);
  if (!attr) throw new Refusal('请先选规格');
  // A line stays within its stock; what one person may have counts over all kinds.
  const reason = whyNot(goods, attr, num, true) ?? whyNot(goods, { stock: Infinity }, others + num, true);
  if (reason) throw new Refusal(reason);
}

/** From now on, what `count` makes of the pieces of a kind lies in somebody's cart. Fewer are never refused. */
export function changeCart(
  user: AccountRow,
  { goods_id: goods, attr }: { goods_id: number; attr: number },
  count: (has: number) => number,
  place = ordinary,
) {
  const { sign, own } = place;
  const kinds = kindsInCart(user.id, goods, place);
  const has = kinds.get(attr) ?? 0;
  const num = count(has);
  if (num > has) checkPieces(user, { goods, attr, num, sign, own }, sum(kinds) - has);
  if (num)
    run(
      `INSERT INTO mall_cart (account, attr, num, sign, own) VALUES (?, ?, ?, ?, ?)
       ON CONFLICT DO UPDATE SET num = excluded.num`,
      user.id,
      attr,
      num,
      sign,
      own,
    );
  else
    run(
      `DELETE FROM mall_cart WHERE account = ? AND attr = ? AND sign = ? AND own = ?`,
      user.id,
      attr,
      sign,
      own,
    );
}

export const pieces = whole('商品数量有误', 1, 9999);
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
  /** As JSON. */
  own: string;
}
const linesIn = (account: number, where = 'TRUE') =>
  rows<CartRow>(
    `SELECT mall_cart.id, goods, attr, num, sign, own FROM mall_cart JOIN mall_attrs ON mall_attrs.id = attr
     WHERE account = ? AND ${where} ORDER BY mall_cart.id DESC`,
    account,
  );

/** What a sale sells together, it also prices together. */
function shown(user: AccountRow, found: CartRow[]) {
  const picks: Picks = new Map();
  const lines = found.map(({ id, goods, attr, num, sign, own }) =>
    lineOf(user, goodsOf(goods), attr, { num, cart: id, sign, own: JSON.parse(own), picks }),
  );
  const sold = { user, lines, entry: {} };
  const costs = costsOf(sold);
  const reasons = new Map<Line, string | undefined>();
  const changes = new Map<Line, Date | undefined>();
  for (const { sale, sold: some } of bySale(sold)) {
    // The page counts what is ticked by itself.
    const each = whyNotLines(
      { ...some, lines: some.lines.map((line) => ({ ...line, num: 1 })) },
      (goods) => some.lines.find((line) => line.goods.id === goods)!.pick.min_number,
    );
    const offers = offersFor(some);
    some.lines.forEach((line, at) => {
      changes.set(line, offers?.[at]?.begins ?? offers?.[at]?.ends);
      const closed = whyClosed(shopOf(line.goods.mch));
      reasons.set(line, closed ?? each[at] ?? sale.whyNot?.({ ...some, lines: [line] }));
    });
  }
  return lines.map((line, at): CartLine & { mch: number } => {
    const { goods, pick, attr, num, sign } = line;
    const change = Math.min(
      changes.get(line)?.getTime() ?? Infinity,
      pick.sell_time ? Date.now() + pick.sell_time * 1000 : Infinity,
    );
    return {
      id: line.cart,
      goods_id: goods.id,
      goods_attr_id: attr.id,
      num,
      sign,
      mch: goods.mch,
      name: pick.name,
      page_url: pick.page_url,
      unit: pick.unit,
      attr_list: attr.attr_list,
      cover_pic: pictureOf(pick, attr) || pick.cover_pic,
      price: centsText(Math.round(costs[at]!.cents / num)),
      stock: mostOf(pick, attr.stock),
      alone: priceOf(pick, attr),
      ...saleOf(sign).marks?.(goods),
      min_number: pick.min_number,
      send_types: waysOf(goods),
      invalid: reasons.get(line) ?? '',
      ...(change < Infinity && { changes_in: Math.ceil((change - Date.now()) / 1000) }),
    };
  });
}

/** What can't be bought any more stands last. */
answerAll(cartList, ({ user }) => {
  const lines = user ? shown(user, linesIn(user.id)) : [];
  return {
    list: [...new Set(lines.map(({ mch }) => mch))].map((mch): CartShop => {
      const { mch_id, name, is_open, shut } = shopOf(mch);
      const own = lines.flatMap(({ mch, ...line }) => (mch === mch_id ? line : []));
      const goods_list = [...own.filter(({ invalid }) => !invalid), ...own.filter(({ invalid }) => invalid)];
      return { mch_id, name, is_open, shut, goods_list };
    }),
  };
});

answer(editCart, v.object({ id: id(), num: pieces, attr: maybe(id()) }), ({ asked, user }) =>
  transaction(() => {
    const [line] = linesIn(user.id, `mall_cart.id = ${asked.id}`);
    if (!line) throw new Refusal('购物车有变动，请刷新后再试');
    const kinds = kindsInCart(user.id, line.goods, line);
    const attr = asked.attr || line.attr;
    // Another kind may lie there already: both become one line.
    const there = attr === line.attr ? 0 : (kinds.get(attr) ?? 0);
    const num = asked.num + there;
    if (attr !== line.attr || num > line.num)
      checkPieces(user, { ...line, attr, num }, sum(kinds) - line.num - there);
    if (there)
      run(
        'DELETE FROM mall_cart WHERE account = ? AND attr = ? AND sign = ? AND own = ?',
        user.id,
        attr,
        line.sign,
        line.own,
      );
    run('UPDATE mall_cart SET attr = ?, num = ? WHERE id = ?', attr, num, line.id);
  }),
);

answer(deleteFromCart, v.object({ ids: list(id()) }), ({ asked, user }) => {
  for (const id of asked.ids) run('DELETE FROM mall_cart WHERE id = ? AND account = ?', id, user.id);
});
