/*
 * Saves a video through the Android branch, with a set of paths in place of the phone's storage:
 * the download adds a path, the plugin accepts only one that is still found after decoding, and
 * the deletion removes it.
 */
import { expect, test, vi } from 'vitest';
import { saveToAlbum } from './albumFiles';

const files = new Set<string>();
vi.mock('@capacitor/core', () => ({
  Capacitor: { isNativePlatform: () => true, getPlatform: () => 'android' },
  registerPlugin: () => ({
    getAlbumsPath: async () => ({ path: '/media' }),
    createAlbum: async () => {},
    // The real plugin decodes the path like an address.
    async saveVideo({ path }: { path: string }) {
      if (!files.has(decodeURIComponent(path))) throw new Error('No such file');
    },
  }),
}));
vi.mock('@capacitor/filesystem', () => ({
  Directory: { Cache: 'CACHE' },
  Filesystem: {
    async downloadFile({ path }: { path: string }) {
      files.add(`/cache/${path}`);
      return { path: `/cache/${path}` };
    },
    deleteFile: async ({ path }: { path: string }) => files.delete(`/cache/${path}`),
  },
}));

// The last name has no extension, so its copy falls back to `video.mp4`.
test.each(['my film.mp4', '新房.mov', 'poster'])('a film named %s gets into the album', async (name) => {
  vi.stubGlobal('location', { href: 'https://localhost/' });
  vi.stubGlobal('fetch', async () => new Response('', { headers: { 'content-type': 'video/mp4' } }));
  await expect(saveToAlbum(`https://app.example.com/${name}`, 'video')).resolves.toBeUndefined();
  // Empty only if the temporary copy was deleted after saving.
  expect([...files]).toEqual([]);
});
