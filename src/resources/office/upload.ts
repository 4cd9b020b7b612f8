import { shopCall, type OfficeCall } from './call';
import { keepFile, type FileToKeep } from '../base/upload';

/** Keeps a picture for an office. Whoever is logged into that of a shop alone is nobody to the mall. */
export const keepPicture: OfficeCall<FileToKeep, { url: string }> = {
  mall: keepFile,
  shop: shopCall('upload', { sends: 'file', changes: false, gone: keepFile.gone }),
};
