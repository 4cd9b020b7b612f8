import { distributorOf, isDistributionClosed, shareSetting } from './distributor';
import { inCategoriesSql } from '../goods/shelves';
import { SOLD_SQL, sumOf } from '../orderRecords';
import { SPENT_SQL } from '../refundRecords';
import { rows } from '../../base/database';
import type { PayResult } from '@/resources/mall/orders/checkout';
import type { ShareTask } from '@/resources/mall/earning/distributor';

// Purchases by which users become distributors, who invite other users and earn commission on what these buy.

/**
 * Condition in SQL for certain goods: if the mall asks for them, users have to buy one of them to become distributors.
 *
 * None of them is cheap. Otherwise many users would fulfil the condition by a small first purchase. The invitation to
 * become a distributor would then cover the rewards on the page with the payment's result.
 */
export const REQUIRED_GOODS_SQL = `(${['茉莉花茶', '小榨花生油', '三合钢菜刀', '水洗棉四件套']
  .map((name) => `name LIKE '${name}%'`)
  .join(' OR ')})`;
/** The categories of which users have to buy goods, if the mall asks for certain categories. */
export const requiredCategories = () =>
  rows<{ id: number; name: string }>(
    'SELECT id, name FROM mall_categories WHERE mch = 0 AND parent IS NULL ORDER BY id LIMIT 4',
  );

/**
 * Condition in SQL for order lines with goods that the mall asks for. The setting `share_goods_status` is 1 for any
 * goods, 2 for certain goods, and 3 for certain categories.
 */
function countingLinesSql() {
  const { share_goods_status } = shareSetting();
  if (share_goods_status === 1) return 'TRUE';
  if (share_goods_status === 2) return `goods IN (SELECT id FROM mall_goods WHERE ${REQUIRED_GOODS_SQL})`;
  const categories = requiredCategories().map(({ id }) => id);
  return `goods IN (SELECT id FROM mall_goods WHERE ${inCategoriesSql(...categories)})`;
}

/** What a user has bought by one payment. */
interface Purchase {
  /** The id of the payment. */
  payment: number;
  /** What was paid and not refunded. */
  cents: number;
  /** 1: it includes goods that the mall asks for, and not all their money was given back. */
  counts: 0 | 1;
}

// Money is given back without an application for a refund (`gone_paid`), or by one (`mall_refunds`).
export const purchasesOf = (account: number) =>
  rows<Purchase>(
    `SELECT payment, sum(${SPENT_SQL}) AS cents, max(EXISTS (
       SELECT 1 FROM mall_order_lines AS sold WHERE order_id = mall_orders.id AND ${countingLinesSql()}
       AND paid > gone_paid + (SELECT coalesce(sum(price), 0) FROM mall_refunds WHERE line = sold.id AND is_refund = 1)
     )) AS counts
     FROM mall_orders WHERE account = ? AND ${SOLD_SQL} GROUP BY payment`,
    account,
  );

/** In cents. */
export const largestPurchase = (purchases: Purchase[]) => Math.max(0, ...purchases.map(({ cents }) => cents));
/** In cents. */
export const totalSpent = (purchases: Purchase[]) => sumOf(purchases, ({ cents }) => cents);

/**
 * The first condition for distributors that some purchases fulfil; empty if there is none. `new_become_condition` lists
 * the conditions that the mall accepts.
 */
export function fulfilledTask(purchases: Purchase[]): ShareTask | '' {
  const { new_become_condition, auto_share_val, total_consume } = shareSetting();
  const isFulfilled: Record<ShareTask, boolean> = {
    // A single purchase was large enough.
    one_consume: largestPurchase(purchases) >= Number(auto_share_val) * 100,
    // All purchases together were.
    total_consume: totalSpent(purchases) >= Number(total_consume) * 100,
    // The user has bought goods that the mall asks for.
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
  const noInvitation = { shareCheck: false, becomeCondition: '' };
  // `distributorOf` also finds users who have applied, even if they were refused.
  if (isDistributionClosed() || distributorOf(account)) return noInvitation;
  const purchases = purchasesOf(account);
  const becomeCondition = fulfilledTask(purchases);
  const earlierPurchases = purchases.filter((purchase) => purchase.payment !== payment);
  const isNewlyFulfilled = becomeCondition && !fulfilledTask(earlierPurchases);
  return isNewlyFulfilled ? { shareCheck: true, becomeCondition } : noInvitation;
}
