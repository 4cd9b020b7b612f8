import { randomInt } from 'node:crypto';
import * as v from 'valibot';
import { goodsOf } from '../goods/goods';
import { onOrder } from '../orderEvents';
import { linesOf, ownOrder } from '../orderRecords';
import { answer } from '../../base/answer';
import { insert, rows, table } from '../../base/database';
import { id } from '../../base/shapes';
import { numbered } from '../../base/markup';
import { ecardGuide } from '@/resources/mall/orders/order';

// Card numbers and passwords of goods that are sold as codes (`ecard`), one for each piece.
table(`CREATE TABLE mall_ecards (
  id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders, no TEXT NOT NULL, password TEXT NOT NULL
);
CREATE INDEX mall_ecards_of ON mall_ecards (order_id);`);

const randomDigits = (count: number) => Array.from({ length: count }, () => randomInt(10)).join('');

/** Creates the codes for an order: one for each piece that wasn't refunded (`gone`). */
export function giveCodes(order_id: number) {
  for (const { goods, num, gone } of linesOf(order_id))
    if (goodsOf(goods).type === 'ecard')
      for (let piece = 0; piece < num - gone; piece++)
        // The letters stand for 邻里商城.
        insert('mall_ecards', { order_id, no: `LLSC${randomDigits(12)}`, password: randomDigits(8) });
}
// Codes aren't delivered: an order of codes counts as sent as soon as it is paid.
onOrder('sent', ({ id }) => giveCodes(id));

/** The codes of an order as pages show them, each as a card number and a password. */
export const codesOf = (order: number) =>
  rows<{ no: string; password: string }>(
    'SELECT no, password FROM mall_ecards WHERE order_id = ? ORDER BY id',
    order,
  ).map(({ no, password }) => [
    { key: '卡号', value: no },
    { key: '卡密', value: password },
  ]);

// Tells the buyer how to use the codes.
answer(ecardGuide, v.object({ order_id: id() }), ({ asked, user }) => {
  // Refuses orders of other users.
  ownOrder(user, asked.order_id);
  return {
    content: numbered(
      '到店或在商家的页面上出示卡号和卡密即可使用。',
      '除商品页面另有说明外，每张卡只能使用一次。请不要把卡密告诉别人。',
      '请在购买后的180天内使用。卡密已经发出，不能退款。',
    ),
  };
});
