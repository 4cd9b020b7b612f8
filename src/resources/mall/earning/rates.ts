import { RECHARGE_BONUS } from '../people/recharge';

// The commissions in the mall, except for those of the neighbours' group buys: each of these sets its own.

/**
 * A distributor's commissions by level, in hundredths of a percent: for purchases of users whom the distributor has
 * referred, of users whom those have referred, and of one level further down.
 */
export const distributorRates = [
  { name: '普通分销商', rates: [600, 300, 100] },
  { name: '银牌分销商', rates: [700, 350, 120] },
  { name: '金牌分销商', rates: [800, 400, 150] },
];

/**
 * The levels of captains of teams: the number of distributors that the team needs (`condition`), and the commission on
 * the team's orders, in percent.
 */
export const teamCaptainRates = [
  { id: 1, name: '初级队长', condition: 0, rate: 2 },
  { id: 2, name: '中级队长', condition: 10, rate: 2.5 },
  { id: 3, name: '高级队长', condition: 30, rate: 3 },
];

/** An agent's commission on the price of goods that are delivered to the agent's region, in percent. */
export const REGION_RATE = 1;

/** The share of a period's sales that all shareholders of a level divide among them, in percent. */
export const SHAREHOLDER_RATE = 1;

/**
 * A merchant's income from an order, in cents: the price after refunds (`spent`) without the mall's share.
 *
 * `rate` is the mall's share in thousandths of the price of the goods, without freight. `freight` is the usual freight,
 * not the order's: a merchant could change that, and so reduce the mall's share.
 */
export function merchantIncome(spent: number, freight: number, rate: number) {
  // Both shares are in thousandths of a cent.
  const shareOfGoods = Math.max(0, spent - freight) * rate;
  // Users get a bonus when they recharge their balance: `RECHARGE_BONUS`, in thousandths. If the mall's share were
  // smaller than this bonus, merchants could make a profit by buying from their own shop.
  const minShare = spent * RECHARGE_BONUS;
  return spent - Math.ceil(Math.max(shareOfGoods, minShare) / 1000);
}
