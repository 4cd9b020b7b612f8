/**
 * Films what has a video, or only what has a word in its path: `npx tsx pictures/film.ts market`. Each time the files
 * are a little different.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { chromium } from '@playwright/test';
import { Resvg } from '@resvg/resvg-js';
import { display, svg, type Drawing, type Placed } from './compose';
import { stillLifeOf } from './mall';
import { market } from './quickShare';
// @ts-expect-error -- it has no types
import { findBrowser } from '../scripts/browser.mjs';
import { catalogue } from '../server/mall/seeds/catalogue';

const SIZE = 480;
const FRAMES_A_SECOND = 25;
/** How many frames a picture stays. */
const STAY = 32;

/** Grows from 0 to 1, and a little over it on the way. */
function pop(share: number) {
  const left = Math.min(1, Math.max(0, share)) - 1;
  return 1 + 2.7 * left ** 3 + 1.7 * left ** 2;
}

/** The pictures one after the other on one ground; their things come and go, but the first frame is complete. */
function framesOf(pictures: string[]) {
  const [, ground] = stillLifeOf(pictures[0]!);
  return pictures.flatMap((name, scene) => {
    const [things] = stillLifeOf(name);
    return Array.from({ length: STAY }, (_, frame) => {
      const grown = (at: number) => {
        const coming = scene ? pop((frame - at * 3) / 9) : 1;
        const going = scene < pictures.length - 1 ? Math.min(1, (STAY - frame) / 4) : 1;
        return coming * going;
      };
      const standing = things
        .map(([thing, x, y, share], at): Placed => [thing, x, y, share * grown(at)])
        .filter(([, , , share]) => share > 0.01);
      return display(standing, ground, SIZE);
    });
  });
}

/** The stall is full, is sold out one by one, and fills again. */
const marketDay = () =>
  Array.from({ length: 4 * STAY }, (_, frame) =>
    market((at) => {
      const [sold, filled] = [STAY + at * 5, 2.4 * STAY + at * 7];
      return frame < filled ? Math.min(1, Math.max(0, (sold + 5 - frame) / 5)) : pop((frame - filled) / 9);
    }),
  );

const films: [path: string, frames: () => Drawing[]][] = [
  ...catalogue
    .flatMap(([, goods]) => goods)
    .flatMap(({ video, pictures }): typeof films =>
      video ? [[`goods/${video}`, () => framesOf(pictures)]] : [],
    ),
  ['material/market', marketDay],
  ['shops/rice', () => framesOf(['rice', 'rice-bowl'])],
  ['shops/porridge', () => framesOf(['beans', 'beans-porridge'])],
];

const pictureOf = (drawing: Drawing) =>
  `data:image/png;base64,${new Resvg(svg(drawing)).render().asPng().toString('base64')}`;
const [only = ''] = process.argv.slice(2);

const browser = await chromium.launch({ executablePath: findBrowser() });
const page = await browser.newPage();
for (const [path, frames] of films) {
  if (!path.includes(only)) continue;
  const film = await page.evaluate(
    async ([frames, speed]) => {
      const images = await Promise.all(
        frames.map(async (src) => createImageBitmap(await (await fetch(src)).blob())),
      );
      const { width, height } = images[0]!;
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      const brush = canvas.getContext('2d')!;
      const recorder = new MediaRecorder(canvas.captureStream(speed), {
        mimeType: 'video/mp4;codecs=avc1.42E01E',
        videoBitsPerSecond: 400_000,
      });
      const parts: Blob[] = [];
      recorder.ondataavailable = ({ data }) => parts.push(data);
      const stopped = new Promise((resolve) => (recorder.onstop = resolve));
      brush.drawImage(images[0]!, 0, 0);
      recorder.start();
      for (const image of images) {
        brush.drawImage(image, 0, 0);
        await new Promise((resolve) => setTimeout(resolve, 1000 / speed));
      }
      recorder.stop();
      await stopped;
      return [...new Uint8Array(await new Blob(parts).arrayBuffer())];
    },
    [frames().map(pictureOf), FRAMES_A_SECOND] as const,
  );
  const file = join(import.meta.dirname, `../server/images/mall/${path}.mp4`);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, Buffer.from(film));
}
await browser.close();
