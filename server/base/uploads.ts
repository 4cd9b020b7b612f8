import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import { ownServer, Refusal } from './answer';
import { settings } from './settings';

const MAX_MB = 10;
const folder = join(settings.dataDir, 'uploads');
mkdirSync(folder, { recursive: true });

/** How pictures begin: a name or a declared type can lie. */
const beginnings = { jpg: /^\xff\xd8\xff/, png: /^\x89PNG\r\n/, gif: /^GIF8/, webp: /^RIFF.{4}WEBP/s };

/** A picture that somebody uploads; anything else is refused. */
export async function readPicture(file: unknown) {
  if (!(file instanceof File)) throw new Refusal('请选择图片');
  if (file.size > MAX_MB * 1024 * 1024) throw new Refusal(`图片不能超过${MAX_MB}MB`, 413);
  const bytes = Buffer.from(await file.arrayBuffer());
  const start = bytes.toString('latin1', 0, 12);
  const kind = Object.entries(beginnings).find(([, beginning]) => beginning.test(start))?.[0];
  if (!kind) throw new Refusal('只能上传图片');
  return { bytes, kind };
}

/** Keeps a picture that somebody uploads, and answers the path at which it shows. */
export async function keepPicture(file: unknown) {
  const { bytes, kind } = await readPicture(file);
  const name = `${randomUUID()}.${kind}`;
  await writeFile(join(folder, name), bytes);
  return `/uploads/${name}`;
}

/** Where a picture that was uploaded here shows, whatever server its address names; nothing for any other. */
export function uploadedPath(address: string) {
  const name = /^(?:https?:\/\/[^/]+)?\/uploads\/([\w-]+\.\w+)$/.exec(address)?.[1];
  return name && existsSync(join(folder, name)) ? `/uploads/${name}` : undefined;
}

ownServer.get(
  '/uploads/*',
  serveStatic({
    root: settings.dataDir,
    onFound: (_path, c) => c.header('Cache-Control', 'public, max-age=31536000, immutable'),
  }),
);
