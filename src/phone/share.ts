import { copy } from './clipboard';
import { inTime } from './patience';
import { shell } from './system';

export interface Shared {
  title: string;
  text?: string;
  url: string;
}

async function openSheet(shared: Shared) {
  if (shell() !== 'web') return (await import('./handOver')).openShareSheet(shared);
  // Browsers without one refuse here as well.
  await navigator.share(shared);
}

/** Closing the sheet counts as a failure; it is the person's choice. Where none could open, browsers call it by the same name. */
function isChoice(failure: unknown) {
  const { name, message } = Object(failure) as Error;
  return /abort|cancel/i.test(`${name} ${message}`) && !/error|fail/i.test(message);
}

/** In milliseconds: whoever has no sheet before them by then can tap again. */
const PATIENCE = 4000;

/** A sheet is open, or was asked for and never came: another one would be refused. */
let isAsked = false;

/** Opens the phone's share sheet; where there is none, or it is refused, the link is ready to be pasted. */
export async function share(shared: Shared) {
  if (!isAsked) {
    isAsked = true;
    const closed = openSheet(shared)
      .then(() => true, isChoice)
      .finally(() => (isAsked = false));
    if (await inTime(closed, PATIENCE).catch(() => true)) return;
  }
  await copy(shared.url, '链接已复制，快去发给好友吧');
}
