import { createHash, randomUUID } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { settings } from '../../base/settings';
import type { Poster } from '@/resources/mall/posters/poster';
import type { PosterDrawing } from '@/resources/mall/posters/posterDrawing';

/** Shown with all other pictures that the servers keep. */
const folder = join(settings.dataDir, 'uploads/posters');
mkdirSync(folder, { recursive: true });

/** One after the other: drawing takes the whole processor, which others need too. */
let drawing: Promise<unknown> = Promise.resolve();
function inTurn<T>(draw: () => Promise<T>) {
  const done = drawing.then(draw);
  drawing = done.catch(() => {});
  return done;
}

/** A poster, whatever it is for. It is drawn once: what says the same and looks the same is the same picture. */
export async function posterOf(root: string, drawing: PosterDrawing): Promise<Poster> {
  const looks = drawing<unknown>({
    draw: (...element) => element,
    write: (line) => line,
    picture: (path) => path,
  });
  const name = createHash('sha256').update(JSON.stringify(looks)).digest('hex');
  const file = join(folder, `${name}.png`);
  if (!existsSync(file))
    await inTurn(async () => {
      if (existsSync(file)) return;
      // All letters come along: only who draws needs them.
      const { drawPoster } = await import('./draw');
      const half = `${file}.${randomUUID()}`;
      await writeFile(half, await drawPoster(drawing));
      await rename(half, file);
    });
  const address = `${root}/uploads/posters/${name}.png`;
  return { pic_url: address, detail: { page_url: address } };
}
