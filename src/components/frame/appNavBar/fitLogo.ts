const WIDTH = 100;
const HEIGHT = 54;

/** Shrinks a picture into the logo's place, in layout units; a small one keeps its size. */
export function fitLogo(width: number, height: number): [width: number, height: number] {
  const scale = Math.min(WIDTH / width, HEIGHT / height, 1);
  return [width * scale, height * scale];
}
