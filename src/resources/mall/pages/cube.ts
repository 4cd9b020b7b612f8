/**
 * The position of a picture or link on a "cube", a grid of pictures on operators' pages: in percent, or in layout
 * units, of which a page is 750 wide.
 */
export interface Place {
  left?: number | string;
  top?: number | string;
  width?: number | string;
  height?: number | string;
}

/**
 * The arrangement of the pictures for each style of a cube, 1 to 8. It lists how many columns and rows each picture
 * covers in a grid of twelve columns and two rows.
 */
const layouts: Record<number, [columns: number, rows: number][]> = {
  1: [[12, 2]],
  2: Array(2).fill([6, 2]),
  3: [
    [6, 2],
    [6, 1],
    [6, 1],
  ],
  4: Array(4).fill([6, 1]),
  5: Array(3).fill([4, 2]),
  6: Array(4).fill([3, 2]),
  7: [
    [6, 2],
    [6, 1],
    [3, 1],
    [3, 1],
  ],
  8: [
    [6, 1],
    [6, 1],
    [4, 1],
    [4, 1],
    [4, 1],
  ],
};
/** The default height by style, in layout units, if it isn't 360. */
const heights: Record<number, number> = { 1: 286, 2: 170, 5: 216, 6: 156 };

/** The default height of a cube. */
export const defaultHeight = (style: number) => heights[style] ?? 360;

/** The cells for the pictures of a cube; for unknown styles a layout with enough cells. */
export const cellsFor = (style: number, pictureCount: number) =>
  layouts[style] ?? Object.values(layouts).find(({ length }) => length >= pictureCount) ?? layouts[8]!;

/** The number in a size such as 375 or "50%"; 0 if it is missing. */
const sizeOf = (side: number | string = 0) => parseFloat(String(side)) || 0;

/** The CSS of positions on a cube of this height. They are limited to the cube. */
export function positionStyles(places: Place[], cubeHeight: number) {
  const sizes = places.map(({ left, top, width, height }) => [left, top, width, height].map(sizeOf));
  // Values above 100 can't be percentages: they are layout units, on a page that is 750 wide.
  const fullSize = sizes.flat().some((size) => size > 100) ? [750, cubeHeight] : [100, 100];
  // Axis 0 is horizontal, 1 vertical.
  const percent = (size: number, axis: number) => Math.min(100, Math.max(0, (size / fullSize[axis]!) * 100));
  return sizes.map(([left, top, width, height]) => {
    const [x, y] = [percent(left!, 0), percent(top!, 1)];
    return {
      left: `${x}%`,
      top: `${y}%`,
      width: `${Math.min(percent(width!, 0), 100 - x)}%`,
      height: `${Math.min(percent(height!, 1), 100 - y)}%`,
    };
  });
}

/** The styles whose pictures always fill the grid. In the others the operator can position each picture. */
const STYLES_WITH_FIXED_GRID = [1, 2, 3, 4];
/** Whether the pictures are shown at their own positions, and not in the grid of the style. */
export const haveOwnPositions = (style: number, pictures: Place[]) =>
  !STYLES_WITH_FIXED_GRID.includes(style) &&
  pictures.every(({ width, height }) => sizeOf(width) && sizeOf(height));
