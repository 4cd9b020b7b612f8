import { personModules } from './modules';
import { fetchFirstPictures } from '@/components/mall/pages/firstPictures';
import type { UserBlocks } from '@/resources/mall/pages/userCenter';
import { store } from '@/store';

/**
 * Loads the user center's blocks and their code before the user opens a page with them. Fails if the code of a block
 * can't be loaded. Doesn't wait for the blocks' pictures: the promise `pictures` in the answer does.
 */
export async function fetchBlocks() {
  const { userCenter } = store;
  // If loading fails, the store still has the blocks from before, or none: the page itself loads them again.
  await userCenter.load({ quiet: true }).catch(() => {});
  // `data` has the user center in either of its formats; `blocks` is undefined for the older one.
  const widgets = userCenter.blocks?.map(({ id }) => personModules[id as keyof UserBlocks]?.load?.()) ?? [];
  const pictures = fetchFirstPictures(userCenter.data);
  await Promise.all([import('./personBlocks.vue'), ...widgets]);
  return { pictures };
}
