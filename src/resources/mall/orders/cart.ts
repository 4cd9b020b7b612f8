import { mall } from '../../base/call';
import type { GoodsAttr } from '../goods/goods';
import type { SendType } from './checkout';
import type { SaleMarks } from '../sale';

/** Puts goods into the cart; `attr` is the id of their variant. */
export const addToMallCart = mall<{ goods_id: number; attr: number; num: number }, string>('cart.add', {
  worded: true,
  once: true,
  about: ({ attr }) => attr,
});

/** The number of pieces in the user's cart. */
export const cartNums = mall<void, { nums: number }>('cart.nums', { method: 'GET' });

/** A line of the cart: some pieces of one variant, with the fields that their sale adds. */
export interface CartLine extends Partial<SaleMarks> {
  /** Sent as `cart_id` in an order. */
  id: number;
  goods_id: number;
  goods_attr_id: number;
  name: string;
  cover_pic: string;
  page_url: string;
  unit?: string;
  attr_list: GoodsAttr['attr_list'];
  num: number;
  /** The price per piece for this user, if all pieces in the cart are ordered. */
  price: string;
  /**
   * The price of a piece that is ordered alone. In some sales it is higher than `price`: the cart's page calculates the
   * price of the selected lines from it.
   */
  alone?: string;
  /** The maximum quantity for this user, if it is known. */
  stock?: number;
  /** The minimum quantity of an order. */
  min_number?: number;
  /** The possible delivery methods. */
  send_types: SendType[];
  /** The sale from which the goods were put into the cart; empty for ordinary goods. */
  sign: string;
  /** The reason why the line can't be ordered; empty if it can. */
  invalid: string;
  /** Seconds until the goods become available, or their sale starts or ends. */
  changes_in?: number;
}

/** The part of the cart with the goods of one shop. */
export interface CartShop {
  /** 0 for the mall itself. */
  mch_id: number;
  name: string;
  /** 1: open, 2: closed. */
  is_open: number;
  /** 1: the mall has closed the shop. 0: the shop is open, or only its opening hours are over. */
  shut?: 0 | 1;
  goods_list: CartLine[];
}

export const cartList = mall<void, { list: CartShop[] }>('cart.list', { method: 'GET' });

/**
 * Sets the quantity of a line, and its variant if there is an `attr`. `key` is the idempotency key, if the page stores
 * it with the change until the server has answered.
 */
export const editCart = mall<{ id: number; num: number; attr?: number; key?: string }>('cart.edit', {
  once: true,
  about: ({ id }) => id,
  lasting: true,
});

/** Removes lines from the cart. */
export const deleteFromCart = mall<{ ids: number[] }>('cart.delete');
