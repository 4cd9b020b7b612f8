import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { Resvg } from '@resvg/resvg-js';
import UPNG from 'upng-js';
import { appPictures } from './app';
import { svg, type Drawing } from './compose';
import { phonePictures } from './logo';
import { mallPictures } from './mall';
import { sortingPictures } from './sorting';

/** Reduces a PNG to 256 colours, unless `allColours`: a third of the size, without a visible difference. */
function compact(png: Buffer, allColours = false) {
  const image = UPNG.decode(new Uint8Array(png).buffer);
  // 0: no limit.
  const maxColours = allColours ? 0 : 256;
  return Buffer.from(UPNG.encode(UPNG.toRGBA8(image), image.width, image.height, maxColours));
}

/** Removes the chunk `tRNS`, which allows transparent colours: Apple's store refuses icons that have it. */
function removeTransparency(png: Buffer) {
  // A chunk has 4 bytes with the length of its data, 4 with its name, the data, and 4 with a checksum.
  const start = png.indexOf('tRNS') - 4;
  if (start < 0) return png;
  const end = start + 12 + png.readUInt32BE(start);
  return Buffer.concat([png.subarray(0, start), png.subarray(end)]);
}

/** Pixels per layout unit on the sharpest phones (1170 px wide). */
const density = 1.56;
const root = join(import.meta.dirname, '..');

/** `npm run pictures -- TEXT` only draws pictures with this text in their paths. */
const [pathFilter = ''] = process.argv.slice(2);

function draw(path: string, drawing: Drawing, zoom: number) {
  if (!path.includes(pathFilter)) return;
  // The guide's pictures are the first that a new user loads: SVGs are smaller.
  if (path.endsWith('.svg')) return writeFileSync(join(root, path), svg(drawing));
  const file = join(root, `${path}.png`);
  const image = new Resvg(svg(drawing), {
    fitTo: { mode: 'zoom', value: zoom },
    font: { loadSystemFonts: false },
  });
  mkdirSync(dirname(file), { recursive: true });
  const png = compact(image.render().asPng(), drawing.allColours);
  writeFileSync(file, path.includes('AppIcon') ? removeTransparency(png) : png);
}

for (const [path, drawing] of Object.entries(phonePictures)) draw(path, drawing, 1);
for (const [path, drawing] of Object.entries({ ...appPictures, ...sortingPictures, ...mallPictures }))
  draw(`${path.startsWith('images/') ? 'server' : 'public'}/${path}`, drawing, density);
