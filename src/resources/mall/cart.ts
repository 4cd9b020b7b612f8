import { mall } from '../base/call';
import type { GoodsAttr } from './goods';
import type { SendType } from './checkout';

/** `attr` is the id of a kind of these goods. */
export const addToMallCart = mall<{ goods_id: number; attr: number; num: number }, string>('cart.add', {
  worded: true,
  once: true,
});

/** How many pieces lie in the caller's cart. */
export const cartNums = mall<void, { nums: number }>('cart.nums', { method: 'GET' });

/** Some pieces of one kind in the cart. */
export interface CartLine {
  /** The `cart_id` of an order. */
  id: number;
  goods_id: number;
  goods_attr_id: number;
  name: string;
  cover_pic: string;
  page_url: string;
  unit: string;
  attr_list: GoodsAttr['attr_list'];
  num: number;
  /** What a piece costs this person now. */
  price: string;
  /** As many as this person can have. */
  stock: number;
  /** The fewest that are sold. */
  min_number: number;
  send_types: SendType[];
  /** The sale that it was put in from; empty for ordinary goods. */
  sign: string;
  /** Why it can't be bought, in words; empty when it can. */
  invalid: string;
  /** Seconds until its sale begins or is over. */
  changes_in?: number;
}

export const mostText = ({ stock, unit }: CartLine) => `最多可买${stock}${unit}`;

/**
 * What keeps a line from being ordered as it is; all kinds that are ordered in the same sale have to reach the fewest that
 * are sold.
 */
export function whyNotYet(line: CartLine, ordered: CartLine[]) {
  if (line.num > line.stock) return mostText(line);
  const together = ordered.filter(({ goods_id, sign }) => goods_id === line.goods_id && sign === line.sign);
  const pieces = together.reduce((sum, { num }) => sum + num, 0);
  return pieces < line.min_number ? `${line.min_number}${line.unit}起售` : '';
}

export interface CartShop {
  /** 0 stands for the mall itself. */
  mch_id: number;
  name: string;
  /** 2: closed. */
  is_open: number;
  goods_list: CartLine[];
}

export const cartList = mall<void, { list: CartShop[] }>('cart.list', { method: 'GET' });

/** So many pieces lie on this line from now on, of another kind if `attr` names one. */
export const editCart = mall<{ id: number; num: number; attr?: number; key?: string }>('cart.edit', {
  once: true,
  lasting: true,
});

/** Takes whole lines out. */
export const deleteFromCart = mall<{ ids: number[] }>('cart.delete');
