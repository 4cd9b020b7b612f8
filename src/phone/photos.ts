import { Camera, CameraResultType, CameraSource } from '@capacitor/camera';
import { Capacitor } from '@capacitor/core';
import { showActionSheet } from '@/core/dialogs';

const size = { quality: 80, width: 1600, height: 1600 };

/** A browser's own picker offers the camera and the album by itself. */
function askSource() {
  if (!Capacitor.isNativePlatform()) return CameraSource.Photos;
  return new Promise<CameraSource | undefined>((resolve) =>
    showActionSheet({
      itemList: ['拍照', '从相册选择'],
      success: ({ tapIndex }) => resolve([CameraSource.Camera, CameraSource.Photos][tapIndex]),
      fail: () => resolve(undefined),
    }),
  );
}

/** Addresses of new or chosen photos, to show and to upload; none when the person changes their mind. */
export async function pickPhotos(count: number): Promise<string[]> {
  const source = await askSource();
  if (!source) return [];
  try {
    if (source === CameraSource.Photos && count > 1) {
      const { photos } = await Camera.pickImages({ ...size, limit: count });
      return photos.slice(0, count).map((photo) => photo.webPath);
    }
    const photo = await Camera.getPhoto({ ...size, source, resultType: CameraResultType.Uri });
    return [photo.webPath!];
  } catch (error) {
    const { message } = error as Error;
    if (/cancel/i.test(message)) return [];
    throw /denied/i.test(message) ? '请在系统设置中允许使用相机和相册' : error;
  }
}
