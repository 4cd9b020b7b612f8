import { putAside, shelf } from '../goods/stock';
import { linesOf } from '../orderRecords';
import { none, pageIn, type Buyer, type Sale } from '../sale';
import { run } from '../../base/database';

/** What is given away needs no limits, also while its shop is closed, and nothing makes it cheaper. */
export const given: Pick<Sale, 'counts' | 'replaces' | 'pageOf'> = {
  counts: none,
  replaces: ['on the shelf', 'opening hours', 'priced', 'for everybody', 'start of sale', 'least', 'most'],
  pageOf: (goods, mch) => pageIn('', goods, mch),
};

/** Goods that somebody has won, or got for a code. */
export interface Prize {
  id: number;
  account: number;
  /** The kind, and how many pieces. */
  attr: number;
  num?: number;
  order_id: number | null;
}

/**
 * Prizes are ordered by a sale of their own: by whoever has won them, once, just these, and for nothing. They stand in a
 * table with an `order_id`; the entry of an order names one of them, and its pieces were put aside when it was won.
 */
export function prizeSale<P extends Prize>(
  sign: string,
  table: string,
  named: (entry: Record<string, unknown>) => P | undefined,
  whyNot?: (prize: P) => string | undefined,
): Sale {
  const prizeOf = ({ user, entry = {} }: Buyer) => {
    const prize = named(entry);
    return prize?.account === user?.id ? prize : undefined;
  };
  return {
    sign,
    ...given,
    delivery: () => ({ freight: 0 }),
    // What was put aside goes with the order. It comes back to the shelf, and is put aside again while it is still won.
    stock: { ...shelf, take() {} },
    num: (buyer) => prizeOf(buyer)?.num ?? 1,
    offer(wanted, buyer) {
      const prize = prizeOf(buyer);
      return wanted.map(({ attr }) =>
        prize?.attr === attr ? { cents: 0, left: prize.num ?? 1 } : undefined,
      );
    },
    whyNot(sold) {
      const prize = prizeOf(sold);
      if (!prize) return '奖品不存在';
      if (prize.order_id) return '该奖品已领取，请在订单列表查看';
      const [wanted] = sold.entry.goods_list as { num: number }[];
      if (sold.lines.length > 1 || wanted!.num !== (prize.num ?? 1)) return '商品和奖品不一致';
      return whyNot?.(prize);
    },
    uses: (sold, order) =>
      void run(`UPDATE ${table} SET order_id = ? WHERE id = ?`, order, prizeOf(sold)!.id),
    frees(order) {
      run(`UPDATE ${table} SET order_id = NULL WHERE order_id = ?`, order);
      for (const { attr, num, gone } of linesOf(order)) if (num > gone) putAside(attr, num - gone);
    },
  };
}
