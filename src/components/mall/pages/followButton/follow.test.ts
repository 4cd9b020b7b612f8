import { beforeEach, expect, test, vi } from 'vitest';
import { follow, followed, hearing } from './follow';
import { trigger } from '@/core/events';
import { ask } from '@/core/request';

vi.mock('@/core/request', () => ({ ask: vi.fn() }));
const SHOP = 3;

/** A page's question, which is answered by the returned function. */
function question(follows: boolean) {
  let answer = () => {};
  const done = hearing(new Promise<void>((resolve) => (answer = resolve)), () => [[SHOP, follows]]);
  return () => (answer(), done);
}

beforeEach(() => trigger('loggedOut'));

test('what a server says later than the last tap counts, and nothing that it was asked before', async () => {
  await question(false)();
  const asked = question(false);
  let accept = (_: string) => {};
  vi.mocked(ask).mockReturnValueOnce(new Promise((resolve) => (accept = resolve)));
  const tap = follow(SHOP, true);
  const askedMeanwhile = question(false);
  accept('关注成功');
  expect(await tap).toBe('关注成功');
  await asked();
  await askedMeanwhile();
  expect(followed.get(SHOP)).toBe(true);

  // Another phone has left the store, as it was before.
  await question(false)();
  expect(followed.get(SHOP)).toBe(false);
});

test('a tap whose answer got lost is told by the next one', async () => {
  await question(false)();
  vi.mocked(ask).mockRejectedValueOnce(new Error('lost'));
  await expect(follow(SHOP, true)).rejects.toThrow('lost');
  await question(true)();
  expect(followed.get(SHOP)).toBe(true);
  trigger('loggedOut');
  expect(followed.has(SHOP)).toBe(false);
});
