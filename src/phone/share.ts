import { copy } from './clipboard';
import { withTimeout } from './patience';
import { shell } from './system';

export interface Shared {
  title: string;
  text?: string;
  url: string;
}

async function openSheet(shared: Shared) {
  if (shell() !== 'web') return (await import('./handOver')).openShareSheet(shared);
  // Throws in browsers without a share sheet.
  await navigator.share(shared);
}

/**
 * Whether the error only means that the user has closed the share sheet. Browsers use the same name, "AbortError", if
 * the sheet couldn't open: then the message tells of an error or a failure.
 */
function isCancelled(failure: unknown) {
  const { name, message } = Object(failure) as Error;
  return /abort|cancel/i.test(`${name} ${message}`) && !/error|fail/i.test(message);
}

/** After this time the user can tap again: the sheet is still open, or never has opened. */
const OPENING_TIMEOUT_MS = 4000;

/** A sheet is open, or was requested but never opened: the browser would refuse another one. */
let isPending = false;

/** Opens the phone's share sheet. If that isn't possible, copies the link instead. */
export async function share(shared: Shared) {
  if (!isPending) {
    isPending = true;
    /** Whether the user has shared the link, or has closed the sheet; false if the sheet couldn't open. */
    const hasOpened = openSheet(shared)
      .then(() => true, isCancelled)
      .finally(() => (isPending = false));
    // After the timeout the sheet may be open, so nothing is copied. If none has opened, the next tap copies the link.
    if (await withTimeout(hasOpened, OPENING_TIMEOUT_MS).catch(() => true)) return;
  }
  await copy(shared.url, '链接已复制，快去发给好友吧');
}
