import { uploadedPath } from '../base/upload';
import { isFileField, type FormItem, type FormValues } from '@/resources/mall/pages/formField';

/**
 * Empties the file fields of a form that don't hold what they ask for, a picture or a video uploaded to this server: so
 * no form links to other sites.
 */
export function keepUploadedFiles(items: FormItem[], values: FormValues) {
  items.forEach(({ id }, at) => {
    if (!isFileField(id)) return;
    const files = (values[at] as string[] | undefined) ?? [];
    values[at] = files.map((file) => {
      const path = uploadedPath(file) ?? '';
      return path.endsWith('.mp4') === (id === 'uvideo') ? path : '';
    });
  });
  return values;
}
