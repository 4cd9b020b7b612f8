import type { GoodsDetail } from '@/resources/mall/goods/goods';

/** The state of a sale, and until when that state lasts by the phone's clock; `Infinity` if no end is known. */
export interface SaleState {
  /** The goods can only be bought while the sale "runs". */
  state: 'coming' | 'runs' | 'over';
  until: number;
}

/** Goods on the page of a sale: `saleState` is the state of the sale. */
export type InSale<T extends GoodsDetail = GoodsDetail> = T & { saleState: SaleState };

/**
 * Goods with the state of their sale; that state lasts for another `seconds`. If none of the goods' kinds is left in
 * the sale, it is over.
 */
export const withSaleState = <T extends GoodsDetail>(
  goods: T,
  state: SaleState['state'],
  seconds: number,
): InSale<T> => ({
  ...goods,
  saleState: goods.attr.length
    ? { state, until: Date.now() + seconds * 1000 }
    : { state: 'over', until: Date.now() },
});
