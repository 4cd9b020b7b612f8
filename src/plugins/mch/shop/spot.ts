export interface Spot {
  x: number;
  y: number;
}

/** The nearest place at which a square of this size lies in a window whole. */
export const inside = ({ x, y }: Spot, size: number, window: { width: number; height: number }): Spot => ({
  x: Math.max(0, Math.min(x, window.width - size)),
  y: Math.max(0, Math.min(y, window.height - size)),
});
