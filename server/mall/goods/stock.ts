import { bookDays, releasePieces } from './bookedDays';
import { Refusal } from '../../base/answer';
import { run } from '../../base/database';
import type { Sale } from '../sale';

/**
 * Takes pieces of a kind out of the stock: for an order, or in advance for a prize or an exchange code. The refusal
 * names the goods if `name` is given.
 */
export function takePieces(kind: number, num: number, name = '') {
  const sql = 'UPDATE mall_attrs SET stock = stock - ? WHERE id = ? AND stock >= ?';
  if (!run(sql, num, kind, num).changes) throw new Refusal(`${name && `${name}：`}库存不足`);
}
export const returnToStock = (kind: number, num: number) =>
  run('UPDATE mall_attrs SET stock = stock + ? WHERE id = ?', num, kind);

/** How orders take ordinary goods from the stock, and give them back: as pieces, or as booked days. */
export const ordinaryStock: NonNullable<Sale['stock']> = {
  take({ goods, attr, days, num }, order) {
    if (days.length) bookDays(order, attr.id, days, num);
    // This can still refuse the order: if it has the same kind in several sales, the stock may be too small for all.
    else takePieces(attr.id, num, goods.name);
  },
  giveBack({ order_id, attr }, num) {
    const wasBooked = releasePieces(order_id, attr, num);
    if (!wasBooked) returnToStock(attr, num);
  },
};

/**
 * For orders whose pieces were taken out of the stock in advance, for a prize or an exchange code: the order itself
 * takes and returns nothing.
 */
export const reservedStock: NonNullable<Sale['stock']> = { take() {}, giveBack() {} };
