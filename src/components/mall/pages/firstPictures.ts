import { pictureUrl } from '@/core/settings';

/** The maximum number of pictures on a page's first screen. */
const MAX_PICTURES = 18;

async function fetchPicture(path: string) {
  const picture = new Image();
  picture.src = pictureUrl(path);
  // A missing picture is no error here.
  await picture.decode().catch(() => {});
}

/**
 * Loads the pictures of a page's first screen before the page opens. They are searched in the JSON text of the page's
 * data, which has them in the order of the page.
 */
export function fetchFirstPictures(page: unknown) {
  const pictures = JSON.stringify(page).matchAll(/"(?:pic_url|icon_url|cover_pic)":"([^"]+)"/g);
  return Promise.all(
    Array.from(pictures, ([, path]) => path!)
      .slice(0, MAX_PICTURES)
      .map(fetchPicture),
  );
}
