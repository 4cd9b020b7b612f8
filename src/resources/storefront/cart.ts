import { own } from '../base/call';
import type { Property } from './goods';
import { readValue } from '../base/readValue';

/** A SKU in the user's cart, and its quantity. */
export interface CartLine {
  /** The SKU's id. */
  id: number;
  goodsId: number;
  title: string;
  /** The current price of one piece in yuan: goods that cost points never get into the cart. */
  activityPrice: number;
  num: number;
  /** A JSON text: a record whose `img0` is the picture. */
  img: string;
  /** The specs as JSON text. */
  properties: string;
}

/** The goods of one shop in the cart. */
export interface CartGroup {
  /** The id of the shop's owner; -1 for the shop next door, which sells here beside the estate's own shop. */
  id: number;
  /** The shop's id, in spite of the field's name. */
  name: number;
  shopName?: string;
  goods: CartLine[];
}

/** The picture's path in the field `img` of a line. */
export const pictureOf = (img: string) => readValue<{ img0?: string }>(img)?.img0 ?? '';

/** The specs of a line as a text: "颜色：蜜糖色 尺寸：中号 " */
export const specifyText = (properties: string) =>
  (readValue<Property[]>(properties) ?? []).map(({ name, value }) => `${name}：${value} `).join('');

/** The user's cart; an empty one may be null. */
export const cart = own<void, CartGroup[] | null>('/car/getCar');
export const addToCart = own<{ skuId: number; goodsNum: number }>('/car/addCar', {
  once: true,
  about: ({ skuId }) => skuId,
});
/** Changes the quantity by `goodsNum`, up or down. */
export const changeInCart = own<{ skuId: number; goodsNum: number }>('/car/incrementCar');
/** Removes the SKUs with these ids. */
export const dropFromCart = own<number[]>('/car/delShop');
