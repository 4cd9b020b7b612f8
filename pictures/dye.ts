import { Resvg } from '@resvg/resvg-js';

type Hsl = [hue: number, saturation: number, lightness: number];

function toHsl(colour: string): Hsl {
  const [r, g, b] = [1, 3, 5].map((start) => parseInt(colour.slice(start, start + 2), 16) / 255) as Hsl;
  const [most, least] = [Math.max(r, g, b), Math.min(r, g, b)];
  const [spread, lightness] = [most - least, (most + least) / 2];
  if (!spread) return [0, 0, lightness];
  // The colour wheel has six sections of 60 degrees.
  const section = most === r ? (g - b) / spread : most === g ? 2 + (b - r) / spread : 4 + (r - g) / spread;
  return [(section * 60 + 360) % 360, spread / (1 - Math.abs(2 * lightness - 1)), lightness];
}

/** The most frequent colour of a picture, without white, which is paper or light. */
function mainColour(body: string) {
  const image = new Resvg(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32">${body}</svg>`,
  ).render();
  const counts = new Map<string, number>();
  // Each pixel has four bytes: red, green, blue and opacity.
  for (let start = 0; start < image.pixels.length; start += 4) {
    if (image.pixels[start + 3] !== 255) continue;
    const colour = `#${image.pixels.subarray(start, start + 3).toString('hex')}`;
    counts.set(colour, (counts.get(colour) ?? 0) + 1);
  }
  counts.delete('#ffffff');
  return [...counts].sort(([, one], [, other]) => other - one)[0]![0];
}

const clamp = (share: number) => Math.min(1, Math.max(0, share));

/** Colours with a lower saturation count as grey. */
const MIN_SATURATION = 0.15;

/** Changes a picture's main colour with all its shades to `colour`; other colours stay. */
export function dye(body: string, colour: string) {
  const [hue, saturation, lightness] = toHsl(mainColour(body));
  const [newHue, newSaturation, newLightness] = toHsl(colour);
  return body.replace(/#[\da-f]{6}\b|#[\da-f]{3}\b/gi, (found) => {
    const long =
      found.length === 4 ? `#${[...found.slice(1)].map((digit) => digit + digit).join('')}` : found;
    const [h, s, l] = toHsl(long);
    const hueDistance = Math.abs(((h - hue + 540) % 360) - 180);
    // The shades of a grey are all greys; those of another colour have a similar hue.
    const isShade =
      saturation < MIN_SATURATION ? s <= MIN_SATURATION : s >= MIN_SATURATION && hueDistance <= 45;
    if (!isShade) return found;
    const shade = clamp(newLightness + (l - lightness) * 0.9);
    return `hsl(${Math.round(newHue)}, ${Math.round(newSaturation * 100)}%, ${Math.round(shade * 100)}%)`;
  });
}
