import { Capacitor } from '@capacitor/core';
import { Directory, Filesystem } from '@capacitor/filesystem';
import { getStorageSync, removeStorageSync } from '@/core/storage';

/** Storage keys of copies that make the app start faster, and that it loads again by itself. */
const cachedKeys = ['_APP_CONFIG', 'menudata'];

const directory = Directory.Cache;

async function folderSize(path: string): Promise<number> {
  const { files } = await Filesystem.readdir({ path, directory });
  const sizes = files.map(({ name, type, size }) =>
    // A folder that is deleted meanwhile counts as empty.
    type === 'directory' ? folderSize(path ? `${path}/${name}` : name).catch(() => 0) : size,
  );
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}

/** The cache's size in bytes: of a folder in the phone app, of the page's storage in a browser. */
export async function cacheSize() {
  const usedBytes = Capacitor.isNativePlatform()
    ? await folderSize('')
    : ((await navigator.storage?.estimate?.())?.usage ?? 0);
  return (
    usedBytes +
    new Blob(cachedKeys.map((key) => getStorageSync(key) && JSON.stringify(getStorageSync(key)))).size
  );
}

export async function clearCache() {
  cachedKeys.forEach(removeStorageSync);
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
    // A file in use can't be deleted: goes on with the others.
    await removed.catch((error) => console.warn(`Not removed: ${path}`, error));
  }
}
