import { copy } from './clipboard';
import { isPhoneBrowser, shell } from './system';
import { confirm, showToast } from '@/core/dialogs';

/**
 * The first phone number in a text; none if its digits are masked. A comma makes the phone wait before it dials an
 * extension.
 */
export function dialable(text: unknown) {
  const [number] = /(?<![\d*])\+?\d[\d -]*\d(?![\d*])/.exec(String(text ?? '')) ?? [];
  return number?.replaceAll(' ', '').replace(/^(\d{3,4}-\d{7,8})-(\d{3,4})$/, '$1,$2');
}

/** Opens the phone's dialler with the number in the text. On a desktop computer, offers to copy it. */
export async function call(text: unknown) {
  const number = dialable(text);
  if (!number) return showToast({ title: '暂无联系电话' });
  const inBrowser = isPhoneBrowser();
  // Browsers may ignore the link: the user can dial the number by hand.
  if (inBrowser) showToast({ title: `电话：${number}`, duration: 5000 });
  if (inBrowser || shell() !== 'web') return void (location.href = `tel:${number}`);
  const copies = await confirm(number, { title: '请用手机拨打', confirmText: '复制号码' });
  if (copies) await copy(number);
}
