import {
  avenueName,
  chance,
  fromMap,
  onMap,
  RIVER,
  RIVERS_APART,
  roadName,
  streetAt,
  type Pixel,
  type Point,
  type Use,
} from './town';

/** The width and height of a tile in pixels. */
const TILE_SIZE = 256;

const colours = { land: '#e9edf3', park: '#dcf1e1', water: '#c9dffb', house: '#dbe2eb', edge: '#d3dae5' };
/** The colours of labels, by what the place is used for. */
const labelColours: Record<Use, string> = {
  home: '#555b68',
  park: '#0e7a43',
  school: '#2860e8',
  shop: '#b35c00',
  care: '#c9302c',
  traffic: '#6040c0',
};

/** The whole numbers from `from` to `to`, both included. */
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index);

/** The size of a street by its index. 0: a lane. 1: a street. 2: a main street, which is every fourth. */
const streetSize = (index: number) => (index % 4 === 0 ? 2 : index % 2 === 0 ? 1 : 0);

/** The number of zoom levels above 16: with each, streets get wider, and show more names. */
const stepsAbove16 = (zoom: number) => Math.max(0, zoom - 16);

/** A place with a label on the map. */
export interface NamedPlace {
  name: string;
  use: Use;
  /** Its point of the grid, in blocks from the middle of the town. */
  at: Point;
}

/**
 * What the functions below need to draw a tile. `column` and `row` count the tiles at this zoom from the north-west
 * corner of the world map.
 *
 * Points are in blocks of the town's grid, until `toPixels` converts them. Streets lie a little beside the lines of
 * this grid: `streetAt` answers the position of the street on a line. `chance` answers a random number from 0 to 1,
 * always the same for the same arguments, so that all tiles show the same town.
 */
function tileAt(zoom: number, column: number, row: number) {
  // `onMap` and `fromMap` use the pixels of zoom 16.
  const scale = 2 ** (zoom - 16);
  /** The pixel in this tile at which a point is drawn. */
  const toPixels = (point: Point) => {
    const [x, y] = onMap(point);
    return [x * scale - column * TILE_SIZE, y * scale - row * TILE_SIZE] as Pixel;
  };
  const pathPoint = (point: Point) =>
    toPixels(point)
      .map((value) => value.toFixed(1))
      .join(' ');
  /** The SVG path of a line through these points. */
  const line = (...points: Point[]) => `M${points.map(pathPoint).join('L')}`;

  /** Below zoom 16 only every second, fourth, … street is drawn. */
  const step = 2 ** Math.max(0, 16 - zoom);
  const corners = [0, TILE_SIZE].flatMap((x) =>
    [0, TILE_SIZE].map((y) => fromMap([(column * TILE_SIZE + x) / scale, (row * TILE_SIZE + y) / scale])),
  );
  /**
   * The grid lines that cross this tile, counted in steps of `size`. Axis 0 counts to the east, axis 1 to the south.
   */
  const visibleLines = (axis: 0 | 1, size: number) => {
    const ends = corners.map((corner) => corner[axis]);
    return range(Math.floor(Math.min(...ends) / size) - 1, Math.ceil(Math.max(...ends) / size) + 1);
  };
  const [easts, souths] = [visibleLines(0, step), visibleLines(1, step)];
  return { zoom, scale, step, toPixels, line, visibleLines, easts, souths };
}
type Tile = ReturnType<typeof tileAt>;

const isRiver = (south: number) => (south - RIVER) % RIVERS_APART === 0;

/** The outlines of the parks in a tile, and of the houses in all other blocks. */
function parksAndHouses({ zoom, line, visibleLines }: Tile, places: NamedPlace[]) {
  /**
   * The outline of a square of streets. Its points in the middle let the upper and lower side follow the bent streets.
   */
  const block = (east: number, south: number, size: number) => {
    const [left, right] = [streetAt(east), streetAt(east + size)];
    const [top, bottom] = [streetAt(south), streetAt(south + size)];
    const middle = (left + right) / 2;
    return `${line([left, top], [middle, top], [right, top], [right, bottom], [middle, bottom], [left, bottom])}Z`;
  };

  const parks: string[] = [];
  const houses: string[] = [];
  /** The width of one park or estate in blocks; far away only large ones are drawn. */
  const plot = 2 ** Math.max(0, 13 - zoom);
  for (const eastIndex of visibleLines(0, plot))
    for (const southIndex of visibleLines(1, plot)) {
      const [east, south] = [eastIndex * plot, southIndex * plot];
      const landmark = places.find(({ at }) => Math.floor(at[0]) === east && Math.floor(at[1]) === south);
      const hasGreenBanks = plot === 1 && isRiver(south);
      // Besides the parks among the landmarks, 7 % of the other plots are parks without a name.
      const isPark = landmark ? landmark.use === 'park' : chance(east, south, plot) < 0.07;
      if (hasGreenBanks || isPark) parks.push(block(east, south, plot));
      else if (zoom >= 16) houses.push(...housesIn(east, south, line));
    }
  return { parks, houses };
}

