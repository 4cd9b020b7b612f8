/** How far away something is: "350m", "2.5km" */
export const distanceText = (metres: number) =>
  Math.round(metres) < 1000 ? `${Math.round(metres)}m` : `${(metres / 1000).toFixed(1)}km`;
