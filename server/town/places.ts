import { addressAt, positionOf, type Position } from './town';

/**
 * The residential communities of the demo's part of town: name, and how many blocks east and south of the centre each
 * lies.
 */
const blocks: [string, number, number][] = [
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

export const communities = blocks.map(([housingName, east, south], index) => {
  const position = positionOf([east + 0.5, south + 0.5]);
  return { id: index + 1, housingName, address: addressAt(position), ...position };
});

const EARTH_RADIUS = 6371;
const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** The distance between two positions in the same town. */
export function kilometres(from: Position, to: Position) {
  const north = radians(to.latitude - from.latitude);
  const east = radians(to.longitude - from.longitude) * Math.cos(radians(from.latitude));
  return EARTH_RADIUS * Math.hypot(north, east);
}

/** A position from a request; undefined if the phone doesn't know its own. */
export function readPosition({ longitude, latitude }: Record<string, unknown>): Position | undefined {
  const position = { longitude: Number(longitude), latitude: Number(latitude) };
  const onEarth = Math.abs(position.longitude) <= 180 && Math.abs(position.latitude) <= 90;
  return position.longitude && position.latitude && onEarth ? position : undefined;
}
