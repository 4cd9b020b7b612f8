import type { GoodsDetail } from '@/resources/mall/goods/goods';

/** How a sale stands, and until when by the phone's clock; `Infinity` where nobody knows an end. */
export interface Standing {
  /** Only while it runs the goods can be bought. */
  state: 'coming' | 'runs' | 'over';
  until: number;
}

export type InSale<T extends GoodsDetail = GoodsDetail> = T & { stands: Standing };

/**
 * Some goods with what the mall says of their sale: how it stands, and for how many seconds. Where none of their kinds is
 * left in it, it is over.
 */
export const inSale = <T extends GoodsDetail>(
  goods: T,
  state: Standing['state'],
  seconds: number,
): InSale<T> => ({
  ...goods,
  stands: goods.attr.length
    ? { state, until: Date.now() + seconds * 1000 }
    : { state: 'over', until: Date.now() },
});
