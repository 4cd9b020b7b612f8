import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { insert, openDatabase, rows, table } from './database';
import { cancelDue, dueIn, onDue, wait } from './due';

table('CREATE TABLE done (what TEXT);');
beforeAll(openDatabase);
afterEach(() => void vi.useRealTimers());

const done = () => rows<{ what: string }>('SELECT what FROM done').map(({ what }) => what);

test('each job runs once, in the order of their times, also after a pause; a failed one is retried', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setImmediate'] });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let broken = true;
  onDue('order', (what) => {
    insert('done', { what });
    if (what === 'broken' && broken) throw new Error('disk full');
  });
  dueIn(3000, 'order', 'second');
  dueIn(1000, 'order', 'first');
  dueIn(2000, 'order', 'cancelled');
  dueIn(2000, 'order', 'broken');
  cancelDue('order', 'cancelled');
  await vi.advanceTimersByTimeAsync(1500);
  expect(done()).toEqual(['first']);

  // The servers were stopped for a while.
  vi.setSystemTime(Date.now() + 10_000);
  wait();
  wait();
  expect(done()).toEqual(['first', 'second']);
  broken = false;
  await vi.advanceTimersByTimeAsync(61_000);
  expect(done()).toEqual(['first', 'second', 'broken']);
  expect(rows('SELECT * FROM due')).toEqual([]);

  // While a computer sleeps, its timers stop, but the time goes on.
  dueIn(86_400_000, 'order', 'tomorrow');
  await vi.advanceTimersByTimeAsync(0);
  vi.setSystemTime(Date.now() + 86_400_000);
  await vi.advanceTimersByTimeAsync(61_000);
  expect(done().at(-1)).toBe('tomorrow');
});
