/** Films the goods that have a video: `npx tsx pictures/film.ts`. Each time the files are a little different. */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { Resvg } from '@resvg/resvg-js';
import { display, svg, type Placed } from './compose';
import { stillLifeOf } from './mall';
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
      const image = new Resvg(svg(display(standing, ground, SIZE))).render().asPng();
      return `data:image/png;base64,${image.toString('base64')}`;
    });
  });
}

const browser = await chromium.launch({ executablePath: findBrowser() });
const page = await browser.newPage();
for (const { video, pictures } of catalogue.flatMap(([, goods]) => goods)) {
  if (!video) continue;
  const film = await page.evaluate(
    async ([frames, size, speed]) => {
      const images = await Promise.all(
        frames.map(async (src) => createImageBitmap(await (await fetch(src)).blob())),
      );
      const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size });
      const brush = canvas.getContext('2d')!;
      const recorder = new MediaRecorder(canvas.captureStream(speed), {
        ...{ mimeType: 'video/mp4;codecs=avc1.42E01E', videoBitsPerSecond: 400_000 },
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
    [framesOf(pictures), SIZE, FRAMES_A_SECOND] as const,
  );
  writeFileSync(join(import.meta.dirname, `../public/images/mall/goods/${video}.mp4`), Buffer.from(film));
}
await browser.close();