/** The outlines of the houses in a block: two or three columns with three or four rows, and some gaps. */
function housesIn(east: number, south: number, line: Tile['line']) {
  const [left, top] = [streetAt(east), streetAt(south)];
  const [width, height] = [streetAt(east + 1) - left, streetAt(south + 1) - top];
  // The last argument of `chance` only makes its results differ.
  const columns = 2 + Math.floor(chance(east, south, 5) * 2);
  const rows = 3 + Math.floor(chance(east, south, 6) * 2);
  return range(0, columns * rows - 1).flatMap((number) => {
    if (chance(east, south, number, 8) < 0.15) return [];
    /** A point of this house's plot; `x` and `y` go from 0 to 1. Around all plots, 13 % of the block stay free. */
    const plotPoint = (x: number, y: number): Point => [
      left + width * (0.13 + (0.74 * ((number % columns) + x)) / columns),
      top + height * (0.13 + (0.74 * (Math.floor(number / columns) + y)) / rows),
    ];
    const houseCorners = [
      plotPoint(0.08, 0.2),
      plotPoint(0.92, 0.2),
      plotPoint(0.92, 0.72),
      plotPoint(0.08, 0.72),
    ];
    return `${line(...houseCorners)}Z`;
  });
}

/** The paths of the rivers in a tile. */
function riversIn({ zoom, step, line, easts, souths }: Tile) {
  // Far away only every second, fourth, … river is drawn.
  const riverDistance = RIVERS_APART * 2 ** Math.max(0, 11 - zoom);
  /** The number of the river at a grid line, which is counted in steps of `step`. */
  const riverAt = (gridLine: number) => (gridLine * step - RIVER) / riverDistance;
  return range(Math.ceil(riverAt(souths[0]!)), Math.floor(riverAt(souths.at(-1)! + 1)))
    .map((count) => RIVER + count * riverDistance)
    .map((south) => {
      const middle = (streetAt(south) + streetAt(south + 1)) / 2;
      return line(
        ...easts.flatMap((east): Point[] => [0, 0.5].map((half) => [(east + half) * step, middle])),
      );
    });
}

/** The streets in a tile, by their size, and the labels with their names. */
function streetsIn({ zoom, step, toPixels, line, easts, souths }: Tile) {
  /** The paths of lanes (0), streets (1) and main streets (2). */
  const streets = [0, 1, 2].map(() => [] as string[]);
  const names: string[] = [];
  const zoomSteps = stepsAbove16(zoom);
  // One name for every 256 pixels. At zoom 16 and below a block has 128 pixels: there every second block has a name.
  const namesPerBlock = Math.max(1, 2 ** (zoomSteps - 1));
  // Streets are drawn from crossing to crossing, first those that run east, then those that run south.
  for (const [lines, crossings, runsSouth] of [
    [souths, easts, false],
    [easts, souths, true],
  ] as const)
    for (const index of lines) {
      const position = streetAt(index * step);
      // By the index among the drawn streets, so that maps of all zooms have lanes, streets and main streets.
      const size = streetSize(index);
      const isLane = size === 0;
      const point = (along: number): Point => (runsSouth ? [position, along] : [along, position]);
      for (const crossing of crossings) {
        const [from, to] = [streetAt(crossing * step), streetAt((crossing + 1) * step)];
        const needsBridge = runsSouth && step === 1 && isRiver(crossing);
        // Lanes have no bridges, and a quarter of their parts is missing, so that the town doesn't look like a grid.
        const isGap = needsBridge || chance(index * step, crossing * step, runsSouth ? 1 : 2) < 0.25;
        if (isLane && isGap) continue;
        streets[size]!.push(line(point(from), point((from + to) / 2), point(to)));
        // Far away there are no names, and those of lanes are only shown close up.
        if (zoom < 14 || (isLane && !zoomSteps)) continue;
        for (const part of range(0, namesPerBlock - 1)) {
          if (!zoomSteps && (crossing + index) % 2) continue;
          const along = from + ((to - from) * (part + 0.5)) / namesPerBlock;
          const name = (runsSouth ? avenueName : roadName)(index * step);
          names.push(streetLabel(name, point(along), runsSouth, toPixels));
        }
      }
    }
  return { streets, names };
}

