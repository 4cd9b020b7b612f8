import { mall } from './call';

export const VIDEO_MB = 50;
export const SOUND_MB = 5;

/** Keeps a picture, a video or a sound at the mall, and answers the whole address at which it shows. */
export const keepFile = mall<{ file: string }, { url: string }>('upload.file', {
  sends: 'file',
  megabytes: VIDEO_MB,
});
