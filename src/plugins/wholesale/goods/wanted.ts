import type { GoodsAttr } from '@/resources/mall/goods/goods';

/** The pieces that somebody wants, by the id of their kind. */
export type Wanted = Map<number, number>;

/** As many of a kind as are wanted, and still there. */
export const piecesOf = (wanted: Wanted, { id, stock }: GoodsAttr) => Math.min(wanted.get(id) ?? 0, stock);
