/** The space for the logo, in layout units. */
const MAX_WIDTH = 100;
const MAX_HEIGHT = 54;

/**
 * The size in layout units at which a picture fits into the space for the logo. `width` and `height` are its pixels.
 * Small pictures aren't enlarged: each pixel becomes one unit.
 */
export function fitLogo(width: number, height: number): [width: number, height: number] {
  const scale = Math.min(MAX_WIDTH / width, MAX_HEIGHT / height, 1);
  return [width * scale, height * scale];
}
