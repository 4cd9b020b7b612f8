import '../server/base/zone';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';

// Servers under test begin with fresh records.
process.env.DATA_DIR = mkdtempSync(join(tmpdir(), 'vorn-'));

// Rules and services run without a browser; storage and a network are all that they expect of one.
vi.stubGlobal('navigator', { onLine: true });
const stored = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, text: string) => stored.set(key, text),
  removeItem: (key: string) => stored.delete(key),
  clear: () => stored.clear(),
  key: (at: number) => [...stored.keys()][at] ?? null,
  get length() {
    return stored.size;
  },
});
