import { Clipboard } from '@capacitor/clipboard';
import { Share, type ShareOptions } from '@capacitor/share';

/** Clipboard and share sheet of the phone apps; `clipboard.ts` and `share.ts` have those of browsers. */
export const copyText = (string: string) => Clipboard.write({ string });
export const openShareSheet = async (shared: ShareOptions) => void (await Share.share(shared));
