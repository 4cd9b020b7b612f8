import type { SubmitMchEntry } from '@/resources/mall/orders/checkout';
import type { GoodsAttr, GoodsToPick } from '@/resources/mall/goods/goods';

/**
 * What a sale changes in `<u-attr>`, the picker in which the user chooses a kind of some goods, and buys them or puts
 * them into the cart. Prices, stock and limits come with the goods.
 */
export interface SalePicker {
  /** The name by which the checkout page finds the sale's calls. */
  name: string;
  /**
   * Answers the fields that the sale adds to the order: to the line of the goods (`line`), and to the shop's part of
   * the order (`entry`). Refuses if the user still has to choose something, or can't have what they chose.
   */
  orderFields?: (
    kind: GoodsAttr,
    num: number,
    goods: GoodsToPick,
  ) => { line?: Record<string, unknown>; entry?: Record<string, unknown> };
  /** Puts pieces into the sale's own cart; without this function there is no cart button. */
  addToCart?: (kind: GoodsAttr, num: number) => unknown;
  /** The text of the cart button, if the goods can only be bought through the cart: then there is no buy button. */
  cartText?: string;
  /**
   * Called by the buy button instead of opening the checkout page, with the shop's whole part of the order: the chosen
   * goods, and the fields of the sale.
   */
  buy?: (shopOrder: SubmitMchEntry) => unknown;
  /** The text of the buy button. */
  buyText?: string;
  /** The sale hasn't started: there is no buy button, but pieces can already be put into the cart. */
  isComing?: boolean;
}
