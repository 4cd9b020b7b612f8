import { positionOf, type Point, type Position } from '../../town/town';

/** The corners of the area in which riders deliver, in the town's blocks to the east and the south. */
const corners: Point[] = [
  [-3, -2.5],
  [3, -2.5],
  [3.5, 1],
  [3, 3.8],
  [-3, 3.8],
];
export const deliveryRange = corners.map(positionOf);

/**
 * Whether a position lies within the riders' area: then a line to the north crosses its edge an odd number of times.
 */
export function inRange({ latitude, longitude }: Position) {
  const crossed = deliveryRange.filter((from, at) => {
    const to = deliveryRange.at(at - 1)!;
    if (from.longitude > longitude === to.longitude > longitude) return false;
    const part = (longitude - from.longitude) / (to.longitude - from.longitude);
    return latitude < from.latitude + part * (to.latitude - from.latitude);
  });
  return crossed.length % 2 === 1;
}
