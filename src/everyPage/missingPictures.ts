import box from '~icons/fluent-emoji-flat/package?raw';
import { listen } from '@/core/events';

/** Pictures that failed to load: their address, and that of the replacement. */
const missing = new WeakMap<HTMLImageElement, { address: string; replacement: string }>();

/** The address of a replacement: a drawn box, or the picture's alternative text, such as "已售罄". */
function drawReplacement({ alt }: HTMLImageElement) {
  // At most 12, or less if the text is too long for the picture.
  const fontSize = Math.min(12, 56 / alt.length);
  const [background, content] = alt
    ? [
        '#0008',
        `<text fill="#fff" font-size="${fontSize}" text-anchor="middle" x="16" y="20">${alt.replace(/[<&]/g, '')}</text>`,
      ]
    : // Imported as `?raw`, the icon is a text, although its type says otherwise.
      ['#edf0f5', String(box).replaceAll('1em', '32')];
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-16 -16 64 64" style="background:${background}">${content}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(picture)}`;
}

/** `<app-image>` replaces its picture itself, and a map shows its background in place of missing tiles. */
const EXCLUDED = 'span.picture, .leaflet-container';

/** Replaces a picture that failed to load, so that no broken picture is visible. */
export function replaceMissing(picture: HTMLImageElement) {
  const { src: address, complete, naturalWidth } = picture;
  // The picture may have been removed by now, or has another address.
  const isBroken = picture.isConnected && complete && !naturalWidth;
  if (!isBroken || address.startsWith('data:') || picture.closest(EXCLUDED)) return;
  const replacement = drawReplacement(picture);
  missing.set(picture, { address, replacement });
  picture.src = replacement;
}

// Browsers don't load failed pictures again by themselves.
listen('retry', () => {
  for (const picture of document.images) {
    const { address, replacement } = missing.get(picture) ?? {};
    if (address && picture.src === replacement) picture.src = address;
  }
});
