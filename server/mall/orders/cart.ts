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
import { onAccountsMerged, type AccountRow } from '../../base/accountRecords';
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
import { maxQuantity, priceOf, whyCannotBuy } from '@/resources/mall/goods/goods';

// A line that belongs to a sale has its name (`sign`) and the sale's own data (`own`), and is ordered in that sale.
// Phones remember lines by their ids, so no id is used twice.
table(`CREATE TABLE mall_cart (
  id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts,
  attr INTEGER NOT NULL REFERENCES mall_attrs, num INTEGER NOT NULL CHECK (num > 0),
  sign TEXT NOT NULL DEFAULT '', own TEXT NOT NULL DEFAULT '{}', UNIQUE (account, attr, sign, own)
);`);

/**
 * Adds up the pieces in the carts of two accounts when they are merged. `cart` is the table, `keys` are its columns
 * that tell lines apart.
 */
export const joinPieces = (cart: string, keys: string) =>
  onAccountsMerged((from, into) =>
    run(
      `INSERT INTO ${cart} (account, ${keys}, num) SELECT ?, ${keys}, num FROM ${cart} WHERE account = ?
       ON CONFLICT DO UPDATE SET num = num + excluded.num`,
      into,
      from,
    ),
  );
joinPieces('mall_cart', 'attr, sign, own');

/** The number of pieces in a user's cart. */
export const piecesOf = (account: number) =>
  row<{ nums: number }>('SELECT coalesce(sum(num), 0) AS nums FROM mall_cart WHERE account = ?', account)!
    .nums;

answerAll(cartNums, ({ user }) => ({ nums: user ? piecesOf(user.id) : 0 }));

/** The sale of a line, and the sale's own data, such as an hour: the cart can have one kind in several sales. */
type InSale = Pick<CartRow, 'sign' | 'own'>;
const ordinary: InSale = { sign: '', own: '{}' };

/** The number of pieces of some goods in a user's cart, by their kind. */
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
export const sumPieces = (kinds: Map<number, number>) =>
  [...kinds.values()].reduce((all, num) => all + num, 0);

/** Refuses a line with more pieces than the user can buy; `others` are the pieces of other kinds in the cart. */
function checkPieces(user: AccountRow, line: Omit<CartRow, 'id'>, others: number) {
  const { goods: id, attr: kind, num, sign, own } = line;
  const found = goodsOf(id);
  const closed = whyClosed(shopOf(found.mch));
  if (closed) throw new Refusal(closed);
  const goods = goodsToPick(found, user, { sign, own: JSON.parse(own), kind });
  const attr = goods.attr.find(({ id }) => id === kind);
  if (!attr) throw new Refusal('请先选规格');
  // The stock limits one kind; the number that a user can buy limits all kinds together.
  const forCart = true;
  const reason =
    whyCannotBuy(goods, attr, num, forCart) ??
    whyCannotBuy(goods, { stock: Infinity }, others + num, forCart);
  if (reason) throw new Refusal(reason);
}

/**
 * Changes the number of pieces of a kind in a user's cart: `count` is given the present number, and answers the new
 * one. Fewer pieces are never refused.
 */
export function changeCart(
  user: AccountRow,
  { goods_id: goods, attr }: { goods_id: number; attr: number },
  count: (before: number) => number,
  inSale = ordinary,
) {
  const { sign, own } = inSale;
  const kinds = kindsInCart(user.id, goods, inSale);
  const before = kinds.get(attr) ?? 0;
  const num = count(before);
  if (num > before) checkPieces(user, { goods, attr, num, sign, own }, sumPieces(kinds) - before);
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
  changeCart(user, asked, (before) => before + asked.num);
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

/** The lines of a cart as the app shows them. Lines of one sale are priced together, as they will be ordered. */
function shownLines(user: AccountRow, found: CartRow[]) {
  const picks: Picks = new Map();
  const lines = found.map(({ id, goods, attr, num, sign, own }) =>
    lineOf(user, goodsOf(goods), attr, { num, cart: id, sign, own: JSON.parse(own), picks }),
  );
  const sold = { user, lines, entry: {} };
  const costs = costsOf(sold);
  /** Why a line can't be ordered. */
  const reasons = new Map<Line, string | undefined>();
  /** When the sale of a line begins or ends. */
  const changes = new Map<Line, Date | undefined>();
  for (const { sale, sold: some } of bySale(sold)) {
    // The limits are checked for one piece: the page itself checks the number of selected pieces.
    const lineReasons = whyNotLines(
      { ...some, lines: some.lines.map((line) => ({ ...line, num: 1 })) },
      (goods) => some.lines.find((line) => line.goods.id === goods)!.pick.min_number,
    );
    const offers = offersFor(some);
    some.lines.forEach((line, at) => {
      changes.set(line, offers?.[at]?.begins ?? offers?.[at]?.ends);
      const closed = whyClosed(shopOf(line.goods.mch));
      reasons.set(line, closed ?? lineReasons[at] ?? sale.whyNot?.({ ...some, lines: [line] }));
    });
  }
  return lines.map((line, at): CartLine & { mch: number } => {
    const { goods, pick, attr, num, sign } = line;
    const changesAt = Math.min(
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
      stock: maxQuantity(pick, attr.stock),
      // The price of one piece, if it is bought without the others in the cart.
      alone: priceOf(pick, attr),
      ...saleOf(sign).marks?.(goods),
      min_number: pick.min_number,
      send_types: waysOf(goods),
      invalid: reasons.get(line) ?? '',
      ...(changesAt < Infinity && { changes_in: Math.ceil((changesAt - Date.now()) / 1000) }),
    };
  });
}

/** Lines that can't be ordered any more come last. */
answerAll(cartList, ({ user }) => {
  const lines = user ? shownLines(user, linesIn(user.id)) : [];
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
    // If the cart has a line of the new kind already, both become one.
    const merged = attr === line.attr ? 0 : (kinds.get(attr) ?? 0);
    const num = asked.num + merged;
    if (attr !== line.attr || num > line.num)
      checkPieces(user, { ...line, attr, num }, sumPieces(kinds) - line.num - merged);
    if (merged)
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
