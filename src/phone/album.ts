import { nativePlugin } from './native';

interface Album {
  requestPermissions(): Promise<{ photos: string }>;
  savePhoto(options: { path: string }): Promise<void>;
  saveVideo(options: { path: string }): Promise<void>;
}

const album = nativePlugin<Album>('album');

export const allowAlbum = async () => !album || (await album.requestPermissions()).photos === 'granted';

/** Puts a picture or a video into the phone's album; a browser has its downloads instead. */
export async function saveToAlbum(url: string, kind = 'image') {
  if (album) return kind === 'image' ? album.savePhoto({ path: url }) : album.saveVideo({ path: url });
  const answer = await fetch(url);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const file = await answer.blob();
  // A server's page about what is missing is none.
  if (!file.type.startsWith(kind)) throw new Error(file.type);
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  // Drawn pictures have an address without a name.
  const name = /[^/]+\.\w+$/.exec(new URL(url, location.href).pathname)?.[0];
  link.download = name ?? `${kind}.${file.type.split('/')[1]}`;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
