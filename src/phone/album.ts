import { isRefusal as isAccessRefused, savableAddress, saveToAlbum } from './albumFiles';
import { openAppSettings } from './permissions';
import { isPhoneBrowser } from './system';
import { confirm, showLoading, showToast } from '@/core/dialogs';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';

/** Runs the job under a loading text. Returns the error if the job fails. */
async function runCovered(title: string, job: () => Promise<void>): Promise<unknown> {
  const uncover = showLoading({ title, mask: true });
  try {
    await job();
  } catch (failure) {
    return failure;
  } finally {
    uncover();
  }
}

/** Saves the files one after the other: of several downloads at the same time, some browsers keep only the last. */
const save = (urls: string[], kind: string) =>
  runCovered(`${kind === 'image' ? '图片' : '视频'}保存中`, async () => {
    for (const url of urls) await saveToAlbum(url, kind);
  });

/** Shows the pictures, so that the user can save them by a long press, as every browser allows. */
const showToSave = (page: Page, urls: string[]) =>
  runCovered('图片加载中', async () => {
    const [{ preview }, pictures] = await Promise.all([
      import('./preview'),
      Promise.all(urls.map(savableAddress)),
    ]);
    // `undefined`: nothing is left to do when the user closes the pictures.
    if (page === stack.top) preview(pictures, 0, undefined, '长按图片保存');
  });

/**
 * Saves pictures, or videos if `kind` is "video", to the phone's album, and shows the result. Returns true if all of
 * them were saved, and undefined if the pictures are only shown, for the user to save by a long press.
 */
export async function batchSave(page: Page, urls: string | string[], kind = 'image') {
  // Browsers on phones may refuse downloads without telling the page.
  const byLongPress = kind === 'image' && isPhoneBrowser();
  let failure = await (byLongPress ? showToSave(page, [urls].flat()) : save([urls].flat(), kind));
  if (byLongPress && !failure) return;
  if (isAccessRefused(failure) && page === stack.top) {
    await confirm('您好,请先授权保存到相册权限', { showCancel: false });
    await openAppSettings();
    failure = await save([urls].flat(), kind);
    if (isAccessRefused(failure)) {
      await confirm('授权失败，请稍后重新获取', { showCancel: false });
      return false;
    }
  }
  showToast(failure ? { title: '下载失败', icon: 'error' } : { title: '保存成功' });
  return !failure;
}
