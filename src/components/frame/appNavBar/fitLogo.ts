/** The space for the logo, in layout units. */
const MAX_WIDTH = 100;
const MAX_HEIGHT = 54;

/** The size at which a picture fits into the space for the logo. Small pictures keep their size. */
export function fitLogo(width: number, height: number): [width: number, height: number] {
  const scale = Math.min(MAX_WIDTH / width, MAX_HEIGHT / height, 1);
  return [width * scale, height * scale];
}
