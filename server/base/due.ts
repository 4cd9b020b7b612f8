import { insert, row, rows, run, table, transaction } from './database';

/**
 * What falls due by time: an office's answer, an order that closes. It stands in the records, so that a restart
 * forgets nothing, and is done once.
 */
table(`CREATE TABLE due (id INTEGER PRIMARY KEY, at INTEGER NOT NULL, kind TEXT NOT NULL, reference TEXT NOT NULL);
  CREATE INDEX due_at ON due (at);`);

type Handle = (reference: string) => void;
const handlers = new Map<string, Handle>();

/** What to do when something of this kind falls due; it runs in one transaction with its being done. */
export const onDue = (kind: string, handle: Handle) => void handlers.set(kind, handle);

/** Something falls due in so many milliseconds; belongs into the transaction of its cause. */
export function dueIn(delay: number, kind: string, reference: string | number) {
  insert('due', { at: Date.now() + delay, kind, reference: String(reference) });
  // Once the transaction is through.
  setImmediate(wait);
}

export const cancelDue = (kind: string, reference: string | number) =>
  run('DELETE FROM due WHERE kind = ? AND reference = ?', kind, String(reference));

/** In how many milliseconds it falls due; 0 where nothing does. */
export function timeUntil(kind: string, reference: string | number) {
  const sql = 'SELECT at FROM due WHERE kind = ? AND reference = ?';
  return Math.max(0, (row<{ at: number }>(sql, kind, String(reference))?.at ?? 0) - Date.now());
}

const AGAIN_MS = 60_000;
/** While a computer sleeps, its waits may stand still. */
const LONGEST_WAIT = AGAIN_MS;
let timer: ReturnType<typeof setTimeout>;

/** Does what is due by now, and waits for the next. */
export function wait() {
  clearTimeout(timer);
  try {
    doDue();
    const next = row<{ at: number | null }>('SELECT min(at) AS at FROM due')!.at;
    if (next !== null) timer = setTimeout(wait, Math.min(Math.max(0, next - Date.now()), LONGEST_WAIT));
  } catch (error) {
    // The records themselves can't be read or written just now: the servers go on and try again.
    console.error(error);
    timer = setTimeout(wait, AGAIN_MS);
  }
  timer?.unref();
}

function doDue() {
  const now = Date.now();
  for (const { id, kind, reference } of rows<{ id: number; kind: string; reference: string }>(
    'SELECT * FROM due WHERE at <= ? ORDER BY at, id',
    now,
  ))
    try {
      transaction(() => {
        // What came before may have cancelled it.
        if (run('DELETE FROM due WHERE id = ?', id).changes) handlers.get(kind)?.(reference);
      });
    } catch (error) {
      console.error(error);
      run('UPDATE due SET at = ? WHERE id = ?', now + AGAIN_MS, id);
    }
}
