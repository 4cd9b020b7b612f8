import { shell } from './system';
import { showRefusal } from '@/core/actions';
import { showToast } from '@/core/dialogs';

/** In milliseconds: a second tap within this time belongs to the first, and opens no other chooser. */
const DOUBLE_TAP = 1000;

/**
 * Hands over what a person chooses. iPhones open a chooser only straight from a tap: nothing is fetched or waited for
 * before it. Not all phones tell that it was closed: nobody waits for an answer, and one counts whenever it comes.
 */
function choose(
  how: Partial<Pick<HTMLInputElement, 'accept' | 'capture' | 'multiple'>>,
  take: (files: File[]) => void,
  closed = () => {},
) {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', hidden: true, ...how });
  // Some phones forget one that stands nowhere.
  document.body.append(input);
  return new Promise<void>((done) => {
    input.oncancel = input.onchange = () => {
      closed();
      done();
      input.remove();
      if (input.files?.length) take([...input.files]);
    };
    setTimeout(done, DOUBLE_TAP);
    input.click();
  });
}

export type PhotoSource = 'album' | 'camera';

/** Without `from` the person says where photos come from: by a browser's own chooser, or by ours in the phone apps. */
export interface PhotosWanted {
  count?: number;
  from?: PhotoSource;
}

/** Hands over the addresses of new or chosen photos, to show them; `smaller` (photos.ts) makes them ready to be sent. */
export async function pickPhotos({ count = 1, from }: PhotosWanted, take: (photos: string[]) => void) {
  function hand(photos: string[]) {
    if (photos.length) take(photos.slice(0, count));
    const left = photos.length - count;
    if (left > 0) showToast({ title: `只能再添加${count}张，有${left}张没有添加` });
  }
  if (shell() !== 'web') return hand(await (await import('./camera')).takePhotos(count, from));
  const capture = from === 'camera' ? 'environment' : '';
  await choose({ accept: 'image/*', multiple: count > 1, ...(capture && { capture }) }, (files) =>
    hand(files.map((file) => URL.createObjectURL(file))),
  );
}

/** Hands over the address of a new or chosen video, to show and to upload. */
export async function pickVideo(megabytes: number, take: (video: string) => void) {
  // An Android app offers the camera or the album, by what the field says.
  const left =
    shell() === 'android'
      ? await (await import('./camera')).leaveFor('拍摄')
      : { source: 'album', comeBack: undefined };
  if (!left) return;
  await choose(
    { accept: 'video/*', ...(left.source === 'camera' && { capture: 'environment' }) },
    ([video]) => {
      // Nobody waits for an upload that the server won't take.
      if (video!.size > megabytes * 1024 * 1024) return showRefusal(`视频不能超过${megabytes}MB`);
      take(URL.createObjectURL(video!));
    },
    left.comeBack,
  );
}
