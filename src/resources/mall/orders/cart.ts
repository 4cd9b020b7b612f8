import { mall } from '../../base/call';
import type { GoodsAttr } from '../goods/goods';
import type { SendType } from './checkout';
import type { SaleMarks } from '../sale';

/** `attr` is the id of a kind of these goods. */
export const addToMallCart = mall<{ goods_id: number; attr: number; num: number }, string>('cart.add', {
  worded: true,
  once: true,
  about: ({ attr }) => attr,
});

/** How many pieces lie in the caller's cart. */
export const cartNums = mall<void, { nums: number }>('cart.nums', { method: 'GET' });

/** Some pieces of one kind in the cart, with what their sale says of the goods. */
export interface CartLine extends Partial<SaleMarks> {
  /** The `cart_id` of an order. */
  id: number;
  goods_id: number;
  goods_attr_id: number;
  name: string;
  cover_pic: string;
  page_url: string;
  unit?: string;
  attr_list: GoodsAttr['attr_list'];
  num: number;
  /** What a piece costs this person now, with all that lies there. */
  price: string;
  /** What a single one costs: from there the page counts on where pieces make each other cheaper. */
  alone?: string;
  /** As many as this person can have, where that is told. */
  stock?: number;
  /** The fewest that are sold. */
  min_number?: number;
  send_types: SendType[];
  /** The sale that it was put in from; empty for ordinary goods. */
  sign: string;
  /** Why it can't be bought, in words; empty when it can. */
  invalid: string;
  /** Seconds until it can be bought, or its sale begins or is over. */
  changes_in?: number;
}

export interface CartShop {
  /** 0 stands for the mall itself. */
  mch_id: number;
  name: string;
  /** 2: closed. */
  is_open: number;
  /** 1: by the mall, and not just for now. */
  shut?: 0 | 1;
  goods_list: CartLine[];
}

export const cartList = mall<void, { list: CartShop[] }>('cart.list', { method: 'GET' });

/** So many pieces lie on this line from now on, of another kind if `attr` names one. */
export const editCart = mall<{ id: number; num: number; attr?: number; key?: string }>('cart.edit', {
  once: true,
  about: ({ id }) => id,
  lasting: true,
});

/** Takes whole lines out. */
export const deleteFromCart = mall<{ ids: number[] }>('cart.delete');
