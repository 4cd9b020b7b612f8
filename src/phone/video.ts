import { Capacitor } from '@capacitor/core';
import { showRefusal } from '@/core/actions';
import { showActionSheet } from '@/core/dialogs';

/** Whether the person wants to film something now; undefined when they change their mind. */
const askWhether = () =>
  new Promise<boolean | undefined>((resolve) =>
    showActionSheet({
      itemList: ['拍摄', '从相册选择'],
      success: ({ tapIndex }) => resolve(tapIndex === 0),
      fail: () => resolve(undefined),
    }),
  );

/** In milliseconds: a second tap within this time belongs to the first, and opens no other picker. */
const DOUBLE_TAP = 1000;

/**
 * Hands over the address of a new or chosen video, to show and to upload. Not all phones tell that a picker was closed:
 * nobody waits for an answer, and one counts whenever it comes.
 */
export async function pickVideo(megabytes: number, take: (video: string) => void) {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept: 'video/*', hidden: true });
  // An Android app offers the camera or the album, by what the field says.
  if (Capacitor.getPlatform() === 'android') {
    const isNew = await askWhether();
    if (isNew === undefined) return;
    if (isNew) input.setAttribute('capture', 'environment');
  }
  // Some phones forget one that stands nowhere.
  document.body.append(input);
  await new Promise<void>((done) => {
    input.oncancel = input.onchange = () => {
      done();
      input.remove();
      const video = input.files?.[0];
      if (!video) return;
      // Nobody waits for an upload that the server won't take.
      if (video.size > megabytes * 1024 * 1024) return showRefusal(`视频不能超过${megabytes}MB`);
      take(URL.createObjectURL(video));
    };
    setTimeout(done, DOUBLE_TAP);
    input.click();
  });
}
