import { upload } from './call';

/** Keeps a photo that goes with a form, and answers the path at which it shows. */
export const keepPhoto = upload('/facility/upload');
