import * as v from 'valibot';
import { findGoods, goodsOf, offeredIn, pageOfGoods, shownGoods, type GoodsWithStock } from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { changeCart, pieces } from '../orders/cart';
import { sell } from '../orders/checkout';
import { sumOf } from '../orderRecords';
import { memberPricesOf } from '../member';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import { ALL_DISCOUNTS, type Buyer, type Offer, type Wanted } from '../sale';
import { wholesaleSeeds } from '../seeds/wholesale';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, table, transaction } from '../../base/database';
import { id, list, paging } from '../../base/shapes';
import { centsOf, centsText } from '@/resources/base/format';
import { costInQuantity, minQuantityText, type Wholesale } from '@/resources/mall/plugins/wholesale';
import {
  addToWholesaleCart,
  wholesaleCategories,
  wholesaleDetail,
  wholesaleList,
  type WholesaleGoods,
} from '@/resources/mall/plugins/wholesaleGoods';

/** Wholesale (批发): goods have a minimum number of pieces, and cost less the more of them are bought. */
const sign = 'wholesale';
const categories = Object.keys(wholesaleSeeds);

// `terms` is a `Wholesale` as JSON: the minimum number of pieces (`rise_num`), and steps with a number of pieces and
// the `discount` from there on. With `type` 1 the discount is an amount in yuan for each piece, with `type` 0 it is the
// price in tenths of the usual one. All steps begin above one piece: a single piece has the usual price.
table(
  `CREATE TABLE mall_wholesale (
    id INTEGER PRIMARY KEY, goods INTEGER NOT NULL UNIQUE REFERENCES mall_goods, category INTEGER NOT NULL,
    terms TEXT NOT NULL
  );`,
  // In the seeds, `from` has the number of pieces of each step, and `off` or `rates` its discount.
  () =>
    categories.forEach((category, index) =>
      wholesaleSeeds[category]!.forEach(({ goods: name, from, off, rates }) => {
        const terms: Wholesale = {
          rise_num: from[0]!,
          type: off ? 1 : 0,
          wholesale_rules: from.map((num, step) => ({ num, discount: (off ?? rates)![step]! })),
        };
        const { id: goods } = findGoods('instr(name, ?) = 1', name)[0]!;
        insert('mall_wholesale', { goods, category: index + 1, terms: JSON.stringify(terms) });
      }),
    ),
);

/** The terms of some goods; undefined if they aren't sold wholesale. */
function termsOf(goods: number) {
  const found = row<{ terms: string }>('SELECT terms FROM mall_wholesale WHERE goods = ?', goods);
  return found && (JSON.parse(found.terms) as Wholesale);
}

/**
 * Whether a kind is in the sale, by the `usual` price of one piece in cents. It isn't if a discount would make it free
 * of charge.
 */
const isInSale = ({ type, wholesale_rules: steps }: Wholesale, usual: number) => {
  const isDiscountInYuan = type === 1;
  return !isDiscountInYuan || steps.every(({ discount }) => usual > centsOf(discount));
};

const countPieces = (lines: Wanted[]) => sumOf(lines, ({ num }) => num);

/**
 * The price of each line in cents. `priceOf` answers the price of one piece before the wholesale discount. The discount
 * depends on the pieces of all lines. Each line costs the difference between two running totals, so that the sum is
 * exact whatever is rounded.
 */
function pricesOfLines(terms: Wholesale, lines: Wanted[], priceOf: (line: Wanted) => number) {
  const allPieces = countPieces(lines);
  /** The price of the first `count` lines. */
  const runningTotal = (count: number) => {
    const first = lines.slice(0, count);
    const cents = sumOf(first, (line) => priceOf(line) * line.num);
    return costInQuantity(terms, cents, countPieces(first), allPieces);
  };
  return lines.map((_, index) => runningTotal(index + 1) - runningTotal(index));
}

/** The offers for some lines. The kinds of the same goods count together: the more pieces, the larger the discount. */
function offer(wanted: Wanted[], { user }: Buyer) {
  const { memberPriceOf } = memberPricesOf(user);
  const offers = new Map<Wanted, Offer>();
  for (const goods of new Set(wanted.map((one) => one.goods.id))) {
    const terms = termsOf(goods);
    if (!terms) continue;
    const lines = wanted.filter((one) => one.goods.id === goods && isInSale(terms, one.usual));
    const kinds = rows<{ stock: number; price: number }>(
      'SELECT stock, price FROM mall_attrs WHERE goods = ? AND gone IS NULL',
      goods,
    );
    const stock = sumOf(kinds, (kind) => (isInSale(terms, kind.price) ? kind.stock : 0));
    const cents = pricesOfLines(terms, lines, ({ usual }) => usual);
    const member = pricesOfLines(terms, lines, ({ goods, usual }) => memberPriceOf(goods, usual));
    lines.forEach((line, index) =>
      offers.set(line, {
        cents: cents[index]!,
        member: member[index]!,
        least: terms.rise_num,
        // With less stock than the smallest order the goods are sold out.
        ...(stock < terms.rise_num && { left: 0 }),
      }),
    );
  }
  return wanted.map((one) => offers.get(one));
}

