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
import { FOR_CART, maxQuantity, priceOf, whyCannotBuy } from '@/resources/mall/goods/goods';

// The lines of all carts. A line that was put in from a sale has the sale's name (`sign`) and its own data (`own`), and
// is ordered in that sale. Phones remember lines by their ids, so no id is used twice.
table(`CREATE TABLE mall_cart (
  id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts,
  attr INTEGER NOT NULL REFERENCES mall_attrs, num INTEGER NOT NULL CHECK (num > 0),
  sign TEXT NOT NULL DEFAULT '', own TEXT NOT NULL DEFAULT '{}', UNIQUE (account, attr, sign, own)
);`);

/**
 * Adds up the pieces in the carts of two accounts when they are merged; `mergeAccounts` then deletes the lines of the
 * account that ends. `cart` is the table, `keys` are its columns that tell lines apart.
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

/**
 * The sale of a line, and the sale's own data as JSON, such as an hour: the same kind can be in the cart once for each
 * sale.
 */
type InSale = Pick<CartRow, 'sign' | 'own'>;
const withoutSale: InSale = { sign: '', own: '{}' };

/** How many pieces of some goods are in a user's cart, by the id of their kind. */
export const kindsInCart = (account: number, goods: number, { sign, own } = withoutSale) =>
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
  [...kinds.values()].reduce((sum, num) => sum + num, 0);

