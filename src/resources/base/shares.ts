/** Spreads what comes off over lines by what each costs, to the cent: a refund needs each line's share. */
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
