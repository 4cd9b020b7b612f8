import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { serveStatic } from '@hono/node-server/serve-static';
import * as v from 'valibot';
import { answer, ownServer, Refusal } from './answer';
import { settings } from './settings';
import { file } from './shapes';
import { uploadPhoto, PICTURE_MB, SOUND_MB, VIDEO_MB } from '@/resources/base/upload';

const folder = join(settings.dataDir, 'uploads');
mkdirSync(folder, { recursive: true });

/**
 * The first bytes of each type of file, as its name and declared type can be wrong. A MOV is stored as MP4: all
 * browsers play it under that type.
 */
const beginnings = {
  jpg: /^\xff\xd8\xff/,
  png: /^\x89PNG\r\n/,
  gif: /^GIF8/,
  webp: /^RIFF.{4}WEBP/s,
  m4a: /^.{4}ftypM4A /s,
  mp3: /^(ID3|\xff[\xe2\xe3\xf2\xf3\xfa\xfb])/,
  mp4: /^.{4}ftyp(qt {2}|iso[m\d]|mp4\d|avc1|M4V |MSNV|XAVC|3gp\d)/s,
};
async function kindOf(file: File) {
  const start = Buffer.from(await file.slice(0, 12).arrayBuffer()).toString('latin1');
  return Object.entries(beginnings).find(([, beginning]) => beginning.test(start))?.[0];
}

/** Videos and sounds by their type: the word for them in messages, and their largest size. */
const mediaTypes: Record<string, [name: string, megabytes: number]> = {
  mp4: ['视频', VIDEO_MB],
  m4a: ['录音', SOUND_MB],
  mp3: ['录音', SOUND_MB],
};

const MAX_PIXELS = 50_000_000;

/** The number of a picture's pixels, read from the file's header: a small file can need gigabytes once it is drawn. */
function pixelsOf(bytes: Buffer, kind: string) {
  if (bytes.length < 24) return 0;
  if (kind === 'png') return bytes.readUInt32BE(16) * bytes.readUInt32BE(20);
  if (kind === 'gif') return bytes.readUInt16LE(6) * bytes.readUInt16LE(8);
  // A JPEG is a series of segments that begin with a marker and their length; the segment with one of these markers has
  // the size.
  for (let at = 2; kind === 'jpg' && at + 9 < bytes.length; at += 2 + bytes.readUInt16BE(at + 2))
    if (/^c[0-35-79-bd-f]$/.test(bytes[at + 1]!.toString(16)))
      return bytes.readUInt16BE(at + 5) * bytes.readUInt16BE(at + 7);
  return 0;
}

/** Reads an uploaded picture; any other file is refused. */
export async function readPicture(file: unknown) {
  if (!(file instanceof File)) throw new Refusal('请选择图片');
  if (file.size > PICTURE_MB * 1024 * 1024) throw new Refusal(`图片不能超过${PICTURE_MB}MB`, 413);
  const kind = await kindOf(file);
  if (!kind || kind in mediaTypes) throw new Refusal('只能上传图片');
  const bytes = Buffer.from(await file.arrayBuffer());
  if (pixelsOf(bytes, kind) > MAX_PIXELS) throw new Refusal('图片尺寸过大，请压缩后上传', 413);
  return { bytes, kind };
}

/** Stores an uploaded picture, and answers its path. */
export async function savePicture(file: unknown) {
  const { bytes, kind } = await readPicture(file);
  const name = `${randomUUID()}.${kind}`;
  await writeFile(join(folder, name), bytes);
  return `/uploads/${name}`;
}

answer(uploadPhoto, v.object({ file }), ({ asked }) => savePicture(asked.file));

/** Stores an uploaded picture, video or sound, and answers its path. */
export async function saveMedia(file: unknown) {
  const kind = file instanceof File && (await kindOf(file));
  if (!kind) throw new Refusal('只能上传图片、录音，或MP4、MOV格式的视频');
  if (!(kind in mediaTypes)) return savePicture(file);
  const [word, megabytes] = mediaTypes[kind]!;
  if (file.size > megabytes * 1024 * 1024) throw new Refusal(`${word}不能超过${megabytes}MB`, 413);
  const name = `${randomUUID()}.${kind}`;
  await writeFile(join(folder, name), file.stream());
  return `/uploads/${name}`;
}

/** The path of a file that was uploaded here, whatever server its address names; undefined for any other address. */
export function uploadedPath(address: string) {
  const name = /^(?:https?:\/\/[^/]+)?\/uploads\/([\w-]+\.\w+)$/.exec(address)?.[1];
  return name && existsSync(join(folder, name)) ? `/uploads/${name}` : undefined;
}

/** The path of an uploaded picture; undefined for anything else. */
export function uploadedPicturePath(address: string) {
  const path = uploadedPath(address);
  return path && !(path.split('.')[1]! in mediaTypes) ? path : undefined;
}

/** The path of a picture that these servers have, uploaded or made up with the records; undefined for anything else. */
export const pictureHere = (address: string) =>
  /^\/images(\/[\w-]+)+\.\w+$/.test(address) ? address : uploadedPicturePath(address);

/** The path of an uploaded sound; undefined for anything else. */
export const uploadedSoundPath = (address: string) => {
  const path = uploadedPath(address);
  return path && mediaTypes[path.split('.')[1]!]?.[0] === '录音' ? path : undefined;
};

ownServer.get(
  '/uploads/*',
  serveStatic({
    root: settings.dataDir,
    onFound: (_path, c) => c.header('Cache-Control', 'public, max-age=31536000, immutable'),
  }),
);

/** Pictures of the made-up records. */
ownServer.get(
  '/images/*',
  serveStatic({
    root: join(import.meta.dirname, '..'),
    onFound: (_path, c) => c.header('Cache-Control', 'public, max-age=3600'),
  }),
);
