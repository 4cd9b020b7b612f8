import { Camera, CameraResultType, CameraSource } from '@capacitor/camera';
import { Capacitor } from '@capacitor/core';
import { showActionSheet } from '@/core/dialogs';

const LONGEST = 1600;
const size = { quality: 80, width: LONGEST, height: LONGEST };

/** A browser hands photos over as they are, and everybody's lists would load them. */
export async function smaller(source: string) {
  if (Capacitor.isNativePlatform()) return source;
  // What can't be drawn is for the server to refuse.
  const photo = await createImageBitmap(await (await fetch(source)).blob()).catch(() => undefined);
  const scale = photo ? LONGEST / Math.max(photo.width, photo.height) : 1;
  if (!photo || scale >= 1) return source;
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [photo.width, photo.height].map((side) => Math.round(side * scale)) as [
    number,
    number,
  ];
  const paper = canvas.getContext('2d')!;
  // A JPEG has no transparency, and would show it black.
  paper.fillStyle = '#fff';
  paper.fillRect(0, 0, canvas.width, canvas.height);
  paper.drawImage(photo, 0, 0, canvas.width, canvas.height);
  const drawn = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, 'image/jpeg', size.quality / 100),
  );
  return drawn ? URL.createObjectURL(drawn) : source;
}

const sources = { album: CameraSource.Photos, camera: CameraSource.Camera };
export type PhotoSource = keyof typeof sources;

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

/**
 * Addresses of new or chosen photos, to show and to upload; none when the person changes their mind. With `large` they
 * come at once, and are made smaller by whoever sends them. Without `from` the person says where they come from.
 */
export async function pickPhotos(count: number, large = false, from?: PhotoSource): Promise<string[]> {
  const ready = large ? (source: string) => source : smaller;
  const source = from ? sources[from] : await askSource();
  if (!source) return [];
  try {
    if (source === CameraSource.Photos && count > 1) {
      const { photos } = await Camera.pickImages({ ...size, limit: count });
      return await Promise.all(photos.slice(0, count).map((photo) => ready(photo.webPath)));
    }
    const photo = await Camera.getPhoto({
      ...size,
      source,
      webUseInput: true,
      resultType: CameraResultType.Uri,
    });
    return [await ready(photo.webPath!)];
  } catch (error) {
    const { message } = error as Error;
    if (/cancel/i.test(message)) return [];
    throw /denied/i.test(message) ? '请在系统设置中允许使用相机和相册' : error;
  }
}
