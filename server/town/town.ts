/**
 * The made-up town of the local maps. It is computed, not stored: its streets form a grid that is bent by waves of
 * every length, so that it goes on in all directions and looks like a town at any zoom. A point of the grid is [east,
 * south], in blocks from the middle of the demo's communities.
 */
export type Point = [number, number];

export interface Position {
  longitude: number;
  latitude: number;
}

export const DISTRICT = '滨江街道';
/** The official code of the district's county. */
export const COUNTY = 110101;

/** The width of the world map at zoom 16, in pixels; a block is 128 pixels wide (some 230 metres). */
const WORLD = 256 * 2 ** 16;
const BLOCK = 128;

function toWorld({ longitude, latitude }: Position): Point {
  const sine = Math.sin((latitude * Math.PI) / 180);
  return [(longitude / 360 + 0.5) * WORLD, (0.5 - Math.atanh(sine) / (2 * Math.PI)) * WORLD];
}

function fromWorld([x, y]: Point): Position {
  const latitude = Math.atan(Math.sinh((0.5 - y / WORLD) * 2 * Math.PI));
  return { longitude: (x / WORLD - 0.5) * 360, latitude: (latitude * 180) / Math.PI };
}

const [middleX, middleY] = toWorld({ longitude: 116.3962, latitude: 39.9096 });

const waves = Array.from({ length: 9 }, (_, k) => ({ length: 0.9 * 4 ** k, shift: k * 1.7 + 0.4 }));
/** How far the waves move a street, at a distance from the middle of the town; there it is 0. */
const bend = (distance: number) =>
  waves.reduce(
    (sum, { length, shift }) => sum + 0.07 * length * (Math.sin(distance / length + shift) - Math.sin(shift)),
    0,
  );

/** The pixel of a grid point on the world map. */
export const onMap = ([east, south]: Point): Point => [
  middleX + BLOCK * (east + bend(south)),
  middleY + BLOCK * (south - bend(east)),
];

/** The grid point of a pixel: reverses `onMap` by approximation. */
export function fromMap([x, y]: Point): Point {
  const [right, down] = [(x - middleX) / BLOCK, (y - middleY) / BLOCK];
  let [east, south] = [right, down];
  for (let round = 0; round < 12; round++) [east, south] = [right - bend(south), down + bend(east)];
  return [east, south];
}

export const positionOf = (point: Point) => fromWorld(onMap(point));
export const pointOf = (position: Position) => fromMap(toWorld(position));

/** A pseudo-random number between 0 and 1, always the same for the same `seeds`. */
export function chance(...seeds: number[]) {
  let mixed = 7;
  for (const seed of seeds) mixed = Math.imul(mixed ^ (seed | 0), 0x5bd1e995) ^ (mixed >>> 13);
  mixed = Math.imul(mixed ^ (mixed >>> 15), 0x2c1b3c6d);
  return ((mixed ^ (mixed >>> 12)) >>> 0) / 2 ** 32;
}

/** The position of a street, a little off its grid line. */
export const streetAt = (line: number) => line + 0.44 * (chance(line, 3) - 0.5);

/** The grid line along which the river flows east, and the distance to the next river. */
export const RIVER = 4;
export const RIVERS_APART = 64;

// The number of names is prime, so that no zoom level shows a name twice in a row.
const roadNames =
  '文化路 育才路 和平路 建设路 滨江大道 江南路 青年路 光明路 新华路 长青路 平安路 友谊路 幸福路 广源路 东风路 学府路 清泉路';
const avenueNames =
  '中心大街 梧桐街 银杏街 兴业街 前进街 向阳街 玉兰街 书院街 石桥街 丰收街 春晓街 明德街 翠竹街 金桂街 安居街 朝晖街 海棠街';
const [roads, avenues] = [roadNames.split(' '), avenueNames.split(' ')];
const pick = (names: string[], line: number) => names[((line % names.length) + names.length) % names.length]!;
export const roadName = (line: number) => pick(roads, line);
export const avenueName = (line: number) => pick(avenues, line);

