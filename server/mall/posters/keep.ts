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

/** Settles when the poster that was begun last is finished. */
let lastPoster: Promise<unknown> = Promise.resolve();
/** Draws one poster after another: drawing takes the whole processor, which other requests need, too. */
function inTurn<T>(draw: () => Promise<T>) {
  const done = lastPoster.then(draw);
  lastPoster = done.catch(() => {});
  return done;
}

/**
 * Answers the address of a poster, below the server's own address (`root`). Posters with the same content share one
 * file, which is drawn the first time.
 */
export async function posterOf(root: string, drawing: PosterDrawing): Promise<Poster> {
  // Lists the poster's elements instead of drawing them. The name of the file is a hash of this list.
  const content = drawing<unknown>({
    draw: (...element) => element,
    write: (line) => line,
    picture: (path) => path,
  });
  const name = createHash('sha256').update(JSON.stringify(content)).digest('hex');
  const file = join(folder, `${name}.png`);
  if (!existsSync(file))
    await inTurn(async () => {
      // Another request may have drawn it while this one waited.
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
