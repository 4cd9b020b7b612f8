/*
 * Turns a line of text into SVG shapes, placed at `x` and `y`.
 */
import { fontOf, outline } from '../server/mall/posters/outline';

/** A line of our own words. */
export function words(text: string, y: number, size: number, weight: number, colour = '#FFFFFF', x = 36) {
  const missing = [...text].find((letter) => !fontOf(letter));
  // Stops at the first letter without a font instead of drawing an incomplete line.
  if (missing) throw new Error(`No letter "${missing}"`);
  return `<g transform="translate(${x} ${y})" fill="${colour}">${outline(text, size, weight).body}</g>`;
}
