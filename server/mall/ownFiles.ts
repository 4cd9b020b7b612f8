import { uploadedPath } from '../base/upload';
import { isFiles, type FormItem, type FormValues } from '@/resources/mall/pages/formField';

/** Pictures and videos that were uploaded here, each where it belongs; nobody's form leads elsewhere. */
export function ownFiles(items: FormItem[], values: FormValues) {
  items.forEach(({ id }, at) => {
    if (!isFiles(id)) return;
    const said = (values[at] as string[] | undefined) ?? [];
    values[at] = said.map((file) => {
      const path = uploadedPath(file) ?? '';
      return path.endsWith('.mp4') === (id === 'uvideo') ? path : '';
    });
  });
  return values;
}
