import { partsOf } from './modules';
import { fetchPictures } from '@/components/mall/pages/firstPictures';
import { homeKeep, loadPage } from '@/components/mall/pages/home';
import { fetchAhead } from '@/core/data';

/** Has the mall's home at hand before somebody opens it, with what draws it and the pictures of its first screen. */
export async function fetchHome() {
  const home = await fetchAhead(() => loadPage(0, true), homeKeep);
  const parts = partsOf(home?.navs[0]?.template.data ?? []);
  await Promise.allSettled([...parts.map(({ module }) => module.load?.()), fetchPictures(home)]);
}
