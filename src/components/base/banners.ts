import { useData } from '@/core/data';
import { ask } from '@/core/request';
import { bannersAt } from '@/resources/base/banner';

/** A page's banners. Those of the last visit show at once: where there were none, the page keeps no place for them. */
export const useBanners = (typeId: number) =>
  useData(async () => (await ask(bannersAt, { typeId }, { quiet: true })).list, {
    stored: `banners${typeId}`,
  });
