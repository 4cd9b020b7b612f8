import { pictureUrl } from '@/core/settings';

/** A first screen has no more pictures than that. */
const MAX_PICTURES = 18;

async function fetchPicture(path: string) {
  const picture = new Image();
  picture.src = pictureUrl(path);
  await picture.decode().catch(() => {});
}

/** Loads the pictures of a page's first screen, as far as the data of the page name them. */
export function fetchFirstPictures(page: unknown) {
  const pictures = JSON.stringify(page).matchAll(/"(?:pic_url|icon_url|cover_pic)":"([^"]+)"/g);
  return Promise.all(
    Array.from(pictures, ([, path]) => path!)
      .slice(0, MAX_PICTURES)
      .map(fetchPicture),
  );
}
