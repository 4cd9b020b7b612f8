import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Resvg } from '@resvg/resvg-js';
import type { Drawing } from './compose';

const file = 'public/icon.svg';
const read = (text: string) => new Resvg(text, { font: { loadSystemFonts: false } });

const source = readFileSync(join(import.meta.dirname, '..', file), 'utf8');

/** Whatever program has written the file: here it is plain paths, behind what they refer to. */
const plain = /<(text|image)\b/.test(source) ? '' : read(source).toString();
const [, box, defs, whole = ''] =
  /(viewBox="[^"]*").*?(<defs\/>|<defs>.*<\/defs>)(.*)<\/svg>/s.exec(plain) ?? [];
const [ground = ''] = /<path[^>]*>/.exec(whole) ?? [];
const sign = whole.replace(ground, '');

/** What the ground has in its middle. */
function colourOf(bare: string) {
  const { width, height, pixels } = read(plain.replace(whole, bare)).render();
  const at = 4 * (Math.floor(height / 2) * width + Math.floor(width / 2));
  return pixels[at + 3] === 255 && `rgb(${[...pixels.subarray(at, at + 3)]})`;
}
const colour =
  sign.includes('<path') && colourOf(whole.replace(/<path[^>]*>/g, (path) => (path === ground ? path : '')));
if (!colour)
  throw new Error(
    `${file} needs a ground, drawn first, and a sign on it: both as shapes, not as text or photos`,
  );

/** In the middle of a picture, of which it takes so much. */
function inMiddle(body: string, size: number, part: number, behind = 'none'): Drawing {
  const [at, wide] = [(size * (1 - part)) / 2, size * part];
  return {
    width: size,
    height: size,
    body: `<rect x="-1" y="-1" width="${size + 2}" height="${size + 2}" fill="${behind}"/>
      <svg x="${at}" y="${at}" width="${wide}" height="${wide}" ${box} overflow="visible">${defs}${body}</svg>`,
  };
}

/** As the app shows it. */
export const logo = inMiddle(whole, 160, 1);

const ios = 'ios/App/App/Assets.xcassets';

/** What phones show of the app before it runs, by file, in pixels. */
export const phonePictures: Record<string, Drawing> = {
  [`${ios}/AppIcon.appiconset/AppIcon-512@2x`]: inMiddle(whole, 1024, 1, colour),
  [`${ios}/Splash.imageset/splash`]: inMiddle(sign, 1366, 0.2, colour),
  // Launchers cut a third off all around, and the start screen as well.
  'android/app/src/main/res/drawable-xxxhdpi/ic_launcher_foreground': inMiddle(sign, 1152, 0.62),
};
