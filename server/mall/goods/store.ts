import * as v from 'valibot';
import type { GoodsRow } from './goods';
import { stores } from '../seeds/stores';
import { answerAll, Refusal } from '../../base/answer';
import { insert, row, rows, table } from '../../base/database';
import { paragraphs } from '../../base/markup';
import { id } from '../../base/shapes';
import { kilometres } from '../../town/places';
import { addressAt, positionOf, type Position } from '../../town/town';
import { distanceText } from '@/resources/base/distance';
import { storeDetail, type StoreRecord } from '@/resources/mall/goods/store';

/** A store: the place where orders are picked up. */
interface StoreRow extends Position {
  id: number;
  /** The id of its shop; 0 for the mall itself. */
  mch: number;
  /**
   * The account of the captain, if this is a captain's pickup point: only orders of the neighbours' group buy are
   * handed over there. Null for real stores.
   */
  captain: number | null;
  name: string;
  /** Paths as JSON; the first picture is the cover. */
  pictures: string;
  /** Stars, at most 5. */
  score: number;
  hours: string;
  phone: string;
  address: string;
  description: string;
}

// `mall_goods_stores` restricts goods to some stores; goods without such rows can be picked up at each store of their
// shop.
table(
  `CREATE TABLE mall_stores (
    id INTEGER PRIMARY KEY, mch INTEGER NOT NULL, captain INTEGER UNIQUE REFERENCES accounts, name TEXT NOT NULL,
    pictures TEXT NOT NULL, score INTEGER NOT NULL, hours TEXT NOT NULL, phone TEXT NOT NULL, address TEXT NOT NULL, longitude REAL NOT NULL, latitude REAL NOT NULL,
    description TEXT NOT NULL
  );
  CREATE TABLE mall_goods_stores (
    goods INTEGER NOT NULL REFERENCES mall_goods, store INTEGER NOT NULL REFERENCES mall_stores,
    PRIMARY KEY (goods, store)
  );`,
  () => {
    for (const { place, pictures, said: description, mch = 0, ...store } of stores) {
      const position = positionOf(place);
      insert('mall_stores', {
        address: addressAt(position),
        // If the seed has an `address`, it replaces the one of the map.
        ...store,
        ...position,
        mch,
        description: paragraphs(description),
        pictures: JSON.stringify([1, 2].map((number) => `/images/mall/stores/${pictures}-${number}.png`)),
      });
    }
  },
);

/** A store as pages show it; with the distance from `from`, if that is known. */
const shownStore = (store: StoreRow, from?: Position): StoreRecord => {
  const pictures = JSON.parse(store.pictures) as string[];
  const { id, name, score, address, description } = store;
  return {
    id,
    name,
    score,
    address,
    description,
    mobile: store.phone,
    business_hours: store.hours,
    cover_url: pictures[0]!,
    pic_url: pictures.map((pic_url) => ({ pic_url })),
    latitude: String(store.latitude),
    longitude: String(store.longitude),
    distance: from ? distanceText(kilometres(from, store) * 1000) : '',
  };
};

/**
 * The stores of a shop, or without `mch` those of all shops that the mall hasn't closed. With a position (`from`), the
 * nearest come first. Pickup points of captains are left out.
 */
export function storesNear(from?: Position, mch?: number) {
  const isOfShop = mch === undefined ? 'mch NOT IN (SELECT id FROM mall_shops WHERE shut)' : 'mch = ?';
  const stores = rows<StoreRow>(
    `SELECT * FROM mall_stores WHERE captain IS NULL AND ${isOfShop} ORDER BY id`,
    ...(mch === undefined ? [] : [mch]),
  );
  if (from) stores.sort((one, other) => kilometres(from, one) - kilometres(from, other));
  return stores.map((store) => shownStore(store, from));
}

/**
 * The stores where all of some goods of one shop can be picked up. Most goods can be picked up at each store of their
 * shop, some only at certain ones.
 */
export function storesWith(goods: Pick<GoodsRow, 'id' | 'mch'>[], from?: Position) {
  // Empty for goods that can be picked up at each store of their shop.
  const storesOfGoods = goods.map(({ id }) =>
    rows<{ store: number }>('SELECT store FROM mall_goods_stores WHERE goods = ?', id),
  );
  return storesNear(from, goods[0]!.mch).filter(({ id }) =>
    storesOfGoods.every((stores) => !stores.length || stores.some(({ store }) => store === id)),
  );
}

/** A store by its id, even if the mall has closed its shop. */
export function storeOf(id: number | null) {
  const store = row<StoreRow>('SELECT * FROM mall_stores WHERE id = ?', id);
  return store && shownStore(store);
}

/**
 * Whether the captain of a pickup point can log in to hand over orders. Made-up captains have no phone number and
 * can't: the simulated office hands over their orders.
 */
export const captainCanLogIn = (store: number | null) =>
  Boolean(
    row(
      `SELECT 1 FROM mall_stores JOIN accounts ON accounts.id = captain
       WHERE mall_stores.id = ? AND accounts.phone IS NOT NULL`,
      store,
    ),
  );

answerAll(storeDetail, v.object({ id: id() }), ({ asked }) => {
  const store = storeOf(asked.id);
  if (!store) throw new Refusal('门店不存在', 404);
  // Despite its name, the field has a single store.
  return { list: store };
});
