import { partsOf } from './modules';
import { fetchFirstPictures } from '@/components/mall/pages/firstPictures';
import { HOME_CACHE, loadMallPage } from '@/components/mall/pages/home';
import { fetchAhead } from '@/core/data';

/** Loads the mall's home before the user opens it, with its widgets and the pictures of its first screen. */
export async function fetchHome() {
  // The home is the page with the id 0. `quiet`: the user isn't told if the network fails.
  const quiet = true;
  const home = await fetchAhead(() => loadMallPage(0, quiet), HOME_CACHE);
  // The page opens with its first tab.
  const parts = partsOf(home?.navs[0]?.template.data ?? []);
  await Promise.allSettled([...parts.map(({ module }) => module.load?.()), fetchFirstPictures(home)]);
}
