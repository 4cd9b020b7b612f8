import { mall } from '../base/call';

/** Keeps a file at the mall, and answers the whole address at which it shows. */
export const keepFile = mall<{ file: string }, { url: string }>('upload.file', { sends: 'file' });
