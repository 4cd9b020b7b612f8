import { addressNow, addToRecord, entry, recordIn, type Entry } from './history';
import type { Page } from './ownPage';

/**
 * What a page is given, and keeps.
 *
 * - A record stands in the page's entry of the history: the page finds it again after a reload, and so does whoever
 *   comes back to a page that was left.
 * - Personal data (`secret`) stay in memory, and are gone after a reload.
 */

type Kept = Pick<Page, 'record' | 'isSecret' | 'unwrittenRecord'>;
/** Of pages that don't stand there: they are on their way, or somebody may still go forward to them. */
export const memoryRecords = new Map<string, Kept>();

/** What a page begins with. */
export function recordFor(key: string, now: Entry): Kept {
  const kept = memoryRecords.get(key) ?? { record: recordIn(now) };
  memoryRecords.delete(key);
  return kept;
}

/** iPhones take 100 changes of the history in ten seconds, and each letter that is typed into a form would be one. */
const WRITE_PAUSE_MS = 500;

/**
 * Adds to what a page finds again after a reload, or when it has been left and is come back to. What is known of a form
 * that was `sent` is written at once, so that a crash doesn't lead to a second one. It is no personal data, and outlives
 * a reload also where the rest doesn't.
 */
export function keepRecord(page: Page, more: object, sent = false) {
  const { key, isSecret } = page;
  const record = (page.record = { ...Object(page.record), ...more });
  if (sent || !isSecret) page.unwrittenRecord = { ...page.unwrittenRecord, ...more };
  if (page.hasClosed) memoryRecords.set(key, { record, isSecret, unwrittenRecord: page.unwrittenRecord });
  else if (sent) writeRecord(page);
  else
    page.writeTimer ??= setTimeout(() => {
      page.writeTimer = undefined;
      writeRecord(page);
    }, WRITE_PAUSE_MS);
}

/** Each page writes into its own entry, so one that is covered waits until the browser is back there. */
export function writeRecord(page: Page) {
  const now = entry();
  if (!page.unwrittenRecord || now?.depth !== page.depth || addressNow().route !== page.route) return;
  addToRecord(page.unwrittenRecord);
  // The entry that stands for what lies open goes with that.
  if (!now.over) page.unwrittenRecord = undefined;
}
