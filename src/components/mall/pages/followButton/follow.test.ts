/*
 * Plays page requests against taps on `follow`, with `ask` mocked so that a test decides when a
 * tap is answered. Both write to the shared map `followed`, and the order in which they start and
 * end decides whose state stays.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { follow, followed, noteFollowedStores } from './follow';
import { trigger } from '@/core/events';
import { ask } from '@/core/request';

vi.mock('@/core/request', () => ({ ask: vi.fn() }));
const SHOP = 3;

/** A page's request, which is answered by the returned function. */
function question(follows: boolean) {
  let answer = () => {};
  // The request counter is read here, when the question is asked, not when it is answered.
  const done = noteFollowedStores(new Promise<void>((resolve) => (answer = resolve)), () => [
    [SHOP, follows],
  ]);
  return () => (answer(), done);
}

// `followed` outlives a test; this event empties it.
beforeEach(() => trigger('loggedOut'));

test('an answer counts only if it was requested after the last tap', async () => {
  await question(false)();
  const asked = question(false);
  let accept = (_: string) => {};
  vi.mocked(ask).mockReturnValueOnce(new Promise((resolve) => (accept = resolve)));
  const tap = follow(SHOP, true);
  // Starts after the tap's first count and before its second, so its `false` is dropped as well.
  const askedMeanwhile = question(false);
  accept('关注成功');
  expect(await tap).toBe('关注成功');
  await asked();
  await askedMeanwhile();
  expect(followed.get(SHOP)).toBe(true);

  // The store was unfollowed on another phone.
  await question(false)();
  expect(followed.get(SHOP)).toBe(false);
});

test('after a lost answer, the next record tells whether the tap counted', async () => {
  await question(false)();
  // A failed tap leaves `followed` as it was, here false.
  vi.mocked(ask).mockRejectedValueOnce(new Error('lost'));
  await expect(follow(SHOP, true)).rejects.toThrow('lost');
  await question(true)();
  expect(followed.get(SHOP)).toBe(true);
  trigger('loggedOut');
  expect(followed.has(SHOP)).toBe(false);
});
