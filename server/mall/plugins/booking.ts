import * as v from 'valibot';
import { findGoods, goodsOf, offeredIn, pageOfGoods, shownGoods, type GoodsWithStock } from '../goods/goods';
import { goodsPageOf } from '../pages/goodsPage';
import { waysText } from '../goods/shops';
import { storesNear, storesWith } from '../goods/store';
import { sell } from '../orders/checkout';
import { showCode } from '../orders/order';
import { join } from '../plugins';
import { drawPosters } from '../posters/poster';
import { ALL_DISCOUNTS } from '../sale';
import { bookingSeeds, type BookingSeed } from '../seeds/booking';
import type { AccountRow } from '../../base/accountRecords';
import { answer, answerAll, Refusal } from '../../base/answer';
import { insert, row, table } from '../../base/database';
import { id, paging, text } from '../../base/shapes';
import { readPosition } from '../../town/places';
import {
  bookingCategories,
  bookingCode,
  bookingDetail,
  bookingList,
} from '@/resources/mall/plugins/bookingGoods';

/** Bookings (预约): goods and services that buyers order for less, and pick up or use at a store. */
const sign = 'booking';
const categories = Object.keys(bookingSeeds);

// `category` is the number of a tab on the page of bookings, from 1; `less` is the discount for one piece, in cents.
table(
  `CREATE TABLE mall_booking_goods (
    goods INTEGER PRIMARY KEY REFERENCES mall_goods, category INTEGER NOT NULL, less INTEGER NOT NULL
  );`,
  () => categories.forEach((name, index) => bookingSeeds[name]!.forEach((seed) => addSeed(index + 1, seed))),
);

function addSeed(category: number, { goods: name, less, stores = [] }: BookingSeed) {
  const { id: goods } = findGoods('instr(name, ?) = 1', name)[0]!;
  insert('mall_booking_goods', { goods, category, less: less * 100 });
  // The stores at which the goods can be picked up; the seeds have the ends of their names.
  // Without parameters, `storesNear` answers the stores of all shops.
  for (const { id: store, name: storeName } of storesNear())
    if (stores.some((ending) => storeName.endsWith(ending))) insert('mall_goods_stores', { goods, store });
}

/** The discount for a piece of some goods; undefined if they can't be booked. */
const discountFor = (goods: number) =>
  row<{ less: number }>('SELECT less FROM mall_booking_goods WHERE goods = ?', goods)?.less;
/** Condition in SQL for the goods that can be booked now. */
const onSaleSql = () => offeredIn(sign, 'onShelf = 1 AND id IN (SELECT goods FROM mall_booking_goods)');
const shownForBooking = (found: GoodsWithStock[], user?: AccountRow) => shownGoods(found, user, sign);

join({
  deals: { name: '预约', picture: 'booking', page: '/plugins/book/index/index', place: 230 },
  // `name` is the app's name for the sale in addresses and calls.
  list: { name: 'book', where: onSaleSql, shown: shownForBooking },
  sale: {
    sign,
    pageOf: (goods) => `/plugins/book/goods/goods?goods_id=${goods}`,
    allowedDiscounts: { ...ALL_DISCOUNTS, card: false },
    offer: (wanted) =>
      wanted.map(({ goods, usual, num }) => {
        const discount = discountFor(goods.id);
        // If the shop has lowered its price below the discount, the goods leave the sale: they would cost nothing.
        return discount === undefined || usual <= discount ? undefined : { cents: (usual - discount) * num };
      }),
    // Only pickup at a store.
    delivery: () => ({ ways: ['offline'] }),
  },
});
sell(sign);
drawPosters(sign);

answerAll(bookingCategories, () => ({
  // The id 0 ("全部") stands for all categories.
  cat: ['全部', ...categories].map((name, id) => ({ id, name })),
  is_show_cat: 1 as const,
}));

answerAll(bookingList, v.object({ cat_id: id(), ...paging }), ({ asked, user }) => {
  const { list, pagination } = pageOfGoods(
    asked,
    `${onSaleSql()} AND ? IN (0, (SELECT category FROM mall_booking_goods WHERE goods = mall_goods.id))
     ORDER BY id DESC`,
    asked.cat_id,
  );
  return { list: shownForBooking(list, user), pagination };
});

/** The goods, and the user's position: the nearest stores come first. */
const detailQuery = v.object({ goods_id: id(), longitude: text(), latitude: text() });
answerAll(bookingDetail, detailQuery, ({ asked: { goods_id, ...position }, user }) => {
  if (discountFor(goods_id) === undefined) throw new Refusal('该商品不能预约', 404);
  const goods = goodsOf(goods_id);
  return {
    list: {
      ...goodsPageOf(goods_id, user, { sign }),
      // Booked goods are never sent.
      express: '',
      goods_marketing: { limit: '', ...waysText({ ...goods, ways: 'offline' }) },
      store: storesWith([goods], readPosition(position)),
    },
  };
});

// The QR code that the buyer shows at the store.
answer(bookingCode, v.object({ id: id() }), showCode);
