import type { MediaPlugin } from '@capacitor-community/media';
import { Capacitor, registerPlugin } from '@capacitor/core';
import { appName } from '@/resources/base/operator';

const album = registerPlugin<MediaPlugin>('Media');

/** Android takes pictures only into an album of the app's own. */
async function ownAlbum() {
  if (Capacitor.getPlatform() !== 'android') return {};
  const { path } = await album.getAlbumsPath();
  // It is a folder.
  const name = appName.replaceAll('/', ' ');
  // It may be there already.
  await album.createAlbum({ name }).catch(() => {});
  return { albumIdentifier: `${path}/${name}` };
}

/** Albums know photos, and no drawings such as codes; these need some white around them to be scanned. */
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

/** The name of a file by its address; drawn pictures have none. */
const nameIn = (url: string) => /[^/]+\.\w+$/.exec(new URL(url, location.href).pathname)?.[0];

const asText = (file: Blob) =>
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
  // A server's page about what is missing is none.
  if (!type.startsWith(kind)) throw new Error(type);
  return answer.blob();
}

/** A video is too large to be handed over, and the album can't bear a download that fails. */
async function saveVideo(url: string, into: { albumIdentifier?: string }) {
  await fetchFile(url, 'video', 'HEAD');
  const { Directory, Filesystem } = await import('@capacitor/filesystem');
  // Not by its own name: the album can't find what has a space in it.
  const copy = { path: `video${/\.\w+$/.exec(nameIn(url) ?? '.mp4')![0]}`, directory: Directory.Cache };
  const { path } = await Filesystem.downloadFile({ ...copy, url: new URL(url, location.href).href });
  await album.saveVideo({ path: path!, ...into }).finally(() => Filesystem.deleteFile(copy));
}

/** The address of a picture as a long press on it can save it. */
export async function keepable(url: string) {
  const file = await fetchFile(url, 'image').catch((failure) => {
    // Its server lets no page read it; people see it all the same.
    if (failure instanceof TypeError) return undefined;
    throw failure;
  });
  return file?.type.includes('svg') ? asPhoto(file) : url;
}

/** Puts a picture or a video into the phone's album; a browser has its downloads instead. */
export async function saveToAlbum(url: string, kind = 'image') {
  if (Capacitor.isNativePlatform()) {
    const into = await ownAlbum();
    if (kind !== 'image') return saveVideo(url, into);
    const file = await fetchFile(url, kind);
    const path = await (file.type.includes('svg') ? asPhoto(file) : asText(file));
    return void (await album.savePhoto({ path, ...into }));
  }
  const file = await fetchFile(url, kind);
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = nameIn(url) ?? `${kind}.${file.type.split('/')[1]}`;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

/** The person has kept the app out of the album: the phone asks by itself, once. */
export const isRefusal = (failure: unknown) => (failure as { code?: string })?.code === 'accessDenied';
