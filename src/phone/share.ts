import { copy } from './clipboard';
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

/** Opens the phone's share sheet; where there is none, or it is refused, the link is ready to be pasted. */
export async function share(shared: Shared) {
  const isClosed = await openSheet(shared).then(
    () => true,
    // Closing the sheet counts as a failure there; it is the person's choice.
    ({ name, message }: Error) => /abort|cancel/i.test(`${name} ${message}`),
  );
  if (!isClosed) await copy(shared.url, '链接已复制，快去发给好友吧');
}
