import { isRefusal, saveToAlbum } from './albumFiles';
import { openAppSettings } from './permissions';
import { confirm, showLoading, showToast } from '@/core/dialogs';

/** Saves one after the other, as of several downloads at once some browsers keep only the last; answers what failed. */
async function save(urls: string[], kind: string): Promise<unknown> {
  const uncover = showLoading({ title: `${kind === 'image' ? '图片' : '视频'}保存中`, mask: true });
  try {
    for (const url of urls) await saveToAlbum(url, kind);
  } catch (failure) {
    return failure;
  } finally {
    uncover();
  }
}

/**
 * Saves pictures or videos to the phone's album, all or none counted as done. It tells by itself how that went,
 * and answers whether it did.
 */
export async function batchSave(urls: string | string[], kind = 'image') {
  let failure = await save([urls].flat(), kind);
  if (isRefusal(failure)) {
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
