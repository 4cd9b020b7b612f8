import { bookDays, freePieces } from './bookedDays';
import { Refusal } from '../../base/answer';
import { run } from '../../base/database';
import type { Sale } from '../sale';

/** Pieces leave the stock, for an order or for what comes before one: a prize, a code. */
export function putAside(kind: number, num: number, name = '') {
  const sql = 'UPDATE mall_attrs SET stock = stock - ? WHERE id = ? AND stock >= ?';
  if (!run(sql, num, kind, num).changes) throw new Refusal(`${name && `${name}：`}库存不足`);
}
export const putBack = (kind: number, num: number) =>
  run('UPDATE mall_attrs SET stock = stock + ? WHERE id = ?', num, kind);

/** What orders take from: pieces, or days of what is booked. */
export const shelf: NonNullable<Sale['stock']> = {
  take({ goods, attr, days, num }, order) {
    if (days.length) bookDays(order, attr.id, days, num);
    // An order can have the same kind from several sales, each of which has enough.
    else putAside(attr.id, num, goods.name);
  },
  giveBack({ order_id, attr }, num) {
    if (!freePieces(order_id, attr, num)) putBack(attr, num);
  },
};

/** For what was put aside before it was ordered: it belongs to the prize or the code until that is over. */
export const aside: NonNullable<Sale['stock']> = { take() {}, giveBack() {} };
