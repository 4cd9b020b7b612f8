/*
 * Measures and clears the cache in a real temporary folder, with Node's file functions behind the
 * mocked plugin. The steps build on each other: the second size counts what the clearing has left.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { Capacitor } from '@capacitor/core';
import { expect, test, vi } from 'vitest';
import { cacheSize, clearCache } from './cache';

/** A folder that stands in for the phone's cache folder. */
const folder = mkdtempSync(join(tmpdir(), 'cache-'));

vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true);
// Vitest hoists this call above the imports, so `folder` may be read only inside these functions,
// which run later.
vi.mock('@capacitor/filesystem', () => {
  const remove = async ({ path }: { path: string }) => {
    if (path === 'locked') throw new Error('in use');
    rmSync(join(folder, path), { recursive: true });
  };
  const readdir = async ({ path }: { path: string }) => ({
    files: readdirSync(join(folder, path)).map((name) => {
      const found = statSync(join(folder, path, name));
      return { name, type: found.isDirectory() ? 'directory' : 'file', size: found.size };
    }),
  });
  return { Directory: { Cache: 'CACHE' }, Filesystem: { readdir, rmdir: remove, deleteFile: remove } };
});

test('a phone counts all of its cache folder, and clears what can be removed', async () => {
  localStorage.setItem('accessToken', '"kept"');
  localStorage.setItem('_APP_CONFIG', '"四字配置"');
  for (const [file, size] of Object.entries({ 'web/a/b': 1000, 'locked/c': 3, d: 400, 'z/e': 20 })) {
    mkdirSync(dirname(join(folder, file)), { recursive: true });
    writeFileSync(join(folder, file), Buffer.alloc(size));
  }
  // The 14 bytes are the stored config as JSON in UTF-8: four characters of 3 bytes and two
  // quotes.
  expect(await cacheSize()).toBe(1000 + 3 + 400 + 20 + 14);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await clearCache();
  expect(readdirSync(folder)).toEqual(['locked']);
  // Just `locked/c` still counts: the config's 14 bytes are gone too.
  expect(await cacheSize()).toBe(3);
  expect(localStorage.getItem('accessToken')).toBe('"kept"');
});
