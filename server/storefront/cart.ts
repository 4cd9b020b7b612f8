import * as v from 'valibot';
import { currentPrice, shops, type GoodsRow, type SkuRow } from './goods';
import { answer, Refusal } from '../base/answer';
import { row, rows, run, table, transaction } from '../base/database';
import { id, whole } from '../base/shapes';
import {
  addToCart,
  cart,
  changeInCart,
  dropFromCart,
  type CartGroup,
  type CartLine,
} from '@/resources/storefront/cart';

// The number of pieces (`num`) that a user has in the cart, by SKU.
table(`CREATE TABLE cart (
  account INTEGER NOT NULL REFERENCES accounts, sku INTEGER NOT NULL REFERENCES skus, num INTEGER NOT NULL,
  PRIMARY KEY (account, sku)
);`);

/** A SKU in a cart, with fields of its goods. */
type Line = SkuRow & Pick<GoodsRow, 'title' | 'imgs' | 'shop' | 'payWay'> & { num: number };

/** The user's cart, latest goods first, grouped by shop. */
answer(cart, ({ user }) => {
  const lines = rows<Line>(
    `SELECT skus.*, title, imgs, shop, payWay, num FROM cart JOIN skus ON skus.id = sku JOIN goods ON goods.id = goods
     WHERE account = ? ORDER BY cart.rowid DESC`,
    user.id,
  );
  const groups = new Map<number, CartGroup>();
  for (const line of lines) {
    const { id, goods: goodsId, title, num, properties, shop } = line;
    // The app expects the shop's id in both `id` and `name`.
    const group = groups.get(shop) ?? { id: shop, name: shop, shopName: shops[shop]!, goods: [] };
    group.goods.push({
      id,
      goodsId,
      title,
      num,
      properties,
      // The app expects the picture within a JSON text.
      img: JSON.stringify({ img0: JSON.parse(line.imgs)[0] }),
      // In yuan: the cart only has goods that cost money.
      activityPrice: currentPrice({ id: goodsId, payWay: line.payWay }, line) / 100,
    } satisfies CartLine);
    groups.set(shop, group);
  }
  return [...groups.values()];
});

/** Adds `change` pieces to a user's cart, or removes some if it is negative. */
function changeCart(account: number, sku: number, change: number) {
  // Goods that cost points (`payWay` 2) can't be put into the cart.
  const sql = `SELECT count, onShelf FROM skus JOIN goods ON goods.id = goods WHERE skus.id = ? AND payWay = '1'`;
  const found = row<Pick<SkuRow & GoodsRow, 'count' | 'onShelf'>>(sql, sku);
  // Pieces can be removed even if the goods are no longer sold, or sold out.
  if (!found || (change > 0 && !found.onShelf)) throw new Refusal('该商品已下架', 404);
  const { num = 0 } =
    row<{ num: number }>('SELECT num FROM cart WHERE account = ? AND sku = ?', account, sku) ?? {};
  if (num + change < 1) throw new Refusal('商品数量至少为1');
  if (change > 0 && num + change > found.count) throw new Refusal('商品库存不足');
  run(
    'INSERT INTO cart VALUES (?, ?, ?) ON CONFLICT DO UPDATE SET num = excluded.num',
    account,
    sku,
    num + change,
  );
}

answer(addToCart, v.object({ skuId: id(), goodsNum: whole('商品数量有误', 1, 9999) }), ({ asked, user }) =>
  transaction(() => changeCart(user.id, asked.skuId, asked.goodsNum)),
);

/** Changes the number of pieces by `goodsNum`, up or down. */
answer(
  changeInCart,
  v.object({ skuId: id(), goodsNum: whole('商品数量有误', -9999, 9999) }),
  ({ asked, user }) => transaction(() => changeCart(user.id, asked.skuId, asked.goodsNum)),
);

// The SKUs come as a list. The types of `answer` don't cover lists, so both ends are cast.
answer(dropFromCart, v.array(id()) as never, ({ asked, user }) => {
  const skus = (asked as number[]).map(Number).join();
  run(`DELETE FROM cart WHERE account = ? AND sku IN (${skus})`, user.id);
});

/** Removes `num` ordered pieces from a user's cart. If the cart has fewer, removes none and answers false. */
export function takeFromCart(account: number, sku: number, num: number) {
  const { changes } = run(
    'UPDATE cart SET num = num - ? WHERE account = ? AND sku = ? AND num >= ?',
    num,
    account,
    sku,
    num,
  );
  run('DELETE FROM cart WHERE account = ? AND sku = ? AND num = 0', account, sku);
  return changes > 0;
}
