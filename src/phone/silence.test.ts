/*
 * Checks what happens when another app or the speech recogniser never answers. The mocked plugin
 * returns promises that never settle, and fake timers let minutes pass at once. `listeners` keeps
 * what the code registers with `App`, so that `happens` can play the phone's events.
 */
import { Capacitor } from '@capacitor/core';
import { beforeEach, expect, test, vi } from 'vitest';
import { openMap } from './maps';
import { subscribe } from './messages';
import { outsideLogin } from './outsideLogin';
import { NO_ANSWER } from './patience';
import { listen } from './speech';
import { dialogs } from '@/core/dialogs';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';

/**
 * Vitest moves `vi.mock` above the imports, so what the factories use has to be hoisted too.
 * `speech.ts` already asks for its plugin while it is being imported.
 */
const { stopRecognize, listeners } = vi.hoisted(() => ({
  stopRecognize: vi.fn(),
  listeners: new Map<string, () => void>(),
}));
vi.mock('./native', () => {
  const silent = () => new Promise(() => {});
  return {
    nativePlugin: () => ({ login: silent, subscribe: silent, startRecognize: silent, stopRecognize }),
  };
});
vi.mock('./system', () => ({ systemInfo: () => ({ platform: 'android' }), shell: () => 'android' }));
vi.mock('@capacitor/app', () => ({
  App: {
    addListener: async (event: string, heard: () => void) => {
      // Keeps one listener for each event: a later one replaces the earlier.
      listeners.set(event, heard);
      return { remove: async () => void listeners.delete(event) };
    },
  },
}));
const happens = (event: 'pause' | 'resume') => listeners.get(event)?.();

beforeEach(() => {
  vi.useFakeTimers();
  listeners.clear();
  vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true);
});

test.each([
  ['a login', () => outsideLogin('weixin')],
  ['a question about messages', () => subscribe(['sale'])],
])('%s that another app leaves open ends soon after the person is back', async (_, ask) => {
  const ended = vi.fn();
  ask().catch(ended);
  // Ten minutes in the other app end nothing, as the time limit starts only with `resume`.
  await vi.advanceTimersByTimeAsync(600_000);
  expect(ended).not.toHaveBeenCalled();
  happens('resume');
  // As long as `ANSWER_TIMEOUT_MS` in `returned.ts`.
  await vi.advanceTimersByTimeAsync(5000);
  expect(ended).toHaveBeenCalledWith(NO_ANSWER);
});

test('nobody waits for the words of a recogniser that has fallen silent', async () => {
  const [released, dropped] = [new AbortController(), new AbortController()];
  const options = { engine: 'baidu', punctuation: false, continue: true, userInterface: false };
  const ended = vi.fn();
  listen(options, { released: released.signal, dropped: dropped.signal }).catch(ended);
  // The button is still held, and `options` has no `timeout`, so a minute of silence is no error.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ended).not.toHaveBeenCalled();
  // Releasing the button calls `stopRecognize` and also starts the limit of `LAST_WORDS_MS`.
  released.abort();
  await vi.advanceTimersByTimeAsync(5000);
  expect(stopRecognize).toHaveBeenCalled();
  expect(ended).toHaveBeenCalledWith(NO_ANSWER);
});

// `then` runs halfway through the wait of one second; `offered` is the sheet expected at its end,
// or null for none.
test.each([
  ['no app for maps offers the address', () => {}, { itemList: ['复制地址'] }],
  ['one makes way for it', () => happens('pause'), null],
  ['none asks nothing of who has gone on', () => (stack.top = { key: 'next' } as Page), null],
])('a phone with %s', async (_, then, offered) => {
  // A plain object records the address instead of opening it.
  vi.stubGlobal('location', { href: '' });
  stack.top = { key: 'station' } as Page;
  dialogs.sheet = null;
  const opened = openMap({ latitude: 39.909, longitude: 116.397, name: '滨江花园' });
  await vi.advanceTimersByTimeAsync(500);
  expect(location.href).toMatch(/^geo:/);
  then();
  await vi.advanceTimersByTimeAsync(500);
  await opened;
  expect(dialogs).toMatchObject({ sheet: offered });
});
