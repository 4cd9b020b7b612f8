import { personModules } from './modules';
import { fetchFirstPictures } from '@/components/mall/pages/firstPictures';
import type { UserBlocks } from '@/resources/mall/pages/userCenter';
import { store } from '@/store';

/**
 * Loads the user center's blocks before the user opens a page with them. Fails if the code of one can't be loaded.
 * Their pictures may still be loading: `pictures` waits for them.
 */
export async function fetchBlocks() {
  const { userCenter } = store;
  await userCenter.load({ quiet: true }).catch(() => {});
  const widgets = userCenter.blocks?.map(({ id }) => personModules[id as keyof UserBlocks]?.load?.()) ?? [];
  const pictures = fetchFirstPictures(userCenter.data ?? null);
  await Promise.all([import('./personBlocks.vue'), ...widgets]);
  return { pictures };
}
