import { nativePlugin } from './native';

interface Album {
  requestPermissions(): Promise<{ photos: string }>;
  savePhoto(options: { path: string }): Promise<void>;
  openSettings(): Promise<void>;
}

const album = nativePlugin<Album>('album');

export const allowAlbum = async () => !album || (await album.requestPermissions()).photos === 'granted';

export async function saveToAlbum(url: string) {
  if (album) return album.savePhoto({ path: url });
  const answer = await fetch(url);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const link = document.createElement('a');
  link.href = URL.createObjectURL(await answer.blob());
  link.download = new URL(url, location.href).pathname.split('/').pop() || 'picture';
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

export const openAppSettings = async () => album?.openSettings();
