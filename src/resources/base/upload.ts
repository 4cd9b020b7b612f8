import { mall, NOT_KEPT, upload } from './call';

/** The most that a picture, a video and a sound can have. */
export const PICTURE_MB = 10;
export const VIDEO_MB = 50;
export const SOUND_MB = 5;

/** `id` is the order that it is about, if any. */
export interface FileToKeep {
  file: string;
  id: number | string;
}

/** Keeps a picture, a video or a sound at the mall, and answers the whole address at which it shows. */
export const keepFile = mall<FileToKeep, { url: string }>('upload.file', {
  sends: 'file',
  changes: false,
  gone: { url: NOT_KEPT },
  megabytes: VIDEO_MB,
});

/** Keeps a photo that goes with a form, and answers the path at which it shows. */
export const keepPhoto = upload('/facility/upload', { changes: false });
