import { bookDays, releasePieces } from './bookedDays';
import { Refusal } from '../../base/answer';
import { run } from '../../base/database';
import type { Sale } from '../sale';

/** Takes pieces out of the stock, for an order, or before one for a prize or a code. */
export function takePieces(kind: number, num: number, name = '') {
  const sql = 'UPDATE mall_attrs SET stock = stock - ? WHERE id = ? AND stock >= ?';
  if (!run(sql, num, kind, num).changes) throw new Refusal(`${name && `${name}：`}库存不足`);
}
export const returnToStock = (kind: number, num: number) =>
  run('UPDATE mall_attrs SET stock = stock + ? WHERE id = ?', num, kind);

/** The stock of ordinary goods: pieces, or days of goods that are booked. */
export const ordinaryStock: NonNullable<Sale['stock']> = {
  take({ goods, attr, days, num }, order) {
    if (days.length) bookDays(order, attr.id, days, num);
    // Several sales in one order may each have enough of a kind, and the stock too little for all.
    else takePieces(attr.id, num, goods.name);
  },
  giveBack({ order_id, attr }, num) {
    if (!releasePieces(order_id, attr, num)) returnToStock(attr, num);
  },
};

/**
 * The stock of orders whose pieces were taken out before, for a prize or a code: the order takes and returns nothing.
 */
export const reservedStock: NonNullable<Sale['stock']> = { take() {}, giveBack() {} };
