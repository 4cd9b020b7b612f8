import { Share } from '@capacitor/share';
import { phone } from './index';
import { showToast } from '@/core/dialogs';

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
  await phone.copy(shared.url);
  showToast({ title: '链接已复制，快去发给好友吧', icon: 'none' });
}
