import { pictureUrl } from '@/core/settings';

async function fetchPicture(path: string) {
  const picture = new Image();
  picture.src = pictureUrl(path);
  await picture.decode().catch(() => {});
}

/** Those of a page's first screen. */
export function fetchPictures(page: unknown) {
  const pictures = JSON.stringify(page).matchAll(/"(?:pic_url|icon_url|cover_pic)":"([^"]+)"/g);
  return Promise.all(
    Array.from(pictures, ([, path]) => path!)
      .slice(0, 18)
      .map(fetchPicture),
  );
}