/** Changes these price fields of some goods to the price of a piece in the smallest possible order. */
function atSmallestOrder<T extends { id: number }>(goods: T, ...prices: (keyof T)[]): T {
  const terms = termsOf(goods.id)!;
  const changed = prices.map((price) => {
    const cents = centsOf(Number(goods[price]));
    const centsPerPiece = costInQuantity(terms, cents, 1, terms.rise_num);
    return [price, centsText(centsPerPiece)];
  });
  return { ...goods, ...Object.fromEntries(changed) };
}
/** SQL condition for the goods that are in the sale now: `offeredIn` drops those for which `offer` has no price. */
const onSaleSql = () => offeredIn(sign, 'onShelf = 1 AND id IN (SELECT goods FROM mall_wholesale)');
const shown = (found: GoodsWithStock[], user?: AccountRow) =>
  shownGoods(found, user, sign).map((goods) => atSmallestOrder(goods, 'price', 'level_price'));

join({
  deals: { name: '批发', picture: sign, page: '/plugins/wholesale/index/index', place: 210 },
  list: {
    name: sign,
    where: () => onSaleSql(),
    shown,
  },
  sale: {
    sign,
    offer,
    allowedDiscounts: { ...ALL_DISCOUNTS, card: false },
    // The field with the terms that these goods have in lists, on their page and in the cart.
    marks: ({ id }) => ({ wholesaleGoods: termsOf(id) }),
  },
});
sell(sign);
drawPosters(sign);

answerAll(wholesaleCategories, () => ({
  list: ['全部', ...categories].map((name, id) => ({ id, name })),
}));

// Category 0 has all goods. They are listed in the order in which they came into the sale.
answerAll(wholesaleList, v.object({ cat_id: id(), ...paging }), ({ asked, user }) => {
  const { list, pagination } = pageOfGoods(
    asked,
    `${onSaleSql()} AND ? IN (0, (SELECT category FROM mall_wholesale WHERE goods = mall_goods.id))
     ORDER BY (SELECT mall_wholesale.id FROM mall_wholesale WHERE goods = mall_goods.id)`,
    asked.cat_id,
  );
  return {
    list: shown(list, user),
    pagination,
    banner: '/images/mall/wholesale/banner.png',
  };
});

answerAll(wholesaleDetail, v.object({ id: id() }), ({ asked, user }) => {
  if (!termsOf(asked.id)) throw new Refusal('该商品没有参加批发', 404);
  const goods = goodsPageOf(asked.id, user, { sign }) as WholesaleGoods;
  const prices = ['price_min', 'price_max', 'price_member_min', 'price_member_max'] as const;
  // If no kind is in the sale any more, the page shows the usual prices.
  return { detail: goods.attr.length ? atSmallestOrder(goods, ...prices) : goods };
});

const addedKinds = v.object({ attr: list(v.object({ id: id(), number: pieces }), 1000) });
answer(addToWholesaleCart, addedKinds, ({ asked: { attr: kinds }, user }) =>
  transaction(() => {
    if (!kinds.length) throw new Refusal('请先选择数量');
    const lines = kinds.map(({ id, number }) => {
      const kind = row<{ goods: number }>('SELECT goods FROM mall_attrs WHERE id = ?', id);
      if (!kind) throw new Refusal('请先选规格');
      return { attr: id, goods_id: kind.goods, number };
    });
    for (const goods of new Set(lines.map(({ goods_id }) => goods_id))) {
      const terms = termsOf(goods);
      if (!terms) throw new Refusal('该商品没有参加批发');
      const { unit } = goodsOf(goods);
      const num = sumOf(lines, (line) => (line.goods_id === goods ? line.number : 0));
      if (num < terms.rise_num) throw new Refusal(minQuantityText(`${terms.rise_num}${unit}`));
    }
    for (const { number, ...line } of lines)
      changeCart(user, line, (before) => before + number, { sign, own: '{}' });
    return '添加成功';
  }),
);
