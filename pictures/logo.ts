import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Resvg } from '@resvg/resvg-js';
import type { Drawing } from './compose';

const file = 'public/icon.svg';
const parse = (text: string) => new Resvg(text, { font: { loadSystemFonts: false } });

const source = readFileSync(join(import.meta.dirname, '..', file), 'utf8');

/**
 * The logo with all shapes as paths, after the definitions that they use: Resvg converts the file, whichever program
 * has written it. Empty if it contains text or photos.
 */
const plain = /<(text|image)\b/.test(source) ? '' : parse(source).toString();
const [, box, defs, whole = ''] =
  /(viewBox="[^"]*").*?(<defs\/>|<defs>.*<\/defs>)(.*)<\/svg>/s.exec(plain) ?? [];
const [ground = ''] = /<path[^>]*>/.exec(whole) ?? [];
const sign = whole.replace(ground, '');

/** The colour in the middle of the logo if only `shapes` are drawn; false if it is transparent there. */
function middleColour(shapes: string) {
  const { width, height, pixels } = parse(plain.replace(whole, shapes)).render();
  // Each pixel has four bytes: red, green, blue and opacity.
  const middle = 4 * (Math.floor(height / 2) * width + Math.floor(width / 2));
  return pixels[middle + 3] === 255 && `rgb(${[...pixels.subarray(middle, middle + 3)]})`;
}
// The colour of the ground, without the sign on it. The groups (`<g>`) stay, as they can move the ground.
const colour =
  sign.includes('<path') &&
  middleColour(whole.replace(/<path[^>]*>/g, (path) => (path === ground ? path : '')));
if (!colour)
  throw new Error(
    `${file} needs a ground, drawn first, and a sign on it: both as shapes, not as text or photos`,
  );

/**
 * Draws shapes of the logo in the middle of a square. `part` is the shapes' share of the square's width, `behind` the
 * colour of the square.
 */
function inMiddle(body: string, size: number, part: number, behind = 'none'): Drawing {
  const [start, side] = [(size * (1 - part)) / 2, size * part];
  return {
    width: size,
    height: size,
    // The coloured rectangle is larger than the picture, so that its edges never show.
    body: `<rect x="-1" y="-1" width="${size + 2}" height="${size + 2}" fill="${behind}"/>
      <svg x="${start}" y="${start}" width="${side}" height="${side}" ${box} overflow="visible">${defs}${body}</svg>`,
  };
}

/** The logo as the app itself shows it. */
export const logo = inMiddle(whole, 160, 1);

const ios = 'ios/App/App/Assets.xcassets';

/** Icons and start screens of the phone apps, by file; sizes are in pixels. */
export const phonePictures: Record<string, Drawing> = {
  [`${ios}/AppIcon.appiconset/AppIcon-512@2x`]: inMiddle(whole, 1024, 1, colour),
  [`${ios}/Splash.imageset/splash`]: inMiddle(sign, 1366, 0.2, colour),
  // Android crops this picture to its inner two thirds, for the icon and for the start screen.
  'android/app/src/main/res/drawable-xxxhdpi/ic_launcher_foreground': inMiddle(sign, 1152, 0.62),
};
