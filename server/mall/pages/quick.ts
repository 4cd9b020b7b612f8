import * as v from 'valibot';
import { changeCart, kindsInCart, piecesOf, sumPieces } from '../orders/cart';
import { findGoods, goodsToPick } from '../goods/goods';
import { shops } from '../goods/shops';
import { categoriesOwnedBy, standIn } from '../goods/shelves';
import { isPartner } from '../member';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll } from '../../base/answer';
import { transaction } from '../../base/database';
import { limitAndOffset } from '../../base/paging';
import { id, list, paging, unread, whole } from '../../base/shapes';
import { quickCart, quickGoods, quickIndex, type QuickGoods } from '@/resources/mall/pages/quick';

/** The condition in SQL for the goods of a category that the user can put into the cart now. */
function orderableIn(category: number, user?: AccountRow) {
  const open = shops().flatMap(({ mch_id, is_open }) => (is_open === 1 ? mch_id : []));
  return `onShelf = 1 AND type = 'goods' AND negotiable = 0 AND mch IN (${open.join()}) AND ${standIn(category)}
    ${isPartner(user) ? 'AND subsidised = 0' : ''}`;
}

answerAll(quickIndex, ({ user }) => ({
  count: user ? piecesOf(user.id) : 0,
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
      return { ...shown, total_num, use_attr: shown.attr.length > 1 ? 1 : 0 };
    }),
  };
});

const line = v.object({ goods_id: id(), attr: id(), num: whole('商品数量有误', 0, 9999) });
answer(quickCart, v.object({ list: list(line), key: unread }), ({ asked, user }) =>
  transaction(() => {
    const piecesNow = ({ goods_id, attr }: (typeof asked.list)[0]) =>
      kindsInCart(user.id, goods_id).get(attr) ?? 0;
    // Lines with fewer pieces come first: they make room for the others within the limits.
    const changes = asked.list.map((line) => ({ line, more: line.num - piecesNow(line) }));
    for (const { line } of changes.sort((one, other) => one.more - other.more))
      changeCart(user, line, () => line.num);
  }),
);
