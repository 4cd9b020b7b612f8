import { Clipboard } from '@capacitor/clipboard';

export const copy = (text: string) => Clipboard.write({ string: text });
