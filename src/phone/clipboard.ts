import { Clipboard } from '@capacitor/clipboard';
import { showToast } from '@/core/dialogs';

/** Copies a text, answers whether it did, and says so; with no words for it, only that it failed. */
export async function copy(text: string, done = '') {
  const copied = await Clipboard.write({ string: text }).then(
    () => true,
    () => copyBySelecting(text),
  );
  if (!copied) showToast({ title: '复制失败，请长按文字复制', icon: 'none' });
  else if (done) showToast({ title: done, icon: 'none' });
  return copied;
}

/** Browsers keep their clipboard from pages that came over plain http, but not what is selected there. */
function copyBySelecting(text: string) {
  const before = document.activeElement as HTMLElement | null;
  const field = document.createElement('textarea');
  field.value = text;
  field.style.position = 'fixed';
  document.body.append(field);
  field.select();
  const copied = document.execCommand('copy');
  field.remove();
  before?.focus({ preventScroll: true });
  return copied;
}
