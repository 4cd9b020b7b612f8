import { shopCall, type OfficeCall } from './call';
import { uploadFile, type FileUpload } from '../base/upload';

/**
 * Uploads a picture for an office. A shop's own login isn't valid for the mall's upload, so shops have a call of their
 * own.
 */
export const uploadPicture: OfficeCall<FileUpload, { url: string }> = {
  mall: uploadFile,
  // `changes: false`: an upload can simply be repeated, as for `uploadFile`.
  shop: shopCall('upload', { sends: 'file', changes: false, gone: uploadFile.gone }),
};
