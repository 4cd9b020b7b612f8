import {
  avenueName,
  chance,
  fromMap,
  onMap,
  RIVER,
  RIVERS_APART,
  roadName,
  streetAt,
  type Point,
  type Use,
} from './town';

const TILE_SIZE = 256;

const colours = { land: '#e9edf3', park: '#dcf1e1', water: '#c9dffb', house: '#dbe2eb', edge: '#d3dae5' };
const marks: Record<Use, string> = {
  home: '#555b68',
  park: '#0e7a43',
  school: '#2860e8',
  shop: '#b35c00',
  care: '#c9302c',
  traffic: '#6040c0',
};

const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at);

/** How often a line's number can be halved: the more often, the bigger the street. */
const rank = (line: number) => (line === 0 ? 9 : Math.min(9, 31 - Math.clz32(line & -line)));

export interface NamedPlace {
  name: string;
  use: Use;
  at: Point;
}

/** A tile of the map, as SVG. What lies just outside is drawn as well, so that neighbouring tiles fit together. */
export function drawTile(zoom: number, column: number, row: number, places: NamedPlace[]) {
  const scale = 2 ** (zoom - 16);
  const toPixels = (point: Point) => {
    const [x, y] = onMap(point);
    return [x * scale - column * TILE_SIZE, y * scale - row * TILE_SIZE] as Point;
  };
  const pathPoint = (point: Point) =>
    toPixels(point)
      .map((value) => value.toFixed(1))
      .join(' ');
  const line = (...points: Point[]) => `M${points.map(pathPoint).join('L')}`;

  // Below zoom 16 only every second, fourth, … street is drawn.
  const step = 2 ** Math.max(0, 16 - zoom);
  const corners = [0, TILE_SIZE].flatMap((x) =>
    [0, TILE_SIZE].map((y) => fromMap([(column * TILE_SIZE + x) / scale, (row * TILE_SIZE + y) / scale])),
  );
  /** The grid lines of an axis that cross this tile, counted in steps of `size`. */
  const visibleLines = (axis: 0 | 1, size: number) => {
    const ends = corners.map((corner) => corner[axis]);
    return range(Math.floor(Math.min(...ends) / size) - 1, Math.ceil(Math.max(...ends) / size) + 1);
  };
  const [easts, souths] = [visibleLines(0, step), visibleLines(1, step)];

  const isRiver = (south: number) => (south - RIVER) % RIVERS_APART === 0;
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
  for (const i of visibleLines(0, plot))
    for (const j of visibleLines(1, plot)) {
      const [east, south] = [i * plot, j * plot];
      const landmark = places.find(({ at }) => Math.floor(at[0]) === east && Math.floor(at[1]) === south);
      if (plot === 1 && isRiver(south)) parks.push(block(east, south, 1));
      else if (landmark ? landmark.use === 'park' : chance(east, south, plot) < 0.07)
        parks.push(block(east, south, plot));
      else if (zoom >= 16) houses.push(...estate(east, south));
    }

  /** Rows of houses, as they stand in an estate. */
  function estate(east: number, south: number) {
    const [left, top] = [streetAt(east), streetAt(south)];
    const [width, height] = [streetAt(east + 1) - left, streetAt(south + 1) - top];
    const columns = 2 + Math.floor(chance(east, south, 5) * 2);
    const rows = 3 + Math.floor(chance(east, south, 6) * 2);
    return range(0, columns * rows - 1).flatMap((number) => {
      if (chance(east, south, number, 8) < 0.15) return [];
      const at = (x: number, y: number): Point => [
        left + width * (0.13 + (0.74 * ((number % columns) + x)) / columns),
        top + height * (0.13 + (0.74 * (Math.floor(number / columns) + y)) / rows),
      ];
      return `${line(at(0.08, 0.2), at(0.92, 0.2), at(0.92, 0.72), at(0.08, 0.72))}Z`;
    });
  }

  const riverDistance = RIVERS_APART * 2 ** Math.max(0, 11 - zoom);
  const riverAt = (edge: number) => (edge * step - RIVER) / riverDistance;
  const rivers = range(Math.ceil(riverAt(souths[0]!)), Math.floor(riverAt(souths.at(-1)! + 1)))
    .map((count) => RIVER + count * riverDistance)
    .map((south) => {
      const middle = (streetAt(south) + streetAt(south + 1)) / 2;
      return line(
        ...easts.flatMap((east): Point[] => [0, 0.5].map((half) => [(east + half) * step, middle])),
      );
    });

  const streets = [0, 1, 2].map(() => [] as string[]);
  const names: string[] = [];
  /** Zoom levels above 16: streets get wider, and show more names. */
  const zoomSteps = Math.max(0, zoom - 16);
  // Streets are drawn from crossing to crossing, first those that run east, then those that run south.
  for (const [lines, crossings, down] of [
    [souths, easts, false],
    [easts, souths, true],
  ] as const)
    for (const index of lines) {
      const at = streetAt(index * step);
      // 0 for lanes, 1 for streets, 2 for main streets.
      const big = Math.min(2, rank(index));
      const point = (along: number): Point => (down ? [at, along] : [along, at]);
      for (const crossing of crossings) {
        const [from, to] = [streetAt(crossing * step), streetAt((crossing + 1) * step)];
        const bridge = down && step === 1 && isRiver(crossing);
        if (!big && (bridge || chance(index * step, crossing * step, down ? 1 : 2) < 0.25)) continue;
        streets[big]!.push(line(point(from), point((from + to) / 2), point(to)));
        if (zoom < 14 || (!big && !zoomSteps)) continue;
        // One name for every 256 pixels, between two crossings.
        for (const part of range(0, Math.max(1, 2 ** (zoomSteps - 1)) - 1)) {
          if (!zoomSteps && (crossing + index) % 2) continue;
          const along = from + ((to - from) * (part + 0.5)) / Math.max(1, 2 ** (zoomSteps - 1));
          names.push(streetLabel((down ? avenueName : roadName)(index * step), point(along), down));
        }
      }
    }

  function streetLabel(name: string, at: Point, down: boolean) {
    const [x, y] = toPixels(at);
    const [nextX, nextY] = toPixels(down ? [at[0], at[1] + 0.1] : [at[0] + 0.1, at[1]]);
    const angle = (Math.atan2(nextY - y, nextX - x) * 180) / Math.PI;
    const turn = `transform="translate(${x.toFixed(1)} ${y.toFixed(1)}) rotate(${(down ? angle - 90 : angle).toFixed(1)})"`;
    if (!down) return `<text ${turn} y="4">${name}</text>`;
    const letters = [...name].map(
      (letter, index) => `<tspan x="0" y="${(index - name.length / 2) * 13 + 11}">${letter}</tspan>`,
    );
    return `<text ${turn}>${letters.join('')}</text>`;
  }

  const labels = places
    .filter(({ use }) => zoom >= (use === 'home' || use === 'park' ? 15 : 16))
    .map(({ name, use, at }) => {
      const [x, y] = toPixels(at).map(Math.round) as Point;
      // Labels that begin more than 100 pixels outside don't reach into this tile.
      if (Math.max(Math.abs(x - 128), Math.abs(y - 128)) > 230) return '';
      return `<g fill="${marks[use]}"><circle cx="${x}" cy="${y}" r="4"/><text x="${x}" y="${y + 17}">${name}</text></g>`;
    });

  const widths = [5, 8, 12].map((width) => width * 1.45 ** zoomSteps);
  const draw = (paths: string[], look: string) =>
    paths.length ? `<path d="${paths.join('')}" ${look}/>` : '';
  const stroke = (width: number, colour: string) =>
    `fill="none" stroke="${colour}" stroke-width="${width.toFixed(1)}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${TILE_SIZE}" height="${TILE_SIZE}" stroke-linecap="round" stroke-linejoin="round">
<rect width="${TILE_SIZE}" height="${TILE_SIZE}" fill="${colours.land}"/>
${draw(parks, `fill="${colours.park}"`)}
${draw(houses, `fill="${colours.house}"`)}
${draw(rivers, stroke(Math.max(4, 70 * scale), colours.water))}
${streets.map((paths, big) => draw(paths, stroke(widths[big]! + 2, big === 2 ? '#f0dcae' : colours.edge))).join('')}
${streets.map((paths, big) => draw(paths, stroke(widths[big]!, big === 2 ? '#fff1cf' : '#fff'))).join('')}
<g font-family="sans-serif" font-size="11" text-anchor="middle" fill="#6b7080" stroke="#fff" stroke-width="3" paint-order="stroke">
${names.join('')}${labels.join('')}</g></svg>`;
}