/** Refuses a line with more pieces than the user can buy. `otherKinds` is the number of pieces of other kinds. */
function checkPieces(user: AccountRow, line: Omit<CartRow, 'id'>, otherKinds: number) {
  const { goods: id, attr: kind, num, sign, own } = line;
  const found = goodsOf(id);
  const closed = whyClosed(shopOf(found.mch));
  if (closed) throw new Refusal(closed);
  const goods = goodsToPick(found, user, { sign, own: JSON.parse(own), kind });
  const attr = goods.attr.find(({ id }) => id === kind);
  if (!attr) throw new Refusal('请先选规格');
  // The stock limits one kind; the number that a user can buy limits all kinds together.
  const reason =
    whyCannotBuy(goods, attr, num, FOR_CART) ??
    whyCannotBuy(goods, { stock: Infinity }, otherKinds + num, FOR_CART);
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
  inSale = withoutSale,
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

/** The schema for a number of pieces in a request. */
export const pieces = whole('商品数量有误', 1, 9999);
const addedGoods = v.object({ goods_id: id(), attr: id(), num: pieces });
answer(addToMallCart, addedGoods, ({ asked, user }) => {
  changeCart(user, asked, (before) => before + asked.num);
  return '加入购物车成功';
});

/** A line of a cart. */
interface CartRow {
  id: number;
  goods: number;
  attr: number;
  num: number;
  /** The sale from which the line was put in, and the sale's own data as JSON. */
  sign: string;
  own: string;
}
/** The lines of a user's cart, the latest first; `where` is a further condition in SQL. */
const linesIn = (account: number, where = 'TRUE') =>
  rows<CartRow>(
    `SELECT mall_cart.id, goods, attr, num, sign, own FROM mall_cart JOIN mall_attrs ON mall_attrs.id = attr
     WHERE account = ? AND ${where} ORDER BY mall_cart.id DESC`,
    account,
  );

/** The lines of a cart as the app shows them. Lines of one sale are priced together, as they will be ordered. */
function shownLines(user: AccountRow, found: CartRow[]) {
  // Shares the data of some goods between their lines.
  const picks: Picks = new Map();
  const lines = found.map(({ id, goods, attr, num, sign, own }) =>
    lineOf(user, goodsOf(goods), attr, { num, cart: id, sign, own: JSON.parse(own), picks }),
  );
  // The lines as if they were ordered now. `entry` has the fields of the order form, which isn't filled in yet.
  const sold = { user, lines, entry: {} };
  const costs = costsOf(sold);
  /** Why a line can't be ordered. */
  const reasons = new Map<Line, string | undefined>();
  /** When the sale of a line begins or ends. */
  const saleChanges = new Map<Line, Date | undefined>();
  for (const { sale, sold: soldInSale } of bySale(sold)) {
    // The page itself checks the number of selected pieces. Here a line only gets a reason if no number can be ordered:
    // so the stock is checked for one piece, and the user's limits for the fewest pieces that an order can have.
    const singlePieces = soldInSale.lines.map((line) => ({ ...line, num: 1 }));
    const fewestPieces = (goods: number) =>
      soldInSale.lines.find((line) => line.goods.id === goods)!.pick.min_number;
    const lineReasons = whyNotLines({ ...soldInSale, lines: singlePieces }, fewestPieces);
    const offers = offersFor(soldInSale);
    soldInSale.lines.forEach((line, index) => {
      const offer = offers?.[index];
      // `begins` is missing once the sale has begun.
      saleChanges.set(line, offer?.begins ?? offer?.ends);
      const closed = whyClosed(shopOf(line.goods.mch));
      // `whyNot` has the sale's own rules: here they are applied to each line alone.
      reasons.set(line, closed ?? lineReasons[index] ?? sale.whyNot?.({ ...soldInSale, lines: [line] }));
    });
  }
  return lines.map((line, index): CartLine & { mch: number } => {
    // `pick` is the goods as this user sees them.
    const { goods, pick, attr, num, sign } = line;
    /** When the line changes by itself: the goods become available, or their sale begins or ends. */
    const changesAt = Math.min(
      saleChanges.get(line)?.getTime() ?? Infinity,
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
      price: centsText(Math.round(costs[index]!.cents / num)),
      stock: maxQuantity(pick, attr.stock),
      // The price of one piece, if it is bought without the others in the cart.
      alone: priceOf(pick, attr),
      // The sale's own fields, such as the tag on its goods.
      ...saleOf(sign).marks?.(goods),
      min_number: pick.min_number,
      send_types: waysOf(goods),
      invalid: reasons.get(line) ?? '',
      ...(changesAt < Infinity && { changes_in: Math.ceil((changesAt - Date.now()) / 1000) }),
    };
  });
}

// The cart by shops. In each, lines that can't be ordered any more come last.
answerAll(cartList, ({ user }) => {
  const lines = user ? shownLines(user, linesIn(user.id)) : [];
  return {
    list: [...new Set(lines.map(({ mch }) => mch))].map((mch): CartShop => {
      // `is_open`: whether the shop is open now. `shut` 1: the mall has closed it.
      const { mch_id, name, is_open, shut } = shopOf(mch);
      const linesOfShop = lines.flatMap(({ mch, ...line }) => (mch === mch_id ? line : []));
      const goods_list = [
        ...linesOfShop.filter(({ invalid }) => !invalid),
        ...linesOfShop.filter(({ invalid }) => invalid),
      ];
      return { mch_id, name, is_open, shut, goods_list };
    }),
  };
});

// Sets the number of pieces of a line, and its kind if there is an `attr`.
answer(editCart, v.object({ id: id(), num: pieces, attr: maybe(id()) }), ({ asked, user }) =>
  transaction(() => {
    const [line] = linesIn(user.id, `mall_cart.id = ${asked.id}`);
    if (!line) throw new Refusal('购物车有变动，请刷新后再试');
    const kinds = kindsInCart(user.id, line.goods, line);
    const attr = asked.attr || line.attr;
    // If the cart already has a line of the new kind, both become one.
    const mergedPieces = attr === line.attr ? 0 : (kinds.get(attr) ?? 0);
    const num = asked.num + mergedPieces;
    if (attr !== line.attr || num > line.num)
      checkPieces(user, { ...line, attr, num }, sumPieces(kinds) - line.num - mergedPieces);
    if (mergedPieces)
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
