import { Capacitor } from '@capacitor/core';
import { returned } from './returned';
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

/** In milliseconds: how long a chosen video may take to arrive once the picker has closed. */
const ARRIVAL = 2000;

/** Older phones don't tell that a picker was closed. Before it opens they may ask whether the camera can be used. */
async function pickerClosed() {
  do {
    await returned();
    await new Promise((resolve) => setTimeout(resolve, ARRIVAL));
  } while (document.hidden);
}

/** The address of a new or chosen video, to show and to upload; none when the person changes their mind. */
export async function pickVideo(megabytes: number): Promise<string[]> {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept: 'video/*', hidden: true });
  // An Android app offers the camera or the album, by what the field says.
  if (Capacitor.getPlatform() === 'android') {
    const isNew = await askWhether();
    if (isNew === undefined) return [];
    if (isNew) input.setAttribute('capture', 'environment');
  }
  // Some phones forget one that stands nowhere.
  document.body.append(input);
  await new Promise((done) => {
    input.onchange = input.oncancel = done;
    void pickerClosed().then(done);
    // Nor do all of them leave the app for it; while it is open, nobody can tap anything else.
    addEventListener('pointerdown', done, { once: true, capture: true });
    input.click();
  });
  input.remove();
  const video = input.files?.[0];
  if (!video) return [];
  // Nobody waits for an upload that the server won't take.
  if (video.size > megabytes * 1024 * 1024) throw `视频不能超过${megabytes}MB`;
  return [URL.createObjectURL(video)];
}
