import { mall } from './call';

export const VIDEO_MB = 50;

/** Keeps a picture or a video at the mall, and answers the whole address at which it shows. */
export const keepFile = mall<{ file: string }, { url: string }>('upload.file', {
  ...{ sends: 'file', megabytes: VIDEO_MB },
});
