import { addressNow, addToRecord, currentEntry, recordOf, type Entry } from './history';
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

/** The record with which a page starts: from memory, or else from its history entry. */
export function recordFor(key: string, entry: Entry): PageRecord {
  const found = memoryRecords.get(key) ?? { record: recordOf(entry) };
  memoryRecords.delete(key);
  return found;
}

/**
 * Changes of a record are collected for this time before they are written: Safari throws after 100 changes of the
 * history in 10 seconds, and forms change their record with each letter.
 */
const WRITE_DELAY_MS = 500;

/**
 * Adds fields to a page's record, so that they survive a reload.
 *
 * `sent`: the fields tell which form was sent. They are written at once, so that a crash can't lead to a second
 * submission. They are never personal data, and so are stored even if the record is secret.
 */
export function keepRecord(page: Page, newFields: object, sent = false) {
  const { key, isSecret } = page;
  const record = (page.record = { ...Object(page.record), ...newFields });
  if (sent || !isSecret) page.unwrittenRecord = { ...page.unwrittenRecord, ...newFields };
  // A closed page has no entry to write to: the browser's "forward" may open it again with this record.
  if (page.hasClosed) memoryRecords.set(key, { record, isSecret, unwrittenRecord: page.unwrittenRecord });
  else if (sent) writeRecord(page);
  else
    page.writeTimer ??= setTimeout(() => {
      page.writeTimer = undefined;
      writeRecord(page);
    }, WRITE_DELAY_MS);
}

/**
 * Writes new fields of a page's record into its history entry. Only the current entry can be written: for a covered
 * page, the fields wait until the user comes back to it, and `stack.ts` calls this again.
 */
export function writeRecord(page: Page) {
  const entry = currentEntry();
  // Not by their keys, which may differ: a tab's key is its route, and a kept page gets a new entry, with a new key, at
  // each visit.
  const isOfPage = entry?.depth === page.depth && addressNow().route === page.route;
  if (!page.unwrittenRecord || !isOfPage) return;
  addToRecord(page.unwrittenRecord);
  // The current entry may be an extra one (`over`), which keeps "back" inside the app for a while. That entry is
  // removed later: so the fields stay in `unwrittenRecord`, to be written into the page's own entry as well.
  if (!entry.over) page.unwrittenRecord = undefined;
}
