import { useData } from '@/core/data';
import { ask } from '@/core/request';
import { bannersAt } from '@/resources/base/banner';

/** Loads a page's banners. Those of the last visit show at once; if there were none, the page reserves no space. */
export const useBanners = (typeId: number) =>
  useData(async () => (await ask(bannersAt, { typeId }, { quiet: true })).list, {
    stored: `banners${typeId}`,
  });
