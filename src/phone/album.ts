import { isRefusal, keepable, saveToAlbum } from './albumFiles';
import { openAppSettings } from './permissions';
import { isPhoneBrowser } from './system';
import { confirm, showLoading, showToast } from '@/core/dialogs';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';

/** Answers what failed. */
async function covered(title: string, job: () => Promise<void>): Promise<unknown> {
  const uncover = showLoading({ title, mask: true });
  try {
    await job();
  } catch (failure) {
    return failure;
  } finally {
    uncover();
  }
}

/** One after the other: of several downloads at once some browsers keep only the last. */
const save = (urls: string[], kind: string) =>
  covered(`${kind === 'image' ? '图片' : '视频'}保存中`, async () => {
    for (const url of urls) await saveToAlbum(url, kind);
  });

/** Whoever holds a picture under their finger can save it in any browser. */
const show = (page: Page, urls: string[]) =>
  covered('图片加载中', async () => {
    const [{ preview }, pictures] = await Promise.all([import('./preview'), Promise.all(urls.map(keepable))]);
    if (page === stack.top) preview(pictures, 0, undefined, '长按图片保存');
  });

/**
 * Saves pictures or videos to the phone's album, all or none counted as done. It tells by itself how that went,
 * and answers whether it did; nothing where the person saves the pictures that they are shown.
 */
export async function batchSave(page: Page, urls: string | string[], kind = 'image') {
  // Browsers on phones may refuse downloads, and no page hears of that.
  const byHand = kind === 'image' && isPhoneBrowser();
  let failure = await (byHand ? show(page, [urls].flat()) : save([urls].flat(), kind));
  if (byHand && !failure) return;
  if (isRefusal(failure) && page === stack.top) {
    await confirm('您好,请先授权保存到相册权限', { showCancel: false });
    await openAppSettings();
    failure = await save([urls].flat(), kind);
    if (isRefusal(failure)) {
      await confirm('授权失败，请稍后重新获取', { showCancel: false });
      return false;
    }
  }
  showToast(failure ? { title: '下载失败', icon: 'error' } : { title: '保存成功' });
  return !failure;
}
