import type { SubmitMchEntry } from '@/resources/mall/orders/checkout';
import type { GoodsAttr, GoodsToPick } from '@/resources/mall/goods/goods';

/** What a sale changes about picking its goods. Prices, stock and limits come with the goods. */
export interface PickedIn {
  /** By which the checkout page knows its calls. */
  name: string;
  /**
   * Its own keys, of the line that is ordered and of the whole entry. It refuses while something isn't chosen, or can't be
   * had by this person.
   */
  keys?: (
    kind: GoodsAttr,
    num: number,
    goods: GoodsToPick,
  ) => { line?: Record<string, unknown>; entry?: Record<string, unknown> };
  /** Puts pieces into its own cart; a sale without one has no such button. */
  addToCart?: (kind: GoodsAttr, num: number) => unknown;
  /** The words for that, where nothing can be bought without it. */
  cartText?: string;
  /** Takes what is picked in place of the checkout page, and the words for that. */
  buy?: (entry: SubmitMchEntry) => unknown;
  buyText?: string;
  /** It hasn't begun: pieces can only be put into the cart. */
  isComing?: boolean;
}
