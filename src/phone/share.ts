import { Share } from '@capacitor/share';
import { copy } from './clipboard';

export interface Shared {
  title: string;
  text?: string;
  url: string;
}

/** Opens the phone's share sheet; where there is none, the link is ready to be pasted. */
export async function share(shared: Shared) {
  if ((await Share.canShare()).value) {
    // Closing the sheet counts as a failure there; it is the person's choice.
    return void (await Share.share(shared).catch((error: Error) => {
      if (!/abort|cancel/i.test(`${error.name} ${error.message}`)) throw error;
    }));
  }
  await copy(shared.url, '链接已复制，快去发给好友吧');
}
