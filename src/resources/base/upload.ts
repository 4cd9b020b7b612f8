import { mall, UPLOAD_FAILED, upload } from './call';

/** Maximum sizes in megabytes. */
export const PICTURE_MB = 10;
export const VIDEO_MB = 50;
export const SOUND_MB = 5;

/** `file` is the address that the phone gave the file. `id` is the order that a photo is about, otherwise empty. */
export interface FileUpload {
  file: string;
  id: number | string;
}

/** Uploads a picture, a video or a sound to the mall, and answers its URL. */
export const uploadFile = mall<FileUpload, { url: string }>('upload.file', {
  sends: 'file',
  // A file alone changes no record: if the answer is lost, the user can simply upload it again.
  changes: false,
  // The message if the answer has no `url`.
  gone: { url: UPLOAD_FAILED },
  // The largest of the three sizes: the server checks the limit for the file's type.
  megabytes: VIDEO_MB,
});

/** Uploads a photo for a form, and answers its path on the own server. */
export const uploadPhoto = upload('/facility/upload', { changes: false });
