import { showImagePreview, type ImagePreviewInstance } from 'vant/es/image-preview';
import 'vant/es/image-preview/style/index';
import { stack, type Page } from '@/core/pages';

let view: (ImagePreviewInstance & { close?: () => void }) | undefined;
let over: Page | undefined;
const close = () => view?.close?.();

/** Shows pictures over the whole screen, beginning with the one at `start`. A tap or the back key closes them. */
export function preview(pictures: string[], start = 0) {
  forget();
  over = stack.top ?? undefined;
  over?.popups.push(close);
  view = showImagePreview({
    images: pictures,
    startPosition: start,
    showIndex: pictures.length > 1,
    closeable: true,
    closeOnPopstate: false,
    teleport: '#app',
    onClose: forget,
  });
}

function forget() {
  if (over?.popups.includes(close)) over.popups.splice(over.popups.indexOf(close), 1);
  over = undefined;
}
