import { positionOf, type Point, type Position } from '../../town/town';

/** The corners of the area in which riders deliver: how many blocks east and south of the town's centre each is. */
const corners: Point[] = [
  [-3, -2.5],
  [3, -2.5],
  [3.5, 1],
  [3, 3.8],
  [-3, 3.8],
];
export const deliveryRange = corners.map(positionOf);

/**
 * Whether a position lies within the area in which riders deliver. If it does, a line from there to the north crosses
 * the area's edge an odd number of times.
 */
export function inRange({ latitude, longitude }: Position) {
  const crossedEdges = deliveryRange.filter((from, index) => {
    // Each edge leads to the corner before; the one from the first corner leads to the last.
    const to = deliveryRange.at(index - 1)!;
    // Both ends of the edge lie east of the position, or both west of it.
    if (from.longitude > longitude === to.longitude > longitude) return false;
    const fraction = (longitude - from.longitude) / (to.longitude - from.longitude);
    return latitude < from.latitude + fraction * (to.latitude - from.latitude);
  });
  return crossedEdges.length % 2 === 1;
}
