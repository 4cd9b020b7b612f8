import { distributorOf, isClosed, shareSetting } from './distributor';
import { standIn } from '../goods/shelves';
import { SOLD_SQL, sumOf } from '../orderRecords';
import { SPENT_SQL } from '../refundRecords';
import { rows } from '../../base/database';
import type { PayResult } from '@/resources/mall/orders/checkout';
import type { ShareTask } from '@/resources/mall/earning/distributor';

/**
 * The goods that users have to buy to become distributors, if not any goods count: some goods, or those of some
 * categories. None is cheap: otherwise a small first purchase would already bring up the invitation, in front of the
 * rewards on the result page.
 */
export const REQUIRED_GOODS_SQL = `onShelf = 1 AND (${['茉莉花茶', '小榨花生油', '三合钢菜刀', '水洗棉四件套']
  .map((name) => `name LIKE '${name}%'`)
  .join(' OR ')})`;
export const requiredCategories = () =>
  rows<{ id: number; name: string }>(
    'SELECT id, name FROM mall_categories WHERE mch = 0 AND parent IS NULL ORDER BY id LIMIT 4',
  );

/** The condition in SQL for the lines of orders that count. 1: all, 2: some goods, 3: goods of some categories. */
function countingLinesSql() {
  const { share_goods_status } = shareSetting();
  if (share_goods_status === 1) return 'TRUE';
  if (share_goods_status === 2) return `goods IN (SELECT id FROM mall_goods WHERE ${REQUIRED_GOODS_SQL})`;
  const categories = requiredCategories().map(({ id }) => id);
  return `goods IN (SELECT id FROM mall_goods WHERE ${standIn(...categories)})`;
}

/** A payment of a user: the cents that weren't refunded, and whether it includes goods that count. */
interface Purchase {
  payment: number;
  cents: number;
  counts: 0 | 1;
}

export const purchasesOf = (account: number) =>
  rows<Purchase>(
    `SELECT payment, sum(${SPENT_SQL}) AS cents, max(EXISTS (
       SELECT 1 FROM mall_order_lines AS line WHERE order_id = mall_orders.id AND ${countingLinesSql()}
       AND paid > gone_paid + (SELECT coalesce(sum(price), 0) FROM mall_refunds WHERE line = line.id AND is_refund = 1)
     )) AS counts
     FROM mall_orders WHERE account = ? AND ${SOLD_SQL} GROUP BY payment`,
    account,
  );

export const largest = (purchases: Purchase[]) => Math.max(0, ...purchases.map(({ cents }) => cents));
export const spent = (purchases: Purchase[]) => sumOf(purchases, ({ cents }) => cents);

/** The first condition for distributors that some purchases fulfil; empty if there is none. */
export function fulfilledTask(purchases: Purchase[]): ShareTask | '' {
  const { new_become_condition, auto_share_val, total_consume } = shareSetting();
  const isFulfilled: Record<ShareTask, boolean> = {
    one_consume: largest(purchases) >= Number(auto_share_val) * 100,
    total_consume: spent(purchases) >= Number(total_consume) * 100,
    buy_goods: purchases.some(({ counts }) => counts),
  };
  return (
    (Object.keys(isFulfilled) as ShareTask[]).find(
      (task) => isFulfilled[task] && new_become_condition.includes(task),
    ) ?? ''
  );
}

/** Invites a user to become a distributor, right after the payment by which they fulfil a condition for it. */
export function invitationFor(
  account: number,
  payment: number,
): Pick<PayResult, 'shareCheck' | 'becomeCondition'> {
  const none = { shareCheck: false, becomeCondition: '' };
  if (isClosed() || distributorOf(account)) return none;
  const purchases = purchasesOf(account);
  const becomeCondition = fulfilledTask(purchases);
  const before = purchases.filter((purchase) => purchase.payment !== payment);
  return becomeCondition && !fulfilledTask(before) ? { shareCheck: true, becomeCondition } : none;
}
