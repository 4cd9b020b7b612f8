import { Camera, CameraResultType, CameraSource } from '@capacitor/camera';
import { leaveForCamera, photoBrought } from './behindCamera';
import type { PhotoSource } from './files';
import { takeOut } from './newPhotos';
import { shell } from './system';
import { showActionSheet } from '@/core/dialogs';

const quality = 80;
const sources = { album: CameraSource.Photos, camera: CameraSource.Camera };

const askSource = (shoot: string) =>
  new Promise<PhotoSource | undefined>((resolve) =>
    showActionSheet({
      itemList: [shoot, '从相册选择'],
      success: ({ tapIndex }) => resolve(tapIndex ? 'album' : 'camera'),
      fail: () => resolve(undefined),
    }),
  );

/**
 * Asks where something is to come from, unless that is known; `shoot` is the word for a new one. Answers that, and what to
 * call once it is closed again; nothing when the person changes their mind.
 */
export async function leaveFor(shoot: string, from?: PhotoSource) {
  // The sheet that asks takes the focus from it.
  const asker = document.activeElement?.closest('button');
  const source = from ?? (await askSource(shoot));
  return source && { source, comeBack: shell() === 'android' ? leaveForCamera(asker) : () => {} };
}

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
  const left = await leaveFor('拍照', from);
  if (!left) return [];
  const source = sources[left.source];
  try {
    if (source === CameraSource.Photos && count > 1) {
      const { photos } = await Camera.pickImages({ quality, limit: count });
      return photos.map(({ webPath }) => webPath);
    }
    const { webPath } = await Camera.getPhoto({ quality, source, resultType: CameraResultType.Uri });
    const isNew = source === CameraSource.Camera && shell() === 'android';
    return [isNew ? await takeOut(webPath!) : webPath!];
  } catch (error) {
    const { message } = error as Error;
    if (/cancel/i.test(message)) return [];
    throw reasonOf(message);
  } finally {
    left.comeBack();
  }
}
