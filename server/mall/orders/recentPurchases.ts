import { IS_NEIGHBOUR_SQL } from '../../community/neighbourSeeds';
import { findGoods, goodsToPick } from '../goods/goods';
import { maskedName } from '../member';
import { submit } from './checkout';
import { orderFormOf } from './checkoutForm';
import type { AccountRow } from '../../base/accountRecords';
import { answerAll } from '../../base/answer';
import { rows, run, table } from '../../base/database';
import { completePayment } from '../../base/payments';
import { agoText, timeChange } from '@/resources/base/format';
import { MINUTE } from '@/resources/base/time';
import { recentPurchases } from '@/resources/mall/goods/goods';
import { giftSales } from '@/resources/mall/sale';

/** The number of purchases shown. */
const SHOWN = 8;

// Demo purchases of neighbours in the hours before the first start. Without a schema, `table` only adds data.
table('', () => {
  // Made-up neighbours have no phone number.
  const buyers = rows<AccountRow>(
    `SELECT * FROM accounts WHERE ${IS_NEIGHBOUR_SQL} ORDER BY id LIMIT ?`,
    SHOWN,
  );
  // Ordinary goods that anyone can buy one piece of, and pick up at a store.
  const goods = findGoods(
    `type = 'goods' AND onShelf = 1 AND negotiable = 0 AND sellAt = 0 AND least = 0 AND mch = 0 AND ways IS NULL
     ORDER BY sold DESC, id DESC`,
  ).filter(({ stock }) => stock);
  buyers.forEach((buyer, index) => {
    const { id, attr } = goodsToPick(goods[index]!, buyer);
    const line = { id, goods_attr_id: attr.find(({ stock }) => stock)!.id, num: 1 };
    const form = { list: [{ mch_id: 0, send_type: 'offline', goods_list: [line] }] };
    const contact = { name: buyer.name, mobile: `1380000${1000 + index}` };
    const withoutSale = '';
    completePayment(submit(buyer, orderFormOf({ ...form, ...contact }), withoutSale), 'wxpay');
    const minutesAgo = index * 47 + 3;
    run(
      'UPDATE mall_orders SET created_at = ? WHERE id = (SELECT max(id) FROM mall_orders WHERE account = ?)',
      timeChange(Date.now() - minutesAgo * MINUTE),
      buyer.id,
    );
  });
});

/**
 * The latest purchases of goods that others can buy as well: one line of each order that is paid, or will be paid in
 * cash (`status` 1). Private purchases are left out: bookings (their `type` is 'form-goods'), paid forms such as
 * donations (their goods are never `onShelf`), and presents (`giftSales`, and lines that were free).
 */
answerAll(recentPurchases, () =>
  rows<{ name: string; avatar: string; at: string; goods: string }>(
    `SELECT accounts.name, headerimg AS avatar, created_at AS at, goods_info ->> 'name' AS goods
     FROM mall_orders JOIN accounts ON accounts.id = account JOIN mall_order_lines ON order_id = mall_orders.id
       JOIN mall_goods ON mall_goods.id = goods AND type = 'goods' AND onShelf = 1
     WHERE status = 1 AND cancel_status <> 1 AND (cost OR mall_order_lines.integral)
       AND mall_orders.sign NOT IN (SELECT value FROM json_each(?))
     GROUP BY mall_orders.id ORDER BY created_at DESC, mall_orders.id DESC LIMIT ?`,
    JSON.stringify(giftSales),
    SHOWN,
  ).map(({ name, avatar, at, goods }) => ({
    avatar: avatar ?? '',
    time_str: agoText(at),
    content: `${maskedName(name)}购买了${goods}`,
  })),
);
