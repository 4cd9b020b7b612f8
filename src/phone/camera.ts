import { Camera, CameraResultType, CameraSource } from '@capacitor/camera';
import { saveBeforeCamera, takeRestoredPhoto } from './behindCamera';
import type { PhotoSource } from './files';
import { moveToMemory } from './newPhotos';
import { shell } from './system';
import { showActionSheet } from '@/core/dialogs';

const quality = 80;
const sources = { album: CameraSource.Photos, camera: CameraSource.Camera };

const askSource = (cameraLabel: string) =>
  new Promise<PhotoSource | undefined>((resolve) =>
    showActionSheet({
      itemList: [cameraLabel, '从相册选择'],
      success: ({ tapIndex }) => resolve(tapIndex ? 'album' : 'camera'),
      fail: () => resolve(undefined),
    }),
  );

/**
 * Asks the user whether to open the camera or the album, unless `from` says so. `cameraLabel` is the text of the choice
 * for the camera. Returns the chosen source, and `onClosed`: a function to call once the camera or album is closed.
 * Returns undefined if the user has cancelled.
 */
export async function chooseSource(cameraLabel: string, from?: PhotoSource) {
  // Remembers the tapped button before the sheet takes the focus.
  const asker = document.activeElement?.closest('button');
  const source = from ?? (await askSource(cameraLabel));
  // Android may kill the app behind the camera: the app's state is saved until the camera is closed.
  return source && { source, onClosed: shell() === 'android' ? saveBeforeCamera(asker) : () => {} };
}

/** The message for the user in place of an English error of the plugin. Actions show a thrown text as it is. */
function reasonOf(message: string) {
  if (/denied/i.test(message)) return '请在系统设置中允许使用相机和相册';
  if (/camera.*(available|activity)/i.test(message)) return '这台手机没有可用的相机，请从相册选择';
  return '没有取到照片，请重试';
}

/** Gets photos from the phone's camera or album, in the phone apps; none if the user cancels. */
export async function takePhotos(count: number, from?: PhotoSource): Promise<string[]> {
  // If Android has killed the app behind the camera, the restored form asks for a photo again, and gets the one
  // that was taken then.
  const photo = takeRestoredPhoto();
  if (photo) return [photo];
  const chosen = await chooseSource('拍照', from);
  if (!chosen) return [];
  const source = sources[chosen.source];
  try {
    if (source === CameraSource.Photos && count > 1) {
      const { photos } = await Camera.pickImages({ quality, limit: count });
      return photos.map(({ webPath }) => webPath);
    }
    const { webPath } = await Camera.getPhoto({ quality, source, resultType: CameraResultType.Uri });
    // Android's camera stores the photo in a folder that other apps can read, up to Android 10.
    const isInSharedFolder = source === CameraSource.Camera && shell() === 'android';
    return [isInSharedFolder ? await moveToMemory(webPath!) : webPath!];
  } catch (error) {
    const { message } = error as Error;
    if (/cancel/i.test(message)) return [];
    throw reasonOf(message);
  } finally {
    chosen.onClosed();
  }
}
