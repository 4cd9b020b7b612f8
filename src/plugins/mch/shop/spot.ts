/** The place of a floating button: its upper left corner, in pixels. */
export interface Spot {
  x: number;
  y: number;
}

/** The place nearest to `x`, `y` at which a square of `size` lies completely within the window. */
export const inside = ({ x, y }: Spot, size: number, window: { width: number; height: number }): Spot => ({
  x: Math.max(0, Math.min(x, window.width - size)),
  y: Math.max(0, Math.min(y, window.height - size)),
});
