import type { MediaPlugin } from '@capacitor-community/media';
import { Capacitor, registerPlugin } from '@capacitor/core';
import { appName } from '@/resources/base/operator';

const album = registerPlugin<MediaPlugin>('Media');

/** The app's own album: Android saves pictures only into such an album. */
async function ownAlbum() {
  if (Capacitor.getPlatform() !== 'android') return {};
  const { path } = await album.getAlbumsPath();
  // The album is a folder, whose name can't have a slash.
  const name = appName.replaceAll('/', ' ');
  // Fails if the album exists already.
  await album.createAlbum({ name }).catch(() => {});
  return { albumIdentifier: `${path}/${name}` };
}

/**
 * Converts an SVG drawing, such as a QR code, to PNG, as albums need. Adds a white margin, so that codes can be
 * scanned.
 */
async function asPhoto(drawing: Blob) {
  const image = new Image();
  image.src = URL.createObjectURL(drawing);
  await image.decode();
  const [width, edge] = [1080, 80];
  const canvas = document.createElement('canvas');
  const height = Math.round(((width - 2 * edge) * image.height) / image.width);
  [canvas.width, canvas.height] = [width, height + 2 * edge];
  const paper = canvas.getContext('2d')!;
  paper.fillStyle = '#fff';
  paper.fillRect(0, 0, canvas.width, canvas.height);
  paper.drawImage(image, edge, edge, width - 2 * edge, height);
  URL.revokeObjectURL(image.src);
  return canvas.toDataURL('image/png');
}

/** The file's name in an address; undefined for pictures that a server draws on request. */
const nameIn = (url: string) => /[^/]+\.\w+$/.exec(new URL(url, location.href).pathname)?.[0];

const asDataUrl = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = reject;
    reader.readAsDataURL(file);
  });

async function fetchFile(url: string, kind: string, method = 'GET') {
  const answer = await fetch(url, { method });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const type = answer.headers.get('content-type') ?? '';
  // Some servers send an HTML page in place of a missing file.
  if (!type.startsWith(kind)) throw new Error(type);
  return answer.blob();
}

/**
 * Downloads a video to a file, and passes the file's path to the plugin: the video itself would be too large. The
 * plugin could download videos, too, but can't handle a failed download.
 */
async function saveVideo(url: string, into: { albumIdentifier?: string }) {
  await fetchFile(url, 'video', 'HEAD');
  const { Directory, Filesystem } = await import('@capacitor/filesystem');
  // Not under its own name: the plugin can't find files with a space in their name.
  const [extension] = /\.\w+$/.exec(nameIn(url) ?? '.mp4')!;
  const copy = { path: `video${extension}`, directory: Directory.Cache };
  const { path } = await Filesystem.downloadFile({ ...copy, url: new URL(url, location.href).href });
  await album.saveVideo({ path: path!, ...into }).finally(() => Filesystem.deleteFile(copy));
}

/** The address under which a picture can be saved by a long press: its own, or for an SVG drawing a PNG copy's. */
export async function savableAddress(url: string) {
  const file = await fetchFile(url, 'image').catch((failure) => {
    // The picture's server doesn't allow pages to read it (CORS), but the picture can be shown.
    if (failure instanceof TypeError) return undefined;
    throw failure;
  });
  return file?.type.includes('svg') ? asPhoto(file) : url;
}

/** Saves a picture or a video to the phone's album, or in a browser to its downloads. */
export async function saveToAlbum(url: string, kind = 'image') {
  if (Capacitor.isNativePlatform()) {
    const into = await ownAlbum();
    if (kind !== 'image') return saveVideo(url, into);
    const file = await fetchFile(url, kind);
    const path = await (file.type.includes('svg') ? asPhoto(file) : asDataUrl(file));
    return void (await album.savePhoto({ path, ...into }));
  }
  const file = await fetchFile(url, kind);
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = nameIn(url) ?? `${kind}.${file.type.split('/')[1]}`;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

/** Whether the user has refused access to the album. The phone asks for it by itself, but only once. */
export const isRefusal = (failure: unknown) => (failure as { code?: string })?.code === 'accessDenied';
