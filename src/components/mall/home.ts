import { fetchAhead } from '@/core/data';
import { ask } from '@/core/request';
import { pictureUrl } from '@/core/settings';
import { pageTemplate } from '@/resources/mall/template';
import { store } from '@/store';

/** A page of the mall by its id; 0 is its home. */
export async function loadPage(page_id: number, quiet = false) {
  const { hasLocal, longitude, latitude } = store.userLocal;
  const place = hasLocal && { longitude, latitude };
  return (await ask(pageTemplate, { page_id, ...place }, { quiet })).home_pages;
}

/** The home is stored for ten minutes, as the person's own: some prices and coupons are. */
export const homeKeep = { stored: 'INDEX_MALL', age: 600_000 };

async function fetchPicture(path: string) {
  const picture = new Image();
  picture.src = pictureUrl(path);
  await picture.decode().catch(() => {});
}

/** Has the home and the pictures of its first screen at hand before somebody opens it. */
export async function fetchHome() {
  let pictures: string[] = [];
  await fetchAhead(async () => {
    const home = await loadPage(0, true);
    pictures = Array.from(
      JSON.stringify(home).matchAll(/"(?:pic_url|icon_url|cover_pic)":"([^"]+)"/g),
      ([, path]) => path!,
    );
    return home;
  }, homeKeep).catch(() => {});
  await Promise.all(pictures.slice(0, 18).map(fetchPicture));
}