/** A street's name, turned like the street. The letters of streets that run south stand below each other. */
function streetLabel(name: string, at: Point, runsSouth: boolean, toPixels: Tile['toPixels']) {
  const [x, y] = toPixels(at);
  const [nextX, nextY] = toPixels(runsSouth ? [at[0], at[1] + 0.1] : [at[0] + 0.1, at[1]]);
  const angle = (Math.atan2(nextY - y, nextX - x) * 180) / Math.PI;
  const turn = `transform="translate(${x.toFixed(1)} ${y.toFixed(1)}) rotate(${(runsSouth ? angle - 90 : angle).toFixed(1)})"`;
  if (!runsSouth) return `<text ${turn} y="4">${name}</text>`;
  const letters = [...name].map(
    (letter, index) => `<tspan x="0" y="${(index - name.length / 2) * 13 + 11}">${letter}</tspan>`,
  );
  return `<text ${turn}>${letters.join('')}</text>`;
}

/** The labels of the places in a tile, and of those just outside. */
const placeLabels = ({ zoom, toPixels }: Tile, places: NamedPlace[]) =>
  places
    // Communities and parks show their names from further away than other places.
    .filter(({ use }) => zoom >= (use === 'home' || use === 'park' ? 15 : 16))
    .map(({ name, use, at }) => {
      const [x, y] = toPixels(at).map(Math.round) as Pixel;
      // Labels of places more than 100 pixels outside don't reach into this tile, whose middle is at 128, 128.
      if (Math.max(Math.abs(x - 128), Math.abs(y - 128)) > 230) return '';
      return `<g fill="${labelColours[use]}"><circle cx="${x}" cy="${y}" r="4"/><text x="${x}" y="${y + 17}">${name}</text></g>`;
    });

/**
 * A tile of the map, as SVG; `tileAt` explains the parameters. Streets and labels just outside the tile are drawn as
 * well, so that neighbouring tiles fit together.
 */
export function drawTile(zoom: number, column: number, row: number, places: NamedPlace[]) {
  const tile = tileAt(zoom, column, row);
  const { parks, houses } = parksAndHouses(tile, places);
  const { streets, names } = streetsIn(tile);
  /** The widths of lanes, streets and main streets, in pixels. */
  const widths = [5, 8, 12].map((width) => width * 1.45 ** stepsAbove16(zoom));
  const draw = (paths: string[], attributes: string) =>
    paths.length ? `<path d="${paths.join('')}" ${attributes}/>` : '';
  const stroke = (width: number, colour: string) =>
    `fill="none" stroke="${colour}" stroke-width="${width.toFixed(1)}"`;
  // Each street is drawn twice: first wider, as its edge, then its surface. Main streets (2) are yellow.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${TILE_SIZE}" height="${TILE_SIZE}" stroke-linecap="round" stroke-linejoin="round">
<rect width="${TILE_SIZE}" height="${TILE_SIZE}" fill="${colours.land}"/>
${draw(parks, `fill="${colours.park}"`)}
${draw(houses, `fill="${colours.house}"`)}
${draw(riversIn(tile), stroke(Math.max(4, 70 * tile.scale), colours.water))}
${streets.map((paths, size) => draw(paths, stroke(widths[size]! + 2, size === 2 ? '#f0dcae' : colours.edge))).join('')}
${streets.map((paths, size) => draw(paths, stroke(widths[size]!, size === 2 ? '#fff1cf' : '#fff'))).join('')}
<g font-family="sans-serif" font-size="11" text-anchor="middle" fill="#6b7080" stroke="#fff" stroke-width="3" paint-order="stroke">
${names.join('')}${placeLabels(tile, places).join('')}</g></svg>`;
}
