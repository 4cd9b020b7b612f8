import { showImagePreview, type ImagePreviewInstance } from 'vant/es/image-preview';
import 'vant/es/image-preview/style/index';
import { addOverlay, onceCovered, stack } from '@/core/pages';

let view: (ImagePreviewInstance & { close?: () => void }) | undefined;
let forget = () => {};

/**
 * Adds labels for screen readers, which the library lacks. Repeated for each slide, as pictures are drawn only when
 * they come near.
 */
const addLabels = (says: string) =>
  setTimeout(() => {
    const box = document.querySelector('.van-image-preview');
    box?.setAttribute('aria-label', says || '大图');
    box?.querySelector('.van-image-preview__close-icon')?.setAttribute('aria-label', '关闭');
    box
      ?.querySelectorAll('.van-swipe-item')
      .forEach((slide, at) => slide.querySelector('img')?.setAttribute('aria-label', `第${at + 1}张`));
  });

/**
 * Shows pictures over the whole screen, beginning with the one at `start`. A tap or the back key closes them, and calls
 * `closed` with the position of the current one. `says` is a hint below the pictures.
 */
export function preview(pictures: string[], start = 0, closed?: (at: number) => void, says = '') {
  let at = start;
  forget();
  const close = () => view?.close?.();
  const [uncover, stay] = [addOverlay(stack.top!, close), onceCovered(close)];
  forget = () => {
    uncover();
    stay();
  };
  view = showImagePreview({
    images: pictures,
    startPosition: start,
    showIndex: pictures.length > 1,
    closeable: true,
    closeOnPopstate: false,
    teleport: '#app',
    className: says && 'says',
    onChange(index) {
      at = index;
      addLabels(says);
    },
    onClose() {
      forget();
      closed?.(at);
    },
  });
  addLabels(says);
}
