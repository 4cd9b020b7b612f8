import box from '~icons/fluent-emoji-flat/package?raw';
import { listen } from '@/core/events';

/** Pictures that didn't come, with what stands in their place. */
const missing = new WeakMap<HTMLImageElement, { wanted: string; shown: string }>();

/** A box, or the words that a mark stands for, such as "已售罄". */
function standIn({ alt }: HTMLImageElement) {
  const [ground, inside] = alt
    ? [
        '#0008',
        `<text fill="#fff" font-size="${Math.min(12, 56 / alt.length)}" text-anchor="middle" x="16" y="20">${alt.replace(/[<&]/g, '')}</text>`,
      ]
    : // As `?raw` it is a text, which its type doesn't say.
      ['#edf0f5', String(box).replaceAll('1em', '32')];
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-16 -16 64 64" style="background:${ground}">${inside}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(picture)}`;
}

/** `<app-image>` sees to its picture itself, and a map is drawn of many: it shows its ground without them. */
const theirOwn = 'span.picture, .leaflet-container';

/** Wherever a picture doesn't come, nobody sees a broken one. */
export function replaceMissing(picture: HTMLImageElement) {
  const { src: wanted, complete, naturalWidth } = picture;
  // It may be gone by now, or another one is there.
  const isBroken = picture.isConnected && complete && !naturalWidth;
  if (!isBroken || wanted.startsWith('data:') || picture.closest(theirOwn)) return;
  const shown = standIn(picture);
  missing.set(picture, { wanted, shown });
  picture.src = shown;
}

// No browser asks for them again by itself.
listen('retry', () => {
  for (const picture of document.images) {
    const { wanted, shown } = missing.get(picture) ?? {};
    if (wanted && picture.src === shown) picture.src = wanted;
  }
});
