import { useData } from '@/core/data';
import { ask } from '@/core/request';
import { bannersAt } from '@/resources/base/banner';

/**
 * Loads the banners of a place in the app: `typeId` is 8 for the list of activities, for example. The banners of the
 * last visit show at once. Pages do without banners if the network fails: `quiet`.
 */
export const useBanners = (typeId: number) =>
  useData(async () => (await ask(bannersAt, { typeId }, { quiet: true })).list, {
    stored: `banners${typeId}`,
  });
