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
 * The first bytes of each type of file: a file's name and declared type can be wrong. A MOV is stored as MP4, as all
 * browsers play it under that type.
 */
const firstBytes = {
  jpg: /^\xff\xd8\xff/,
  png: /^\x89PNG\r\n/,
  gif: /^GIF8/,
  webp: /^RIFF.{4}WEBP/s,
  m4a: /^.{4}ftypM4A /s,
  mp3: /^(ID3|\xff[\xe2\xe3\xf2\xf3\xfa\xfb])/,
  mp4: /^.{4}ftyp(qt {2}|iso[m\d]|mp4\d|avc1|M4V |MSNV|XAVC|3gp\d)/s,
};
/** The file's type, one of `firstBytes`; undefined for any other file. */
async function fileTypeOf(file: File) {
  const header = Buffer.from(await file.slice(0, 12).arrayBuffer()).toString('latin1');
  return Object.entries(firstBytes).find(([, pattern]) => pattern.test(header))?.[0];
}

/** The types of videos and sounds, with their name in messages, and their largest size. */
const mediaTypes: Record<string, [name: string, megabytes: number]> = {
  mp4: ['视频', VIDEO_MB],
  m4a: ['录音', SOUND_MB],
  mp3: ['录音', SOUND_MB],
};

const MAX_PIXELS = 50_000_000;

/**
 * The number of a picture's pixels, read from the file's header: a small file can need gigabytes once it is drawn. The
 * number is 0 if it is unknown, as for a WebP.
 */
function pixelsOf(bytes: Buffer, fileType: string) {
  if (bytes.length < 24) return 0;
  // PNG and GIF have width and height at a fixed place.
  if (fileType === 'png') return bytes.readUInt32BE(16) * bytes.readUInt32BE(20);
  if (fileType === 'gif') return bytes.readUInt16LE(6) * bytes.readUInt16LE(8);
  if (fileType !== 'jpg') return 0;
  // A JPEG is a series of segments, each with a marker and its length at the start. One segment has width and height:
  // its marker is between C0 and CF, but not C4, C8 or CC.
  for (let start = 2; start + 9 < bytes.length; start += 2 + bytes.readUInt16BE(start + 2))
    if (/^c[0-35-79-bd-f]$/.test(bytes[start + 1]!.toString(16)))
      return bytes.readUInt16BE(start + 5) * bytes.readUInt16BE(start + 7);
  return 0;
}

/** Reads an uploaded picture; any other file is refused. */
export async function readPicture(file: unknown) {
  if (!(file instanceof File)) throw new Refusal('请选择图片');
  if (file.size > PICTURE_MB * 1024 * 1024) throw new Refusal(`图片不能超过${PICTURE_MB}MB`, 413);
  const fileType = await fileTypeOf(file);
  if (!fileType || fileType in mediaTypes) throw new Refusal('只能上传图片');
  const bytes = Buffer.from(await file.arrayBuffer());
  if (pixelsOf(bytes, fileType) > MAX_PIXELS) throw new Refusal('图片尺寸过大，请压缩后上传', 413);
  return { bytes, fileType };
}

/** Stores an uploaded picture, and answers its path. */
export async function savePicture(file: unknown) {
  const { bytes, fileType } = await readPicture(file);
  const name = `${randomUUID()}.${fileType}`;
  await writeFile(join(folder, name), bytes);
  return `/uploads/${name}`;
}

answer(uploadPhoto, v.object({ file }), ({ asked }) => savePicture(asked.file));

/** Stores an uploaded picture, video or sound, and answers its path. */
export async function saveMedia(file: unknown) {
  const fileType = file instanceof File && (await fileTypeOf(file));
  if (!fileType) throw new Refusal('只能上传图片、录音，或MP4、MOV格式的视频');
  if (!(fileType in mediaTypes)) return savePicture(file);
  const [mediaName, megabytes] = mediaTypes[fileType]!;
  if (file.size > megabytes * 1024 * 1024) throw new Refusal(`${mediaName}不能超过${megabytes}MB`, 413);
  const name = `${randomUUID()}.${fileType}`;
  await writeFile(join(folder, name), file.stream());
  return `/uploads/${name}`;
}

/** The path of a file that was uploaded here, with or without a host in its address; undefined for any other file. */
export function uploadedPath(address: string) {
  const name = /^(?:https?:\/\/[^/]+)?\/uploads\/([\w-]+\.\w+)$/.exec(address)?.[1];
  return name && existsSync(join(folder, name)) ? `/uploads/${name}` : undefined;
}

/** The path of an uploaded picture; undefined for anything else. */
export function uploadedPicturePath(address: string) {
  const path = uploadedPath(address);
  return path && !(path.split('.')[1]! in mediaTypes) ? path : undefined;
}

/** The path of a picture that is stored here, be it uploaded or part of the demo data; undefined for anything else. */
export const localPicturePath = (address: string) =>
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

/** Pictures of the demo data. */
ownServer.get(
  '/images/*',
  serveStatic({
    root: join(import.meta.dirname, '..'),
    onFound: (_path, c) => c.header('Cache-Control', 'public, max-age=3600'),
  }),
);
