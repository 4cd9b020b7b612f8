import { earnedPurse, moveEarned } from './ledger';
import { shopOf } from '../goods/shops';
import { onOrder } from '../orderEvents';
import { linesOf, sumOf, type LineRow, type OrderRow } from '../orderRecords';
import { keptLines } from '../refundRecords';
import { saleOf } from '../sale';
import { insert, rows, run, table } from '../../base/database';
import { limitAndOffset } from '../../base/paging';
import type { PageAsked } from '@/resources/base/call';
import type { EarningRole, Earning } from '@/resources/mall/earning/earning';
import { merchantIncome } from '@/resources/mall/earning/rates';

/** A user who earns on an order, and the share of its price that they get, in hundredths of a percent. */
export interface Earner {
  account: number;
  rate: number;
  /** The line from which the user earns, if each has a rate of its own. */
  line?: number | null;
}

interface CommissionRow extends Earner {
  id: number;
  /** The role in which the user earns, such as 'share' for a distributor; "mch 12" for the owner of shop 12. */
  earned_as: Earning;
  cents: number;
}

/**
 * The commissions of orders, less refunds, at the rates that held when the orders were paid.
 *
 * - `line`: the only line on which the user earns; null if it is the whole order.
 * - `rate`: the user's share in hundredths of a percent. For merchants, the mall's share in thousandths.
 * - `spent`: the cents that were paid for the whole order and not refunded.
 * - `is_free` (1): the order can't be refunded any more, so the user can have the money.
 */
table(
  `CREATE TABLE mall_commissions (
    id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders, earned_as TEXT NOT NULL,
    account INTEGER NOT NULL REFERENCES accounts, rate INTEGER NOT NULL, line INTEGER REFERENCES mall_order_lines,
    cents INTEGER NOT NULL DEFAULT 0, spent INTEGER NOT NULL DEFAULT 0, is_free INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX mall_commissions_on ON mall_commissions (order_id);
  CREATE INDEX mall_commissions_of ON mall_commissions (account, earned_as, order_id, is_free, cents, spent);`,
);

/**
 * The orders on which a user has earned in a role, as a table in SQL; its parameter is the user's id. Each order is one
 * row, even if two accounts with commissions on it have become one.
 */
export const commissionsAs = (role: EarningRole) => `(
  SELECT order_id, max(is_free) AS is_free, sum(cents) AS cents, max(spent) AS spent FROM mall_commissions
  WHERE account = ? AND earned_as = '${role}' GROUP BY order_id
)`;

type Rule = (order: OrderRow) => Earner[];
const rules = new Map<EarningRole, Rule>();
/**
 * Registers the rule that finds the users who earn on an order of the mall's own goods, and their rates. It is applied
 * once, when the order is paid.
 */
export const addEarningRule = (role: EarningRole, rule: Rule) => void rules.set(role, rule);

/**
 * Cents that a user earns on some lines, or on the only one from which they earn (`onlyLine`). `paid` has the cents
 * that were paid for a line and not refunded.
 */
const commissionOn = (
  lines: { line: LineRow; paid: number }[],
  { rate, line: onlyLine }: Omit<Earner, 'account'>,
) =>
  sumOf(lines, ({ line, paid }) => {
    const isUsersLine = !onlyLine || onlyLine === line.id;
    // Some sales bring no commission, such as that of gift cards.
    const bringsCommission = saleOf(line.sign).rewards !== 'nothing';
    return isUsersLine && bringsCommission ? Math.floor((paid * rate) / 10_000) : 0;
  });

/**
 * The shop's usual freight for the order's way of delivery, whatever this buyer has paid; 0 for digital codes, which
 * aren't sent.
 */
const usualFreight = ({ mch, send_type }: OrderRow) =>
  (send_type && shopOf(mch).ways[send_type]?.freight) || 0;

