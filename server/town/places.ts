import { addressAt, positionOf, type Position } from './town';

/**
 * The residential communities of the demo's part of town: name, and how many blocks east and south of the centre each
 * lies.
 */
const communitySeeds: [string, number, number][] = [
  ['滨江花园', 0, 1],
  ['和平里小区', -1, 0],
  ['翠竹苑', 0, -1],
  ['金桂家园', 1, 1],
  ['春晓苑', -2, 1],
  ['银杏里小区', 0, -2],
  ['明德花园', 2, 0],
  ['江畔人家', 2, 2],
  ['青年公寓', -3, -1],
  ['朝晖小区', 3, -3],
  ['安居苑', -3, 3],
  ['江南新城', 1, 5],
];

export const communities = communitySeeds.map(([housingName, east, south], index) => {
  // In the middle of the block.
  const position = positionOf([east + 0.5, south + 0.5]);
  return { id: index + 1, housingName, address: addressAt(position), ...position };
});

const EARTH_RADIUS_KM = 6371;
const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** The distance between two positions. It treats the earth as flat, which is exact enough within a town. */
export function kilometres(from: Position, to: Position) {
  const north = radians(to.latitude - from.latitude);
  const east = radians(to.longitude - from.longitude) * Math.cos(radians(from.latitude));
  return EARTH_RADIUS_KM * Math.hypot(north, east);
}

/**
 * Reads a position from a request or a record. Undefined if it is invalid, or empty: phones that don't know their
 * position send it empty.
 */
export function readPosition(from: { longitude?: unknown; latitude?: unknown }): Position | undefined {
  const { longitude, latitude } = from;
  const position = { longitude: Number(longitude), latitude: Number(latitude) };
  const isOnEarth = Math.abs(position.longitude) <= 180 && Math.abs(position.latitude) <= 90;
  return position.longitude && position.latitude && isOnEarth ? position : undefined;
}
