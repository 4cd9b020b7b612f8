import { distributorOf, isClosed, shareSetting } from './distributor';
import { standIn } from '../goods/shelves';
import { sold, sumOf } from '../orderRecords';
import { spentOn } from '../refundRecords';
import { rows } from '../../base/database';
import type { PayResult } from '@/resources/mall/orders/checkout';
import type { ShareTask } from '@/resources/mall/earning/distributor';

/**
 * What has to be bought for a task, where not anything counts: some goods, or those of some categories. None of them is
 * bought for small change: the invitation would lie over what a first purchase has brought.
 */
export const LISTED = `onShelf = 1 AND (${['茉莉花茶', '小榨花生油', '三合钢菜刀', '水洗棉四件套']
  .map((name) => `name LIKE '${name}%'`)
  .join(' OR ')})`;
export const listedCategories = () =>
  rows<{ id: number; name: string }>(
    'SELECT id, name FROM mall_categories WHERE mch = 0 AND parent IS NULL ORDER BY id LIMIT 4',
  );

function countingGoods() {
  const { share_goods_status } = shareSetting();
  if (share_goods_status === 1) return 'TRUE';
  if (share_goods_status === 2) return `goods IN (SELECT id FROM mall_goods WHERE ${LISTED})`;
  const categories = listedCategories().map(({ id }) => id);
  return `goods IN (SELECT id FROM mall_goods WHERE ${standIn(...categories)})`;
}

/** What somebody has paid for at once and kept, in cents, and whether goods that count are among it. */
interface Purchase {
  payment: number;
  cents: number;
  counts: 0 | 1;
}

export const purchasesOf = (account: number) =>
  rows<Purchase>(
    `SELECT payment, sum(${spentOn}) AS cents, max(EXISTS (
       SELECT 1 FROM mall_order_lines AS line WHERE order_id = mall_orders.id AND ${countingGoods()}
       AND paid > gone_paid + (SELECT coalesce(sum(price), 0) FROM mall_refunds WHERE line = line.id AND is_refund = 1)
     )) AS counts
     FROM mall_orders WHERE account = ? AND ${sold} GROUP BY payment`,
    account,
  );

export const largest = (purchases: Purchase[]) => Math.max(0, ...purchases.map(({ cents }) => cents));
export const spent = (purchases: Purchase[]) => sumOf(purchases, ({ cents }) => cents);

/** The first task that is done by some purchases. */
export function doneBy(purchases: Purchase[]): ShareTask | '' {
  const { new_become_condition, auto_share_val, total_consume } = shareSetting();
  const done: Record<ShareTask, boolean> = {
    one_consume: largest(purchases) >= Number(auto_share_val) * 100,
    total_consume: spent(purchases) >= Number(total_consume) * 100,
    buy_goods: purchases.some(({ counts }) => counts),
  };
  return (
    (Object.keys(done) as ShareTask[]).find((task) => done[task] && new_become_condition.includes(task)) ?? ''
  );
}

/** Invites somebody to become a distributor, right after the payment that has done the first task. */
export function invitationFor(
  account: number,
  payment: number,
): Pick<PayResult, 'shareCheck' | 'becomeCondition'> {
  const none = { shareCheck: false, becomeCondition: '' };
  if (isClosed() || distributorOf(account)) return none;
  const purchases = purchasesOf(account);
  const becomeCondition = doneBy(purchases);
  const before = purchases.filter((purchase) => purchase.payment !== payment);
  return becomeCondition && !doneBy(before) ? { shareCheck: true, becomeCondition } : none;
}
