import { Camera, CameraResultType, CameraSource } from '@capacitor/camera';
import { saveBeforeCamera, takeRestoredPhoto } from './behindCamera';
import type { PhotoSource } from './files';
import { moveToMemory } from './newPhotos';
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
 * Before the camera or the album opens: asks the user which of them, unless `from` says so; `shoot` is the label for
 * the camera. Returns the source, and a function to call once it is closed; undefined if the user has cancelled.
 */
export async function chooseSource(shoot: string, from?: PhotoSource) {
  // Remembers the tapped button before the sheet takes the focus.
  const asker = document.activeElement?.closest('button');
  const source = from ?? (await askSource(shoot));
  return source && { source, comeBack: shell() === 'android' ? saveBeforeCamera(asker) : () => {} };
}

/** The message for the user for an English error of the plugin. */
function reasonOf(message: string) {
  if (/denied/i.test(message)) return '请在系统设置中允许使用相机和相册';
  if (/camera.*(available|activity)/i.test(message)) return '这台手机没有可用的相机，请从相册选择';
  return '没有取到照片，请重试';
}

/** Gets photos from the phone's camera or album, in the phone apps; none if the user cancels. */
export async function takePhotos(count: number, from?: PhotoSource): Promise<string[]> {
  const photo = takeRestoredPhoto();
  if (photo) return [photo];
  const opened = await chooseSource('拍照', from);
  if (!opened) return [];
  const source = sources[opened.source];
  try {
    if (source === CameraSource.Photos && count > 1) {
      const { photos } = await Camera.pickImages({ quality, limit: count });
      return photos.map(({ webPath }) => webPath);
    }
    const { webPath } = await Camera.getPhoto({ quality, source, resultType: CameraResultType.Uri });
    const isNew = source === CameraSource.Camera && shell() === 'android';
    return [isNew ? await moveToMemory(webPath!) : webPath!];
  } catch (error) {
    const { message } = error as Error;
    if (/cancel/i.test(message)) return [];
    throw reasonOf(message);
  } finally {
    opened.comeBack();
  }
}
