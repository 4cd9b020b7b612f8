import { Clipboard } from '@capacitor/clipboard';

export const copy = (text: string) => Clipboard.write({ string: text }).catch(() => copyBySelecting(text));

/** Browsers keep their clipboard from pages that came over plain http, but not what is selected there. */
function copyBySelecting(text: string) {
  const field = document.createElement('textarea');
  field.value = text;
  field.style.position = 'fixed';
  document.body.append(field);
  field.select();
  const copied = document.execCommand('copy');
  field.remove();
  if (!copied) throw new Error('复制失败，请长按文字复制');
}
