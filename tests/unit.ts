import '../server/base/zone';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';

// Each test file starts with fresh demo data.
process.env.DATA_DIR = mkdtempSync(join(tmpdir(), 'vorn-'));

// Unit tests run without a browser. Of its interfaces, the tested code only needs these two.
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