/** "滨江街道和平路36号": the nearer street, and how far along it. */
export function addressAt(position: Position) {
  const [east, south] = pointOf(position);
  const [line, crossing] = [Math.round(south), Math.round(east)];
  const byRoad = Math.abs(south - streetAt(line)) <= Math.abs(east - streetAt(crossing));
  const along = byRoad ? east : south;
  // A block has 24 house numbers; they begin again after 20 blocks.
  const number = 1 + (((Math.round(along * 24) % 480) + 480) % 480);
  return `${DISTRICT}${byRoad ? roadName(line) : avenueName(crossing)}${number}号`;
}

/**
 * The position of an address like "和平路36号". Names and numbers repeat far away, so the match closest to `near` counts.
 */
export function findNumber(address: string, near?: Position): Position | undefined {
  const [, street, number] = /^(.+?)(\d+)号?$/.exec(address) ?? [];
  const along = (Number(number) - 1) / 24;
  if (!street || !(along >= 0 && along < 20)) return;
  // A district may stand before the name: "滨江街道和平路".
  const endsInStreet = (name: string) => {
    const [before, after] = [street.slice(0, -name.length), street.slice(-name.length)];
    return after === name && /(^|[市区县镇乡道 ])$/.test(before);
  };
  const [road, avenue] = [roads.findIndex(endsInStreet), avenues.findIndex(endsInStreet)];
  const [east, south] = near ? pointOf(near) : [0, 0];
  /** Of the places `first`, `first` ± `period`, … the one nearest to `wanted`. */
  const nearest = (first: number, period: number, wanted: number) =>
    first + period * Math.round((wanted - first) / period);
  if (road >= 0) return positionOf([nearest(along, 20, east), streetAt(nearest(road, roads.length, south))]);
  if (avenue >= 0)
    return positionOf([streetAt(nearest(avenue, avenues.length, east)), nearest(along, 20, south)]);
}

export type Use = 'home' | 'park' | 'school' | 'shop' | 'care' | 'traffic';

/** Landmarks: name, use, and how many blocks east and south of the centre each stands. */
const named: [string, Use, number, number][] = [
  ['滨江公园', 'park', 1, 3],
  ['银杏公园', 'park', -3, -2],
  ['青年湖公园', 'park', 5, -4],
  ['梧桐社区花园', 'park', 3, 0],
  ['江南湿地公园', 'park', -4, 5],
  ['滨江第一小学', 'school', -1, 1],
  ['滨江实验中学', 'school', 2, -2],
  ['育才小学', 'school', -5, 0],
  ['春晓幼儿园', 'school', 1, -1],
  ['江南中学', 'school', 2, 6],
  ['社区老年大学', 'school', -2, -4],
  ['滨江生活广场', 'shop', 0, 2],
  ['和平路菜市场', 'shop', -2, 2],
  ['惠民超市', 'shop', 1, 0],
  ['银杏街便利店', 'shop', 3, -1],
  ['江南购物中心', 'shop', -1, 6],
  ['老街坊早餐店', 'shop', -3, 1],
  ['新华书店', 'shop', 4, 1],
  ['滨江街道社区服务中心', 'care', -1, -1],
  ['滨江社区卫生服务站', 'care', 2, 1],
  ['滨江人民医院', 'care', -4, -3],
  ['滨江派出所', 'care', 4, -2],
  ['滨江图书馆', 'care', 0, -3],
  ['邮政所', 'care', -2, 0],
  ['地铁滨江站', 'traffic', 0, 0],
  ['地铁银杏街站', 'traffic', 3, -4],
  ['滨江公交总站', 'traffic', -4, 2],
  ['江南大桥公交站', 'traffic', 0, 5],
];

export const landmarks = named.map(([name, use, east, south]) => {
  const position = positionOf([east + 0.5, south + 0.5]);
  return { name, use, address: addressAt(position) + name, ...position };
});
