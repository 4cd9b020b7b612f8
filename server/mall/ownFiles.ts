import { uploadedPath } from '../base/upload';
import { isFileField, type FormItem, type FormValues } from '@/resources/mall/pages/formField';

/**
 * Checks the files in the values of a form, by the form's fields (`items`). Only uploads to this server stay, a video
 * in a field for videos and a picture in all others: so no form links to other sites. Every other file becomes empty,
 * in `values` itself.
 */
export function keepUploadedFiles(items: FormItem[], values: FormValues) {
  items.forEach(({ id: fieldKind }, index) => {
    if (!isFileField(fieldKind)) return;
    const files = (values[index] as string[] | undefined) ?? [];
    values[index] = files.map((file) => {
      const path = uploadedPath(file) ?? '';
      const isForVideos = fieldKind === 'uvideo';
      return path.endsWith('.mp4') === isForVideos ? path : '';
    });
  });
  return values;
}
