import type { SubmitMchEntry } from '@/resources/mall/orders/checkout';
import type { GoodsAttr, GoodsToPick } from '@/resources/mall/goods/goods';

/** The changes that a sale makes to the picker of its goods. Prices, stock and limits come with the goods. */
export interface SalePicker {
  /** The name by which the checkout page finds the sale's calls. */
  name: string;
  /**
   * The sale's own fields of the ordered line, and of the whole entry. Refuses if something isn't chosen yet, or if the
   * user can't have it.
   */
  keys?: (
    kind: GoodsAttr,
    num: number,
    goods: GoodsToPick,
  ) => { line?: Record<string, unknown>; entry?: Record<string, unknown> };
  /** Puts pieces into the sale's own cart; without this function there is no cart button. */
  addToCart?: (kind: GoodsAttr, num: number) => unknown;
  /** The text of the cart button, if the goods can only be bought through the cart. */
  cartText?: string;
  /** Receives the order's entry instead of the checkout page; `buyText` is the text of the buy button. */
  buy?: (entry: SubmitMchEntry) => unknown;
  buyText?: string;
  /** The sale hasn't started: pieces can only be put into the cart. */
  isComing?: boolean;
}
