/*
 * Runs the job queue on a fake clock: the handler writes each job to `done`, so its rows show
 * which jobs succeeded, how often and in what order.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { insert, openDatabase, rows, table } from './database';
import { cancelJob, scheduleJob, onJob, runDueJobs } from './due';

table('CREATE TABLE done (what TEXT);');
beforeAll(openDatabase);
afterEach(() => void vi.useRealTimers());

const done = () => rows<{ what: string }>('SELECT what FROM done').map(({ what }) => what);

test('each job runs once, in the order of their times, also after a pause; a failed one is retried', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setImmediate'] });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let broken = true;
  onJob('order', (what) => {
    // Written before the throw, so a failed job would leave a row here if its transaction weren't
    // rolled back.
    insert('done', { what });
    if (what === 'broken' && broken) throw new Error('disk full');
  });
  scheduleJob(3000, 'order', 'second');
  scheduleJob(1000, 'order', 'first');
  scheduleJob(2000, 'order', 'cancelled');
  scheduleJob(2000, 'order', 'broken');
  cancelJob('order', 'cancelled');
  await vi.advanceTimersByTimeAsync(1500);
  expect(done()).toEqual(['first']);

  // The servers were stopped for a while.
  vi.setSystemTime(Date.now() + 10_000);
  // The clock now reads 11,500 ms after the start: `broken`, due at 2000, fails first and moves to
  // 71,500, yet `second` still runs.
  runDueJobs();
  runDueJobs();
  expect(done()).toEqual(['first', 'second']);
  broken = false;
  await vi.advanceTimersByTimeAsync(61_000);
  expect(done()).toEqual(['first', 'second', 'broken']);
  expect(rows('SELECT * FROM due')).toEqual([]);

  // While a computer sleeps, its timers stop, but the time goes on.
  scheduleJob(86_400_000, 'order', 'tomorrow');
  // Lets the faked `setImmediate` set the timer, which waits 60 seconds at most; without that cap,
  // 61 seconds wouldn't reach the job after the clock's jump.
  await vi.advanceTimersByTimeAsync(0);
  vi.setSystemTime(Date.now() + 86_400_000);
  await vi.advanceTimersByTimeAsync(61_000);
  expect(done().at(-1)).toBe('tomorrow');
});
