import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { Resvg } from '@resvg/resvg-js';
import UPNG from 'upng-js';
import { appPictures } from './app';
import { svg, type Drawing } from './compose';
import { phonePictures } from './logo';
import { mallPictures } from './mall';
import { sortingPictures } from './sorting';

/** As a PNG of 256 colours: a third of the size, and nobody sees the difference. */
function compact(png: Buffer, allColours = false) {
  const image = UPNG.decode(new Uint8Array(png).buffer);
  return Buffer.from(UPNG.encode(UPNG.toRGBA8(image), image.width, image.height, allColours ? 0 : 256));
}

/** Apple's store takes no icon that could be transparent: without this part, none of its colours is. */
function opaque(png: Buffer) {
  const at = png.indexOf('tRNS') - 4;
  if (at < 0) return png;
  return Buffer.concat([png.subarray(0, at), png.subarray(at + 12 + png.readUInt32BE(at))]);
}

/** Pixels per layout unit on the sharpest phones (1170 px wide). */
const density = 1.56;
const root = join(import.meta.dirname, '..');

/** Draws only what has this in its path. */
const [only = ''] = process.argv.slice(2);

function draw(path: string, drawing: Drawing, zoom: number) {
  if (!path.includes(only)) return;
  // The first pictures of all have to be small.
  if (path.endsWith('.svg')) return writeFileSync(join(root, path), svg(drawing));
  const file = join(root, `${path}.png`);
  const image = new Resvg(svg(drawing), {
    fitTo: { mode: 'zoom', value: zoom },
    font: { loadSystemFonts: false },
  });
  mkdirSync(dirname(file), { recursive: true });
  const png = compact(image.render().asPng(), drawing.allColours);
  writeFileSync(file, path.includes('AppIcon') ? opaque(png) : png);
}

for (const [path, drawing] of Object.entries(phonePictures)) draw(path, drawing, 1);
for (const [path, drawing] of Object.entries({ ...appPictures, ...sortingPictures, ...mallPictures }))
  draw(`${path.startsWith('images/') ? 'server' : 'public'}/${path}`, drawing, density);
