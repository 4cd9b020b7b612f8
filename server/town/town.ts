// The made-up town of the local maps. It is computed, not stored: its streets form a grid that is bent by waves of
// every length, so that it goes on in all directions and looks like a town at any zoom. Roads run from west to east,
// avenues from north to south.

/** A point of the grid, in blocks from the middle of the demo's communities. */
export type Point = [east: number, south: number];

/** A pixel on the map of the whole world at zoom 16. */
export type Pixel = [x: number, y: number];

/** A position in wgs84, in degrees. */
export interface Position {
  longitude: number;
  latitude: number;
}

export const DISTRICT = '滨江街道';
/** The official code of the district's county. */
export const COUNTY = 110101;

/** The width of the world map at zoom 16, in pixels. */
const WORLD_WIDTH = 256 * 2 ** 16;
/** The width of a block in these pixels, some 230 metres. */
const BLOCK_WIDTH = 128;

/** Converts a position to a pixel by the Mercator projection, as online maps do. */
function toPixel({ longitude, latitude }: Position): Pixel {
  const sine = Math.sin((latitude * Math.PI) / 180);
  return [(longitude / 360 + 0.5) * WORLD_WIDTH, (0.5 - Math.atanh(sine) / (2 * Math.PI)) * WORLD_WIDTH];
}

/** Reverses `toPixel`. */
function fromPixel([x, y]: Pixel): Position {
  const latitude = Math.atan(Math.sinh((0.5 - y / WORLD_WIDTH) * 2 * Math.PI));
  return { longitude: (x / WORLD_WIDTH - 0.5) * 360, latitude: (latitude * 180) / Math.PI };
}

/** The middle of the demo's communities. */
const [middleX, middleY] = toPixel({ longitude: 116.3962, latitude: 39.9096 });

/** The waves that bend the streets, each four times as long as the one before. */
const waves = Array.from({ length: 9 }, (_, k) => ({ length: 0.9 * 4 ** k, shift: k * 1.7 + 0.4 }));
/** How many blocks the waves move a street, `distance` blocks from the middle of the town. In the middle it is 0. */
const bend = (distance: number) =>
  waves.reduce(
    (sum, { length, shift }) => sum + 0.07 * length * (Math.sin(distance / length + shift) - Math.sin(shift)),
    0,
  );

/** The pixel of a grid point. */
export const onMap = ([east, south]: Point): Pixel => [
  middleX + BLOCK_WIDTH * (east + bend(south)),
  middleY + BLOCK_WIDTH * (south - bend(east)),
];

/** The grid point of a pixel: reverses `onMap` by approximation, closer with each round. */
export function fromMap([x, y]: Pixel): Point {
  const [right, down] = [(x - middleX) / BLOCK_WIDTH, (y - middleY) / BLOCK_WIDTH];
  let [east, south] = [right, down];
  for (let round = 0; round < 12; round++) [east, south] = [right - bend(south), down + bend(east)];
  return [east, south];
}

export const positionOf = (point: Point) => fromPixel(onMap(point));
export const pointOf = (position: Position) => fromMap(toPixel(position));

/**
 * A pseudo-random number between 0 and 1, always the same for the same `seeds`: a street or a block, and often a fixed
 * number, so that one block gets different numbers for different purposes.
 */
export function chance(...seeds: number[]) {
  // A hash function: the constants only have to mix the bits well.
  let mixed = 7;
  for (const seed of seeds) mixed = Math.imul(mixed ^ (seed | 0), 0x5bd1e995) ^ (mixed >>> 13);
  mixed = Math.imul(mixed ^ (mixed >>> 15), 0x2c1b3c6d);
  return ((mixed ^ (mixed >>> 12)) >>> 0) / 2 ** 32;
}

/** The position of the street on a grid line, in blocks: it lies a little beside the line. */
export const streetAt = (line: number) => line + 0.44 * (chance(line, 3) - 0.5);

/** The river flows east, between this grid line and the next one. */
export const RIVER = 4;
/** The distance from one river to the next, in blocks. */
export const RIVERS_APART = 64;

