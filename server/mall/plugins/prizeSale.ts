import { takePieces, ordinaryStock } from '../goods/stock';
import { linesOf } from '../orderRecords';
import { NO_DISCOUNTS, pageIn, type Buyer, type Sale } from '../sale';
import { run } from '../../base/database';

/**
 * The rules of sales that give goods away: no discounts apply, and none of the usual conditions for buying, which
 * `replaces` lists.
 */
export const giveaway: Pick<Sale, 'allowedDiscounts' | 'replaces' | 'pageOf'> = {
  allowedDiscounts: NO_DISCOUNTS,
  replaces: ['on the shelf', 'opening hours', 'priced', 'for everybody', 'start of sale', 'least', 'most'],
  // The ordinary page of the goods.
  pageOf: (goods, mch) => pageIn('', goods, mch),
};

/** Goods that a user has won, or got for an exchange code. */
export interface Prize {
  id: number;
  /** The id of the winner. */
  account: number;
  /** The kind of the goods. */
  attr: number;
  /** The number of pieces; 1 if it is missing. */
  num?: number;
  /** The order by which the winner gets the goods; null until then. */
  order_id: number | null;
}

/**
 * The sale by which winners order their prizes: each once, and free of charge. The pieces were reserved when the prize
 * was won.
 *
 * `table` is the database's table of the prizes, which must have a column `order_id`. `findPrize` answers the prize
 * that the fields of an order form name. `reasonAgainst` answers a further reason why a prize can't be ordered, if
 * there is one.
 */
export function prizeSale<P extends Prize>(
  sign: string,
  table: string,
  findPrize: (entry: Record<string, unknown>) => P | undefined,
  reasonAgainst?: (prize: P) => string | undefined,
): Sale {
  /** The prize that the buyer orders; undefined if it isn't theirs. */
  const prizeOf = ({ user, entry = {} }: Buyer) => {
    const prize = findPrize(entry);
    return prize?.account === user?.id ? prize : undefined;
  };
  return {
    sign,
    ...giveaway,
    delivery: () => ({ freight: 0 }),
    // The pieces were reserved when the prize was won, so the order takes none. If the order is closed, its pieces
    // first return to the stock as usual. Then `release` below reserves them again for the winner.
    stock: { ...ordinaryStock, take() {} },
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
      // The number of pieces that the order form names: `sold.lines` already have that of the prize (`num` above).
      const [{ num }] = sold.entry.goods_list as [{ num: number }];
      if (sold.lines.length > 1 || num !== (prize.num ?? 1)) return '商品和奖品不一致';
      return reasonAgainst?.(prize);
    },
    // Notes the order with the prize, so that the prize can't be ordered twice.
    reserve: (sold, order) =>
      void run(`UPDATE ${table} SET order_id = ? WHERE id = ?`, order, prizeOf(sold)!.id),
    release(order) {
      run(`UPDATE ${table} SET order_id = NULL WHERE order_id = ?`, order);
      for (const { attr, num, gone } of linesOf(order)) if (num > gone) takePieces(attr, num - gone);
    },
  };
}
