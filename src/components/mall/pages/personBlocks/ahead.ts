import { personModules } from './modules';
import { fetchPictures } from '@/components/mall/pages/firstPictures';
import type { UserBlocks } from '@/resources/mall/pages/userCenter';
import { store } from '@/store';

/**
 * Has the blocks at hand before somebody opens a page with them, and fails where one of them doesn't come; their pictures
 * are on their way.
 */
export async function fetchBlocks() {
  const { userCenter } = store;
  await userCenter.load({ quiet: true }).catch(() => {});
  const own = userCenter.blocks?.map(({ id }) => personModules[id as keyof UserBlocks]?.load?.()) ?? [];
  const pictures = fetchPictures(userCenter.data ?? null);
  await Promise.all([import('./personBlocks.vue'), ...own]);
  return { pictures };
}
