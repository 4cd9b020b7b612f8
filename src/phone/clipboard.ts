import { shell } from './system';
import { showToast } from '@/core/dialogs';

async function write(text: string | Promise<string>) {
  if (shell() !== 'web') return (await import('./handOver')).copyText(await text);
  if (typeof text === 'string' || !('ClipboardItem' in window))
    return navigator.clipboard.writeText(await text);
  // It begins in the tap, and waits for the text by itself.
  const blob = text.then((words) => new Blob([words], { type: 'text/plain' }));
  return navigator.clipboard.write([new ClipboardItem({ 'text/plain': blob })]);
}

/**
 * Copies a text, answers whether it did, and says so; with no words for it, only that it failed. iPhones copy only
 * straight from a tap: what still has to be asked for is given as a promise.
 */
export async function copy(text: string | Promise<string>, done = '') {
  const copied = await write(text).then(
    () => true,
    async () => copyBySelecting(await text),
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
