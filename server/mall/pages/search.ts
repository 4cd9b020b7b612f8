import * as v from 'valibot';
import { goodsCondition } from '../people/coupon';
import { findGoods, pageOfGoods, shownGoods } from '../goods/goods';
import { inCategoriesSql } from '../goods/shelves';
import { listCondition, isApart, listRenderer } from '../plugins';
import { pageIn } from '../sale';
import { answerAll } from '../../base/answer';
import { id, maybe, paging, text } from '../../base/shapes';
import { goodsList, hotGoods } from '@/resources/mall/goods/goods';

/**
 * The fields by which lists of the mall's goods are filtered and sorted; 0 or an empty text filters nothing.
 *
 * - `full_reduce` 1: only goods in the mall's promotion for large orders.
 * - `sign`: only goods of this sale, or of merchants ("mch").
 * - `sort`: 2 newest first, 3 by price, 4 by the number sold; otherwise oldest first.
 * - `sort_type`, for a `sort` of 3 or 4: 1 is ascending, all else descending.
 */
export const goodsFilter = v.object({
  ...paging,
  keyword: maybe(text()),
  cat_id: maybe(id()),
  coupon_id: maybe(id()),
  mch_id: maybe(id()),
  full_reduce: maybe(id()),
  sign: maybe(text()),
  sort: maybe(id()),
  sort_type: maybe(id()),
});

/** The chosen order in SQL. It ends with the id, so that equal goods keep their order and no page repeats any. */
function orderBy({ sort, sort_type }: { sort: number; sort_type: number }) {
  const direction = sort_type === 1 ? '' : 'DESC';
  const price = '(SELECT min(price) FROM mall_attrs WHERE goods = mall_goods.id AND gone IS NULL)';
  const orders: Record<number, string> = {
    // The newest.
    2: 'id DESC',
    // By price; goods without a fixed price come last.
    3: `negotiable, ${price} ${direction}, id`,
    // By the number sold.
    4: `sold ${direction}, id`,
  };
  return orders[sort] ?? 'id';
}

/** One page of the goods that meet a filter. */
export function searchGoods(asked: v.InferOutput<typeof goodsFilter>) {
  const { keyword, cat_id, coupon_id, mch_id, full_reduce, sign } = asked;
  const words = keyword.split(/\s+/).filter(Boolean);
  const where = [
    // The goods of some lists are never on the mall's shelf.
    isApart(sign) ? 'TRUE' : 'onShelf = 1',
    cat_id ? inCategoriesSql(cat_id) : 'TRUE',
    coupon_id ? goodsCondition(coupon_id) : 'TRUE',
    full_reduce ? listCondition('full_reduce') : 'TRUE',
    mch_id ? `mch = ${mch_id}` : 'TRUE',
    sign === 'mch' ? 'mch > 0' : sign ? listCondition(sign) : 'TRUE',
    ...words.map(() => 'instr(lower(name), lower(?))'),
  ].join(' AND ');
  return pageOfGoods(asked, `${where} ORDER BY ${orderBy(asked)}`, ...words);
}

// Unlike in other searches, the category is required; 0 stands for all.
answerAll(goodsList, v.object({ ...goodsFilter.entries, cat_id: id() }), ({ asked, user }) => {
  const { list, pagination } = searchGoods(asked);
  // Some lists show their goods in a way of their own.
  return { list: (listRenderer(asked.sign) ?? shownGoods)(list, user), pagination };
});

/** The best-selling goods, which the search page suggests. */
answerAll(hotGoods, () => ({
  list: findGoods('onShelf = 1 ORDER BY sold DESC, id LIMIT 10').map(({ id, mch, cover, name }, index) => ({
    sort: index + 1,
    cover_pic: cover,
    title: name,
    // The goods' page outside of sales.
    url: pageIn('', id, mch),
  })),
}));
