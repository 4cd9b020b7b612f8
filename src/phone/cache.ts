import { Capacitor } from '@capacitor/core';
import { Directory, Filesystem } from '@capacitor/filesystem';
import { getStorageSync, removeStorageSync } from '@/core/storage';

/** Copies that the app keeps to start faster, and fetches again by itself. */
const copies = ['_APP_CONFIG', 'menudata'];

const directory = Directory.Cache;

async function folderSize(path: string): Promise<number> {
  const { files } = await Filesystem.readdir({ path, directory });
  const sizes = files.map(({ name, type, size }) =>
    // What vanishes meanwhile weighs nothing.
    type === 'directory' ? folderSize(path ? `${path}/${name}` : name).catch(() => 0) : size,
  );
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}

/** In bytes. The phone app has a folder for it; a browser has a store, where it allows one. */
export async function cacheSize() {
  const kept = Capacitor.isNativePlatform()
    ? await folderSize('')
    : ((await navigator.storage?.estimate?.())?.usage ?? 0);
  return (
    kept + new Blob(copies.map((key) => getStorageSync(key) && JSON.stringify(getStorageSync(key)))).size
  );
}

export async function clearCache() {
  copies.forEach(removeStorageSync);
  if (!Capacitor.isNativePlatform()) {
    const names = (await globalThis.caches?.keys()) ?? [];
    return void (await Promise.all(names.map((name) => caches.delete(name))));
  }
  const { files } = await Filesystem.readdir({ path: '', directory });
  for (const { name: path, type } of files) {
    const removed =
      type === 'directory'
        ? Filesystem.rmdir({ path, directory, recursive: true })
        : Filesystem.deleteFile({ path, directory });
    // A file in use stays; the rest still goes.
    await removed.catch((error) => console.warn(`Not removed: ${path}`, error));
  }
}
