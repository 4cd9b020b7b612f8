import { RECHARGE_BRINGS } from '../people/recharge';

/** What people earn on what others buy. Captains of the neighbours' group buy earn what each activity says. */

/** Distributors, by their level: of what those buy whom they have brought, whom these have, and whom those, in hundredths of a percent. */
export const distributorRates = [
  { name: '普通分销商', rates: [600, 300, 100] },
  { name: '银牌分销商', rates: [700, 350, 120] },
  { name: '金牌分销商', rates: [800, 400, 150] },
];

/** Captains of teams: from how many distributors below them on, and what they earn on a team's orders, in percent. */
export const teamCaptainRates = [
  { id: 1, name: '初级队长', condition: 0, rate: 2 },
  { id: 2, name: '中级队长', condition: 10, rate: 2.5 },
  { id: 3, name: '高级队长', condition: 30, rate: 3 },
];

/** Agents, of what is paid for goods that go to their region, in percent. */
export const REGION_RATE = 1;

/** The shareholders of a level together, of all that a period has brought, in percent. */
export const SHAREHOLDER_RATE = 1;

/**
 * What a merchant gets for what is still paid, in cents: all of it, less the mall's share of the goods, in thousandths.
 * They can change both prices of an order: of the freight only the usual counts as such. And the mall keeps at least what a
 * recharge brings: or whoever buys from their own shop gains on the freight.
 */
export function merchantIncome(spent: number, freight: number, rate: number) {
  const ofGoods = Math.max(0, spent - freight) * rate;
  return spent - Math.ceil(Math.max(ofGoods, spent * RECHARGE_BRINGS) / 1000);
}
