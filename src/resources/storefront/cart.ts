import { own } from '../base/call';
import type { Property } from './goods';
import { readValue } from '../base/readValue';

/** Some pieces of a SKU in somebody's cart. */
export interface CartLine {
  /** The SKU's. */
  id: number;
  goodsId: number;
  title: string;
  /** What a piece costs at the moment. */
  activityPrice: number;
  num: number;
  /** JSON texts: a record whose `img0` is the picture, and the specs. */
  img: string;
  properties: string;
}

export interface CartGroup {
  /** The shop's owner; -1 is the shop next door. */
  id: number;
  /** The shop's id. */
  name: number;
  shopName?: string;
  goods: CartLine[];
}

export const pictureOf = (img: string) => readValue<{ img0?: string }>(img)?.img0 ?? '';

/** "颜色：蜜糖色 尺寸：中号 " */
export const specifyText = (properties: string) =>
  (readValue<Property[]>(properties) ?? []).map(({ name, value }) => `${name}：${value} `).join('');

export const cart = own<void, CartGroup[] | null>('/car/getCar');
export const addToCart = own<{ skuId: number; goodsNum: number }>('/car/addCar', {
  once: true,
  about: ({ skuId }) => skuId,
});
/** Changes the quantity by `goodsNum`, up or down. */
export const changeInCart = own<{ skuId: number; goodsNum: number }>('/car/incrementCar');
/** By the ids of the SKUs. */
export const dropFromCart = own<number[]>('/car/delShop');
