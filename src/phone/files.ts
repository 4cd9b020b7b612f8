import { shell } from './system';
import { showRefusal } from '@/core/actions';
import { showToast } from '@/core/dialogs';

/** A second tap within this time opens no second file chooser. */
const DOUBLE_TAP_MS = 1000;

/**
 * Opens the phone's file chooser, and passes the chosen files to `take`. `onClosed` is called when the chooser closes,
 * also without a choice.
 *
 * iPhones open the chooser only right after a tap, so nothing may be loaded before. Not all phones report that it was
 * closed without a choice, so the returned promise resolves after `DOUBLE_TAP_MS` at the latest.
 */
function choose(
  attributes: Partial<Pick<HTMLInputElement, 'accept' | 'capture' | 'multiple'>>,
  take: (files: File[]) => void,
  onClosed = () => {},
) {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', hidden: true, ...attributes });
  // Some phones ignore the choice if the field isn't in the page.
  document.body.append(input);
  return new Promise<void>((done) => {
    input.oncancel = input.onchange = () => {
      onClosed();
      done();
      input.remove();
      if (input.files?.length) take([...input.files]);
    };
    setTimeout(done, DOUBLE_TAP_MS);
    input.click();
  });
}

export type PhotoSource = 'album' | 'camera';

/** Without `from`, the user chooses between camera and album. */
export interface PhotosWanted {
  count?: number;
  from?: PhotoSource;
}

/**
 * Lets the user take or choose photos, and passes their addresses to `take`. Before an upload, `smaller` (photos.ts)
 * shrinks them.
 */
export async function pickPhotos({ count = 1, from }: PhotosWanted, take: (photos: string[]) => void) {
  function pass(photos: string[]) {
    if (photos.length) take(photos.slice(0, count));
    const surplus = photos.length - count;
    if (surplus > 0) showToast({ title: `只能再添加${count}张，有${surplus}张没有添加` });
  }
  if (shell() !== 'web') return pass(await (await import('./camera')).takePhotos(count, from));
  const capture = from === 'camera' ? 'environment' : '';
  await choose({ accept: 'image/*', multiple: count > 1, ...(capture && { capture }) }, (files) =>
    pass(files.map((file) => URL.createObjectURL(file))),
  );
}

/** Lets the user record or choose a video, and passes its address to `take`. */
export async function pickVideo(megabytes: number, take: (video: string) => void) {
  // In the Android app the field opens either the camera or the album, depending on `capture`: so the user is asked
  // first. Elsewhere the phone's file chooser itself also offers the camera.
  const chosen =
    shell() === 'android'
      ? await (await import('./camera')).chooseSource('拍摄')
      : { source: 'album', onClosed: undefined };
  if (!chosen) return;
  await choose(
    { accept: 'video/*', ...(chosen.source === 'camera' && { capture: 'environment' }) },
    ([video]) => {
      // Refuses a large video at once, not after its upload.
      if (video!.size > megabytes * 1024 * 1024) return showRefusal(`视频不能超过${megabytes}MB`);
      take(URL.createObjectURL(video!));
    },
    chosen.onClosed,
  );
}
