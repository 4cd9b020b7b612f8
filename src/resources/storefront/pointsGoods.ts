import { points } from '../base/call';

/** Goods of the older points shop. They are paid with points alone; the price in money is only shown crossed out. */
export interface ShopGoods {
  /** The id of the goods. */
  uuid: string;
  /** The name of the goods, a code for their type, such as "gw", and their picture. */
  shopname: string;
  shoptype: string;
  shopimg: string;
  /** The price in points, and the old one in yuan. */
  jifen: number;
  money: number;
  /** The spec groups, such as "colour", with their options. */
  specifcations: { typename: string; typevalues: { typevalue: string }[] }[];
  /** The variants. */
  mallpays: ShopGoodsVariant[];
}

/** A variant of the goods: its id, its specs, its price in points, the old one in yuan, and its stock (`kuchun`). */
export interface ShopGoodsVariant {
  uuid: string;
  specjson: { typename: string; typevalue: string }[];
  pay_integral: number;
  money: number;
  kuchun: number;
}

/** Finds goods by a part of their name (`shopname`), skipping the first `start` ones; or the goods with this `uuid`. */
export const findShopGoods = points<
  { start?: number; limit: number; shopname?: string; shoptype?: string; uuid?: string },
  ShopGoods[]
>('/web/shoppointsmall/get');

/**
 * Orders `shopnum` pieces of the goods `shopuuid`: `parmuuid` is the id of the variant, and `shopcost` the price of all
 * pieces, in points. The server needs the field `mode`, which is always 0.
 */
export const orderShopGoods = points<
  { shopcost: number; shopnum: number; shopuuid: string; parmuuid: string; mode: 0; addressid: number },
  { orderuuid: string }
>('/web/shoppointsmallorder/insert');

/**
 * Pays an order with points: `shopjifen` is the price of all pieces. Some servers answer only the text "成功", without
 * the usual code.
 */
export const payShopGoods = points<{
  orderuuid: string;
  parmuuid: string;
  shopnum: number;
  shopjifen: number;
}>('/web/shoppointsmallorder/integralpay', {
  once: true,
  about: ({ orderuuid }) => orderuuid,
  accepts: (answer) => answer === '成功',
});
