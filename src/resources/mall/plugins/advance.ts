import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** The goods that are sold. */
    goods_id: number;
    /** What is paid now, and what that counts for later. */
    deposit: string;
    swell_deposit: string;
  }
}

/** Pre-sales: a deposit now, the rest once the goods are there. */
export const advance: SaleEntry = {
  tag: '预售',
  says: ({ deposit, swell_deposit }) =>
    deposit && `定金${Number(deposit)}抵${Number(swell_deposit ?? deposit)}`,
  canKeep: true,
  video: ({ id, goods_id }) => ({ goods_id: goods_id || id }),
  calls: { detail: 'advance.order_detail' },
  orders: { onlyTotal: true },
};
