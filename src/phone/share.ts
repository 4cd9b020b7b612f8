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
 * Whether the user has closed the share sheet. Browsers report that as an error, with the same name as a sheet that
 * couldn't open.
 */
function isCancelled(failure: unknown) {
  const { name, message } = Object(failure) as Error;
  return /abort|cancel/i.test(`${name} ${message}`) && !/error|fail/i.test(message);
}

/** After this time the user can tap again, if no sheet has opened. */
const OPENING_TIMEOUT_MS = 4000;

/** A sheet is open, or was requested but never opened: the browser would refuse another one. */
let isPending = false;

/** Opens the phone's share sheet. If that isn't possible, copies the link instead. */
export async function share(shared: Shared) {
  if (!isPending) {
    isPending = true;
    const closed = openSheet(shared)
      .then(() => true, isCancelled)
      .finally(() => (isPending = false));
    if (await withTimeout(closed, OPENING_TIMEOUT_MS).catch(() => true)) return;
  }
  await copy(shared.url, '链接已复制，快去发给好友吧');
}
