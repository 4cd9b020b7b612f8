import { inTime } from './patience';
import { shell } from './system';
import { showModal, showToast } from '@/core/dialogs';

async function write(text: string | Promise<string>) {
  if (shell() !== 'web') return (await import('./handOver')).copyText(await text);
  if (typeof text === 'string' || !('ClipboardItem' in window))
    return navigator.clipboard.writeText(await text);
  // It begins in the tap, and waits for the text by itself.
  const blob = text.then((words) => new Blob([words], { type: 'text/plain' }));
  return navigator.clipboard.write([new ClipboardItem({ 'text/plain': blob })]);
}

/** In milliseconds: soon enough after the tap for the other way to copy. */
const PATIENCE = 1500;

/** In time, but for the text that may still be on its way. */
async function written(text: string | Promise<string>) {
  const writing = write(text);
  // Until the text is there, that fails only with it.
  await Promise.race([writing, text]);
  return inTime(writing, PATIENCE);
}

/**
 * Copies a text, answers whether it did, and says so; with no words for it, only that it failed. iPhones copy only
 * straight from a tap: what still has to be asked for is given as a promise.
 */
export async function copy(text: string | Promise<string>, done = '') {
  const copied = await written(text).then(
    () => true,
    async () => copyBySelecting(await text),
  );
  if (!copied) showUncopied(await text);
  else if (done) showToast({ title: done });
  return copied;
}

/** What has a link in it stands nowhere else. */
function showUncopied(text: string) {
  if (!/https?:/.test(text)) showToast({ title: '复制失败，请长按文字复制' });
  else showModal({ title: '复制失败，请长按文字复制', content: text, showCancel: false });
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