/** Cents that a user would earn on an order once it is paid. */
export function expectedCommission(role: EarningRole, account: number, order: OrderRow) {
  // Only the mall's own goods bring commission.
  if (order.mch) return 0;
  const lines = linesOf(order.id).map((line) => ({ line, paid: line.paid }));
  const earners = rules.get(role)!(order).filter((earner) => earner.account === account);
  return sumOf(earners, (earner) => commissionOn(lines, earner));
}

// Notes who earns on a paid order, at the present rates: in a merchant's shop its owner, in the mall's own shop the
// users that the rules find. `adjustCommissions` then calculates the amounts.
onOrder('paid', (order) => {
  const { id: order_id, mch, total } = order;
  const { owner, transfer_rate } = shopOf(mch);
  const lines = keptLines(order_id);
  if (owner && total)
    insert('mall_commissions', { order_id, earned_as: `mch ${mch}`, account: owner, rate: transfer_rate });
  if (!mch)
    for (const [role, rule] of rules)
      for (const earner of rule(order))
        if (commissionOn(lines, earner)) insert('mall_commissions', { order_id, earned_as: role, ...earner });
  adjustCommissions(order, '商城订单');
});

/**
 * Cents of an order that count towards the shareholders' bonus, which they get on all sales of a week or month: 100% of
 * what brings commission.
 */
export const bonusBaseOf = ({ id, mch }: OrderRow) =>
  mch ? 0 : commissionOn(keptLines(id), { rate: 10_000 });

const unsettledCommissions = (order: number) =>
  rows<CommissionRow>('SELECT * FROM mall_commissions WHERE order_id = ? AND is_free = 0', order);

/**
 * Adjusts all commissions of an order to what is paid for it and not refunded. `why` is the text in the log of the
 * users' earnings.
 */
function adjustCommissions(order: OrderRow, why: string) {
  const { id, freight } = order;
  const lines = keptLines(id);
  // A closed order has no lines left: then the freight was refunded, too.
  const spent = lines.length ? freight + sumOf(lines, ({ paid }) => paid) : 0;
  run('UPDATE mall_commissions SET spent = ? WHERE order_id = ?', spent, id);
  for (const commission of unsettledCommissions(id)) {
    const { id: commissionId, earned_as, account, rate, cents } = commission;
    // The mall takes no share of the freight. Merchants could raise it, so only the usual freight is exempt.
    const newCents = earned_as.startsWith('mch')
      ? merchantIncome(spent, Math.min(freight, usualFreight(order)), rate)
      : commissionOn(lines, commission);
    if (newCents === cents) continue;
    run('UPDATE mall_commissions SET cents = ? WHERE id = ?', newCents, commissionId);
    earnedPurse(earned_as, 'pending').change(account, newCents - cents, why, `order ${id}`);
  }
}
onOrder('refunded', (order) => adjustCommissions(order, '商城订单退款'));

// Nothing can be refunded any more: now the users can have the money.
onOrder('finished', ({ id }) => {
  for (const { earned_as, account, cents } of unsettledCommissions(id))
    moveEarned(earned_as, account, cents, ['pending', 'free'], `order ${id}`);
  run('UPDATE mall_commissions SET is_free = 1 WHERE order_id = ?', id);
});

/**
 * The income of a shop's owner from its orders, the latest first. `is_free` 1: from orders that can't be refunded any
 * more. 0: from all others.
 */
export const incomesOf = (mch: number, { is_free, ...asked }: PageAsked & { is_free: number }) =>
  rows<{ id: number; no: string; created_at: string; spent: number; cents: number }>(
    `SELECT mall_orders.id, no, created_at, spent, cents
     FROM mall_orders JOIN mall_commissions ON order_id = mall_orders.id
     WHERE mch = ? AND earned_as = 'mch ' || mch AND is_free = ? AND cents > 0
     ORDER BY created_at DESC, mall_orders.id DESC LIMIT ? OFFSET ?`,
    mch,
    is_free,
    ...limitAndOffset(asked),
  );
