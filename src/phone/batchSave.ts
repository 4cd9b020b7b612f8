import { allowAlbum, saveToAlbum } from './album';
import { openAppSettings } from './permissions';
import { confirm, hideLoading, showLoading, showToast } from '@/core/dialogs';

/**
 * Saves pictures or videos to the phone's album, all or none counted as done. It tells by itself how that went,
 * and answers whether it did.
 */
export async function batchSave(urls: string | string[], kind = 'image') {
  if (!(await allowAlbum())) {
    await confirm('您好,请先授权保存到相册权限', { showCancel: false });
    await openAppSettings();
    if (!(await allowAlbum())) {
      await confirm('授权失败，请稍后重新获取', { showCancel: false });
      return false;
    }
  }
  showLoading({ title: `${kind === 'image' ? '图片' : '视频'}保存中`, mask: true });
  const saved = await saveEach([urls].flat(), kind).then(
    () => true,
    () => false,
  );
  hideLoading();
  showToast(saved ? { title: '保存成功' } : { title: '下载失败', icon: 'error' });
  return saved;
}

/** One after the other: of several downloads at once some browsers keep only the last. */
async function saveEach(urls: string[], kind: string) {
  for (const url of urls) await saveToAlbum(url, kind);
}
