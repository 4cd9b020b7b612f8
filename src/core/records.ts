import { addressNow, addToRecord, entry, recordIn, type Entry } from './history';
import type { Page } from './ownPage';

/**
 * The record of a page: the data that it was opened with, and state that it adds.
 *
 * - It is stored in the page's history entry, for a reload and for the browser's "forward".
 * - Personal data (`secret`) are only kept in memory, and lost with a reload.
 */

type PageRecord = Pick<Page, 'record' | 'isSecret' | 'unwrittenRecord'>;
/** Records by page key, for pages that aren't on the stack: they are about to open, or "forward" may lead to them. */
export const memoryRecords = new Map<string, PageRecord>();

/** The record with which a page starts. */
export function recordFor(key: string, now: Entry): PageRecord {
  const found = memoryRecords.get(key) ?? { record: recordIn(now) };
  memoryRecords.delete(key);
  return found;
}

/** Safari throws after 100 changes of the history in 10 seconds, and forms change their record with each letter. */
const WRITE_DELAY_MS = 500;

/**
 * Adds fields to a page's record. `sent` marks those that say which form was sent: they are written at once, so that a
 * crash can't lead to a second submission, and they are no personal data, so they are stored even if the record is
 * `secret`.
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
    }, WRITE_DELAY_MS);
}

/** Writes the pending fields into the page's history entry. A covered page waits until its entry is the current one. */
export function writeRecord(page: Page) {
  const now = entry();
  if (!page.unwrittenRecord || now?.depth !== page.depth || addressNow().route !== page.route) return;
  addToRecord(page.unwrittenRecord);
  // An extra entry is removed later: write again into the page's own.
  if (!now.over) page.unwrittenRecord = undefined;
}
