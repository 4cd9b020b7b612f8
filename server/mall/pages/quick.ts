import * as v from 'valibot';
import { changeCart, kindsInCart, piecesOf, sumPieces } from '../orders/cart';
import { findGoods, goodsToPick } from '../goods/goods';
import { shops } from '../goods/shops';
import { categoriesOwnedBy, inCategoriesSql } from '../goods/shelves';
import { isPartner } from '../member';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll } from '../../base/answer';
import { transaction } from '../../base/database';
import { limitAndOffset } from '../../base/paging';
import { id, list, paging, unread, whole } from '../../base/shapes';
import { quickCart, quickGoods, quickIndex, type QuickGoods } from '@/resources/mall/pages/quick';

// The quick shop: a page that lists the mall's goods by category, and puts them into the cart without opening them.

/**
 * The condition in SQL for the goods of a category that the user can put into the cart now: ordinary goods with a fixed
 * price, of open shops. Partners of the mall can't buy subsidised goods.
 */
function orderableIn(category: number, user?: AccountRow) {
  const openShops = shops().flatMap(({ mch_id, is_open }) => (is_open === 1 ? mch_id : []));
  return `onShelf = 1 AND type = 'goods' AND negotiable = 0 AND mch IN (${openShops.join()}) AND ${inCategoriesSql(category)}
    ${isPartner(user) ? 'AND subsidised = 0' : ''}`;
}

answerAll(quickIndex, ({ user }) => ({
  count: user ? piecesOf(user.id) : 0,
  // The mall's categories of the first level in which the user can order something.
  cats_list: categoriesOwnedBy(0)
    .filter(({ id, parent }) => !parent && findGoods(`${orderableIn(id, user)} LIMIT 1`).length)
    .map(({ id, name }) => ({ id, name })),
}));

answerAll(quickGoods, v.object({ ...paging, cat_id: id(), is_sell_well: unread }), ({ asked, user }) => {
  const found = findGoods(
    `${orderableIn(asked.cat_id, user)} ORDER BY id LIMIT ? OFFSET ?`,
    ...limitAndOffset(asked),
  );
  return {
    list: found.map((goods): QuickGoods => {
      const shown = goodsToPick(goods, user);
      const total_num = user ? sumPieces(kindsInCart(user.id, goods.id)) : 0;
      // `use_attr` 1: the user has to choose among several kinds.
      return { ...shown, total_num, use_attr: shown.attr.length > 1 ? 1 : 0 };
    }),
  };
});

/** A line of the cart: `num` is the new number of pieces of a kind (`attr`), 0 to remove it. */
const line = v.object({ goods_id: id(), attr: id(), num: whole('商品数量有误', 0, 9999) });
answer(quickCart, v.object({ list: list(line), key: unread }), ({ asked, user }) =>
  transaction(() => {
    const piecesNow = ({ goods_id, attr }: (typeof asked.list)[0]) =>
      kindsInCart(user.id, goods_id).get(attr) ?? 0;
    // Goods can have a limit for all their kinds together. So lines that lose pieces are changed first: they make room
    // for the others.
    const changes = asked.list.map((line) => ({ line, added: line.num - piecesNow(line) }));
    for (const { line } of changes.sort((one, other) => one.added - other.added))
      // The function answers the new number of pieces, here whatever the present one is.
      changeCart(user, line, () => line.num);
  }),
);
