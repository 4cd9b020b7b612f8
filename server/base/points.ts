/*
 * Answers the app's request for points goods: rows of `points_goods` are filtered, cut to the
 * requested range and renamed to the app's fields.
 */
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import { rows } from './database';
import { pathsOf } from './own';
import type { GoodsRow } from '../storefront/pointsGoods';
import type { ShopGoods } from '@/resources/storefront/pointsGoods';

/** The older points shop: a service of its own, which the app calls from another origin. */
export const pointsServer = new Hono();
// Must stay before the routes: Hono runs handlers in the order of their registration, so an
// earlier route would answer without CORS headers.
pointsServer.use(cors());
const { open } = pathsOf(pointsServer);

const shopGoods = ({ id, name, picture, points, price }: GoodsRow): ShopGoods => ({
  ...{ uuid: String(id), shopname: name, shoptype: 'gw' },
  ...{ shopimg: picture, jifen: points, money: price },
});

open('/web/shoppointsmall/get', ({ body }) => {
  const { uuid = '', shopname = '', start = 0, limit = 10 } = body;
  const found = rows<GoodsRow>('SELECT * FROM points_goods ORDER BY id').filter(
    ({ id, name }) => (!uuid || String(id) === uuid) && name.includes(shopname),
  );
  // `start` counts goods, not pages: 10 with a limit of 10 gives the 11th to 20th match. Without
  // `Number`, the texts "10" and "10" would add up to "1010".
  return found.slice(Number(start), Number(start) + Number(limit)).map(shopGoods);
});
