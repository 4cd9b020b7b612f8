import type { GoodsRow } from './goods';
import { Refusal } from '../../base/answer';
import { row, rows, run, table } from '../../base/database';
import { dateText } from '@/resources/base/format';
import { dayFactor, DAYS_AHEAD, type BookableDay, type FormGoods } from '@/resources/mall/goods/bookedDays';

/**
 * The pieces of goods that orders have booked for a day, such as rooms. On each day, the whole stock of a kind (`attr`)
 * can be booked.
 */
table(
  `CREATE TABLE mall_booked (
    order_id INTEGER NOT NULL REFERENCES mall_orders, attr INTEGER NOT NULL REFERENCES mall_attrs, day TEXT NOT NULL,
    num INTEGER NOT NULL, PRIMARY KEY (order_id, attr, day)
  );
  CREATE INDEX mall_booked_on ON mall_booked (attr, day);`,
);

/**
 * The rules for booking some goods, and the days of the calendar; undefined for goods that aren't booked by the day.
 */
export function bookingFormOf({ form }: Pick<GoodsRow, 'form'>): FormGoods | undefined {
  if (!form) return;
  const dayIn = (days: number) => {
    const day = new Date();
    day.setDate(day.getDate() + days);
    return dateText(day);
  };
  return { ...JSON.parse(form), calendar_start: dayIn(0), calendar_end: dayIn(DAYS_AHEAD) };
}

/**
 * Books `num` pieces on each of these days. Has to be called within the transaction that places the order: if the stock
 * isn't enough, the refusal also undoes what was booked before.
 */
export function bookDays(order_id: number, attr: number, days: string[], num: number) {
  for (const day of days) {
    run(
      'INSERT INTO mall_booked VALUES (?, ?, ?, ?) ON CONFLICT DO UPDATE SET num = num + excluded.num',
      order_id,
      attr,
      day,
      num,
    );
    const { left } = row<{ left: number }>(
      `SELECT stock - (SELECT sum(num) FROM mall_booked WHERE attr = mall_attrs.id AND day = ?) AS left
       FROM mall_attrs WHERE id = ?`,
      day,
      attr,
    )!;
    if (left < 0) throw new Refusal('库存不足');
  }
}

/** Releases `num` pieces of a kind on each day that an order has booked; answers whether the order had booked any. */
export const releasePieces = (order: number, attr: number, num: number) =>
  run('UPDATE mall_booked SET num = num - ? WHERE order_id = ? AND attr = ?', num, order, attr).changes > 0;
/** Releases all that an order has booked. */
export const releaseDays = (order: number) => run('DELETE FROM mall_booked WHERE order_id = ?', order);

/**
 * The stock and the prices of a kind of goods on each day that can be booked, for the calendar and for the checkout.
 * `kind` has its usual prices in cents: `price`, and `member` for members. On some days both are higher (`dayFactor`).
 */
export function bookableDays(
  { calendar_start }: FormGoods,
  kind: { id: number; price: number; member: number; stock: number },
): BookableDay[] {
  const booked = new Map(
    rows<{ day: string; num: number }>(
      'SELECT day, sum(num) AS num FROM mall_booked WHERE attr = ? AND day >= ? GROUP BY day',
      kind.id,
      calendar_start,
    ).map(({ day, num }) => [day, num]),
  );
  const [year, month, date] = calendar_start.split('-').map(Number) as [number, number, number];
  return Array.from({ length: DAYS_AHEAD + 1 }, (_, index) => {
    const day = new Date(year, month - 1, date + index);
    const factor = dayFactor(day);
    const yuan = (cents: number) => (Math.round(cents * factor) / 100).toFixed(2);
    return {
      date: { year: day.getFullYear(), month: day.getMonth() + 1, day: day.getDate(), value: dateText(day) },
      // On two days of each month the demo goods are booked out, so that one can try this in the app.
      value: {
        stock: [10, 20].includes(day.getDate()) ? 0 : kind.stock - (booked.get(dateText(day)) ?? 0),
        member_price: yuan(kind.member),
        calc_price: yuan(kind.price),
      },
    };
  });
}
