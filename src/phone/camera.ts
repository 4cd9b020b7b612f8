import { Camera, CameraResultType, CameraSource } from '@capacitor/camera';
import { leaveForCamera, photoBrought } from './behindCamera';
import type { PhotoSource } from './files';
import { shell } from './system';
import { showActionSheet } from '@/core/dialogs';

const quality = 80;
const sources = { album: CameraSource.Photos, camera: CameraSource.Camera };

const askSource = () =>
  new Promise<CameraSource | undefined>((resolve) =>
    showActionSheet({
      itemList: ['拍照', '从相册选择'],
      success: ({ tapIndex }) => resolve([CameraSource.Camera, CameraSource.Photos][tapIndex]),
      fail: () => resolve(undefined),
    }),
  );

/** What the plugin says in English, in words that help. */
function reasonOf(message: string) {
  if (/denied/i.test(message)) return '请在系统设置中允许使用相机和相册';
  if (/camera.*(available|activity)/i.test(message)) return '这台手机没有可用的相机，请从相册选择';
  return '没有取到照片，请重试';
}

/** Photos from the camera or the album of a phone app; none when the person changes their mind. */
export async function takePhotos(count: number, from?: PhotoSource): Promise<string[]> {
  const photo = photoBrought();
  if (photo) return [photo];
  // The sheet that asks takes the focus from it.
  const asker = document.activeElement?.closest('button');
  const source = from ? sources[from] : await askSource();
  if (!source) return [];
  const comeBack = shell() === 'android' ? leaveForCamera(asker) : undefined;
  try {
    if (source === CameraSource.Photos && count > 1) {
      const { photos } = await Camera.pickImages({ quality, limit: count });
      return photos.map(({ webPath }) => webPath);
    }
    const { webPath } = await Camera.getPhoto({ quality, source, resultType: CameraResultType.Uri });
    return [webPath!];
  } catch (error) {
    const { message } = error as Error;
    if (/cancel/i.test(message)) return [];
    throw reasonOf(message);
  } finally {
    comeBack?.();
  }
}
