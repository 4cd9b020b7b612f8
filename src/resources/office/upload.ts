import { shopCall, type OfficeCall } from './call';
import { keepFile, type FileUpload } from '../base/upload';

/**
 * Uploads a picture for an office. A shop's own login isn't valid for the mall's upload, so shops have a call of their
 * own.
 */
export const keepPicture: OfficeCall<FileUpload, { url: string }> = {
  mall: keepFile,
  shop: shopCall('upload', { sends: 'file', changes: false, gone: keepFile.gone }),
};
