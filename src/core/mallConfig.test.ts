/*
 * Runs the configuration's cache against a stubbed `fetch`. A test queues its answers, loads the
 * modules afresh through `start`, and then compares what callers get with the number of requests
 * or with what is stored.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { clearStorage, getStorageSync, setStorageSync } from './storage';

const sent = vi.fn<() => Promise<Response>>();
vi.stubGlobal('fetch', sent);
const answer = (code: number, data: unknown, msg = '') =>
  sent.mockImplementationOnce(async () => Response.json({ code, msg, data }));

/** The app as it starts; storage is what it was. */
async function start() {
  // Without this, `copy` and `firstUse` would carry over from the test before, and no first start
  // could be tested.
  vi.resetModules();
  await import('@/store');
  return import('./mallConfig');
}

beforeEach(() => {
  clearStorage();
  // Also drops queued answers that a test has left unused.
  sent.mockReset();
});

test('whoever asks at the first start shares one request', async () => {
  answer(0, { theme: 'green' });
  const { getConfig } = await start();
  // The first call sets `inFlight` before it awaits anything, so the other two just join
  // `waiters`.
  const records = await Promise.all([getConfig(), getConfig(), getConfig()]);
  expect(records).toEqual(Array(3).fill({ theme: 'green' }));
  expect(sent).toHaveBeenCalledOnce();
  expect(getStorageSync('_APP_CONFIG')).toEqual({ theme: 'green' });
});

test('later starts have the stored copy at once and refresh it once', async () => {
  setStorageSync('_APP_CONFIG', { theme: 'red' });
  answer(0, { theme: 'green' });
  const { getConfig } = await start();
  const refreshed = vi.fn();
  expect(await getConfig(refreshed)).toEqual({ theme: 'red' });
  await vi.waitFor(() => expect(refreshed).toHaveBeenCalledWith({ theme: 'green' }));
  // `copy` is set by now, so this returns before `firstUse` matters and sends nothing.
  expect(await getConfig(refreshed)).toEqual({ theme: 'green' });
  expect(sent).toHaveBeenCalledOnce();
});

test('a refusal reaches everybody who waits, and the next one asks again', async () => {
  answer(1, null, '商城维护中');
  const { getConfig } = await start();
  const asked = await Promise.allSettled([getConfig(), getConfig()]);
  // The reason is the server's `msg` itself, not an `Error`.
  expect(asked).toEqual(Array(2).fill({ status: 'rejected', reason: '商城维护中' }));
  expect(getStorageSync('_APP_CONFIG')).toBe('');

  answer(0, { theme: 'green' });
  expect(await getConfig()).toEqual({ theme: 'green' });
});

test('a reset asks afresh', async () => {
  answer(0, { theme: 'red' });
  answer(0, { theme: 'green' });
  const { getConfig, resetConfig } = await start();
  await getConfig();
  // Has to clear memory and storage: either one would still give 'red'.
  resetConfig();
  expect(await getConfig()).toEqual({ theme: 'green' });
});
