import { Clipboard } from '@capacitor/clipboard';
import { Share, type ShareOptions } from '@capacitor/share';

/** What the phone apps have for it; a browser's own ways stand in `clipboard` and `share`. */
export const copyText = (string: string) => Clipboard.write({ string });
export const openShareSheet = async (shared: ShareOptions) => void (await Share.share(shared));