// The names repeat after the last one. Their number (17) is odd: maps that are zoomed out show only every second,
// fourth, … street, and still don't show a name twice in a row.
const roadNames =
  '文化路 育才路 和平路 建设路 滨江大道 江南路 青年路 光明路 新华路 长青路 平安路 友谊路 幸福路 广源路 东风路 学府路 清泉路';
const avenueNames =
  '中心大街 梧桐街 银杏街 兴业街 前进街 向阳街 玉兰街 书院街 石桥街 丰收街 春晓街 明德街 翠竹街 金桂街 安居街 朝晖街 海棠街';
const [roads, avenues] = [roadNames.split(' '), avenueNames.split(' ')];
/** The name for a grid line; the number of the line can be negative. */
const pick = (names: string[], line: number) => names[((line % names.length) + names.length) % names.length]!;
export const roadName = (line: number) => pick(roads, line);
export const avenueName = (line: number) => pick(avenues, line);

/** House numbers along a street: each block has 24. They begin again at 1 after 20 blocks. */
const HOUSES_PER_BLOCK = 24;
const NUMBERED_BLOCKS = 20;

/** The address of a position, on the nearest road or avenue: "滨江街道和平路36号" */
export function addressAt(position: Position) {
  const [east, south] = pointOf(position);
  const [road, avenue] = [Math.round(south), Math.round(east)];
  const isRoadNearer = Math.abs(south - streetAt(road)) <= Math.abs(east - streetAt(avenue));
  const along = isRoadNearer ? east : south;
  const houses = HOUSES_PER_BLOCK * NUMBERED_BLOCKS;
  // `along` is negative west or north of the middle; adding `houses` makes the remainder positive.
  const number = 1 + (((Math.round(along * HOUSES_PER_BLOCK) % houses) + houses) % houses);
  return `${DISTRICT}${isRoadNearer ? roadName(road) : avenueName(avenue)}${number}号`;
}

/**
 * The position of an address like "和平路36号"; undefined if there is no such street or number. The same address exists
 * again far away, so the one closest to `near` is taken.
 */
export function findAddress(address: string, near?: Position): Position | undefined {
  const [, street, number] = /^(.+?)(\d+)号?$/.exec(address) ?? [];
  const along = (Number(number) - 1) / HOUSES_PER_BLOCK;
  if (!street || !(along >= 0 && along < NUMBERED_BLOCKS)) return;
  // A district may stand before the name: "滨江街道和平路".
  const endsInStreet = (name: string) => {
    const [before, after] = [street.slice(0, -name.length), street.slice(-name.length)];
    return after === name && /(^|[市区县镇乡道 ])$/.test(before);
  };
  const [road, avenue] = [roads.findIndex(endsInStreet), avenues.findIndex(endsInStreet)];
  const [east, south] = near ? pointOf(near) : [0, 0];
  /** Of the values `first`, `first` ± `period`, `first` ± 2 `period`, … the one nearest to `target`. */
  const nearest = (first: number, period: number, target: number) =>
    first + period * Math.round((target - first) / period);
  if (road >= 0)
    return positionOf([nearest(along, NUMBERED_BLOCKS, east), streetAt(nearest(road, roads.length, south))]);
  if (avenue >= 0)
    return positionOf([
      streetAt(nearest(avenue, avenues.length, east)),
      nearest(along, NUMBERED_BLOCKS, south),
    ]);
}

/** What a place is used for. "care" are public services, such as health and police; "traffic" is public transport. */
export type Use = 'home' | 'park' | 'school' | 'shop' | 'care' | 'traffic';

/** Landmarks: name, use, and how many blocks east and south of the middle of the town each stands. */
const landmarkSeeds: [string, Use, number, number][] = [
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

export const landmarks = landmarkSeeds.map(([name, use, east, south]) => {
  // In the middle of the block.
  const position = positionOf([east + 0.5, south + 0.5]);
  return { name, use, address: addressAt(position) + name, ...position };
});
