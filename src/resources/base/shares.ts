/**
 * Splits a discount (`off`) over an order's lines in proportion to their costs, exact to the cent: refunds need the
 * shares.
 */
export function splitByCost(off: number, costs: number[]) {
  const totalCost = costs.reduce((sum, cost) => sum + cost, 0);
  // Rounding the shares of all lines so far together, and not each by itself, keeps their sum exact.
  let [sharedSoFar, costSoFar] = [0, 0];
  return costs.map((cost) => {
    costSoFar += cost;
    const share = (totalCost ? Math.round((off * costSoFar) / totalCost) : 0) - sharedSoFar;
    sharedSoFar += share;
    return share;
  });
}
