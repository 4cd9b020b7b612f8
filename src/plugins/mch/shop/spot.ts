/** The place of a floating button: its upper left corner, in pixels. */
export interface Spot {
  x: number;
  y: number;
}

/** The place nearest to `x`, `y` at which a square button of `size` lies completely within the area. */
export const keepWithin = ({ x, y }: Spot, size: number, area: { width: number; height: number }): Spot => ({
  x: Math.max(0, Math.min(x, area.width - size)),
  y: Math.max(0, Math.min(y, area.height - size)),
});
