import { createHash, randomUUID } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { settings } from '../../base/settings';
import type { Poster } from '@/resources/mall/posters/poster';
import type { PosterDrawing } from '@/resources/mall/posters/posterDrawing';

/** The folder of finished posters, which the server shows at `/uploads`. */
const folder = join(settings.dataDir, 'uploads/posters');
mkdirSync(folder, { recursive: true });

/** Draws one poster after another: drawing takes the whole processor, which other requests need, too. */
let drawing: Promise<unknown> = Promise.resolve();
function inTurn<T>(draw: () => Promise<T>) {
  const done = drawing.then(draw);
  drawing = done.catch(() => {});
  return done;
}

/** The address of a poster. It is only drawn once: posters with the same content share one file. */
export async function posterOf(root: string, drawing: PosterDrawing): Promise<Poster> {
  const content = drawing<unknown>({
    draw: (...element) => element,
    write: (line) => line,
    picture: (path) => path,
  });
  const name = createHash('sha256').update(JSON.stringify(content)).digest('hex');
  const file = join(folder, `${name}.png`);
  if (!existsSync(file))
    await inTurn(async () => {
      if (existsSync(file)) return;
      // This module loads all fonts, so it is only imported when a poster is drawn.
      const { drawPoster } = await import('./draw');
      const unfinished = `${file}.${randomUUID()}`;
      await writeFile(unfinished, await drawPoster(drawing));
      await rename(unfinished, file);
    });
  const address = `${root}/uploads/posters/${name}.png`;
  return { pic_url: address, detail: { page_url: address } };
}
