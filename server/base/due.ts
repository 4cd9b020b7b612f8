import { insert, row, rows, run, table, transaction } from './database';

/**
 * Jobs that run at a set time, such as closing an unpaid order. They are stored in the database, so that they survive a
 * restart, and each of them succeeds once: one that fails is tried again. `kind` tells what to do, `reference` with
 * which record, and `at` when, in milliseconds.
 */
table(`CREATE TABLE due (id INTEGER PRIMARY KEY, at INTEGER NOT NULL, kind TEXT NOT NULL, reference TEXT NOT NULL);
  CREATE INDEX due_at ON due (at);`);

type JobHandler = (reference: string) => void;
const handlers = new Map<string, JobHandler>();

/** Registers the function that runs jobs of this kind. It runs in the transaction that deletes the job. */
export const onJob = (kind: string, handle: JobHandler) => void handlers.set(kind, handle);

/** Schedules a job in `delay` milliseconds. Call it in the transaction that makes the job necessary. */
export function scheduleJob(delay: number, kind: string, reference: string | number) {
  insert('due', { at: Date.now() + delay, kind, reference: String(reference) });
  // `setImmediate` waits until the caller's transaction has ended.
  setImmediate(runDueJobs);
}

export const cancelJob = (kind: string, reference: string | number) =>
  run('DELETE FROM due WHERE kind = ? AND reference = ?', kind, String(reference));

/** The time until a job runs, in milliseconds; 0 if there is none. */
export function timeUntilJob(kind: string, reference: string | number) {
  const sql = 'SELECT at FROM due WHERE kind = ? AND reference = ?';
  return Math.max(0, (row<{ at: number }>(sql, kind, String(reference))?.at ?? 0) - Date.now());
}

const RETRY_MS = 60_000;
/** Timers can stop while a computer sleeps, so the clock is read at least this often. */
const MAX_WAIT_MS = RETRY_MS;
let timer: ReturnType<typeof setTimeout>;

/** Runs the jobs that are due, and sets a timer for the next one. */
export function runDueJobs() {
  clearTimeout(timer);
  try {
    runJobsUntil(Date.now());
    const next = row<{ at: number | null }>('SELECT min(at) AS at FROM due')!.at;
    if (next !== null) timer = setTimeout(runDueJobs, Math.min(Math.max(0, next - Date.now()), MAX_WAIT_MS));
  } catch (error) {
    // The database can't be read or written at the moment: the servers keep running, and try again.
    console.error(error);
    timer = setTimeout(runDueJobs, RETRY_MS);
  }
  // The timer alone doesn't keep a process running, such as a test.
  timer?.unref();
}

/** Runs the jobs that are due at the time `now`, each in a transaction of its own. A job that fails is postponed. */
function runJobsUntil(now: number) {
  for (const { id, kind, reference } of rows<{ id: number; kind: string; reference: string }>(
    'SELECT * FROM due WHERE at <= ? ORDER BY at, id',
    now,
  ))
    try {
      transaction(() => {
        // An earlier job may have cancelled this one. A job of a kind that no longer has a handler is only deleted.
        if (run('DELETE FROM due WHERE id = ?', id).changes) handlers.get(kind)?.(reference);
      });
    } catch (error) {
      console.error(error);
      run('UPDATE due SET at = ? WHERE id = ?', now + RETRY_MS, id);
    }
}
