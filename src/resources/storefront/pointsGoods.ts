import { points } from '../base/call';

/** Goods of the older points shop. */
export interface ShopGoods {
  uuid: string;
  shopname: string;
  shoptype: string;
  shopimg: string;
  jifen: number;
  money: number;
  specifcations: { typename: string; typevalues: { typevalue: string }[] }[];
  mallpays: MallPay[];
}

/** A variant of the goods: its specs, price and stock (`kuchun`). */
export interface MallPay {
  uuid: string;
  specjson: { typename: string; typevalue: string }[];
  pay_integral: number;
  money: number;
  kuchun: number;
}

/** Finds goods by a part of their name, skipping the first `start`, or the goods with this `uuid`. */
export const findShopGoods = points<
  { start?: number; limit: number; shopname?: string; shoptype?: string; uuid?: string },
  ShopGoods[]
>('/web/shoppointsmall/get');

export const orderShopGoods = points<
  { shopcost: number; shopnum: number; shopuuid: string; parmuuid: string; mode: 0; addressid: number },
  { orderuuid: string }
>('/web/shoppointsmallorder/insert');

/** Pays an order with points. Some servers answer a mere "成功". */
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
