/**
 * Splits a discount (`off`) over an order's lines in proportion to their costs, exact to the cent: refunds need the
 * shares.
 */
export function shares(off: number, costs: number[]) {
  const all = costs.reduce((sum, cost) => sum + cost, 0);
  let [spread, passed] = [0, 0];
  return costs.map((cost) => {
    passed += cost;
    const share = (all ? Math.round((off * passed) / all) : 0) - spread;
    spread += share;
    return share;
  });
}
