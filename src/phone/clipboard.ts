import { withTimeout } from './patience';
import { shell } from './system';
import { showModal, showToast } from '@/core/dialogs';

async function write(text: string | Promise<string>) {
  // In the phone apps, a plugin copies the text.
  if (shell() !== 'web') return (await import('./handOver')).copyText(await text);
  if (typeof text === 'string' || !('ClipboardItem' in window))
    return navigator.clipboard.writeText(await text);
  // `clipboard.write` must be called right after the tap; the clipboard then waits for the text.
  const blob = text.then((words) => new Blob([words], { type: 'text/plain' }));
  return navigator.clipboard.write([new ClipboardItem({ 'text/plain': blob })]);
}

/** After this time, the text is copied in another way, which only works shortly after a tap. */
const TIMEOUT_MS = 1500;

/** Fails after a timeout, which starts once the text is there. */
async function writeInTime(text: string | Promise<string>) {
  const writing = write(text);
  // Waits for the text: an error of its request is thrown here.
  await Promise.race([writing, text]);
  return withTimeout(writing, TIMEOUT_MS);
}

/**
 * Copies a text, and returns whether that worked. Shows the message `done`, if given, or that it failed. iPhones copy
 * only right after a tap: a text that has to be requested first is passed as a promise.
 */
export async function copy(text: string | Promise<string>, done = '') {
  const copied = await writeInTime(text).then(
    () => true,
    async () => copyBySelecting(await text),
  );
  if (!copied) showUncopied(await text);
  else if (done) showToast({ title: done });
  return copied;
}

/** Tells the user to copy by hand. A text with a link is shown, as it isn't on the page. */
function showUncopied(text: string) {
  if (!/https?:/.test(text)) showToast({ title: '复制失败，请长按文字复制' });
  else showModal({ title: '复制失败，请长按文字复制', content: text, showCancel: false });
}

/** Copies by the older way: browsers close the new clipboard functions to pages without https. */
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
