import { showImagePreview, type ImagePreviewInstance } from 'vant/es/image-preview';
import 'vant/es/image-preview/style/index';
import { addOverlay, onceCovered, stack } from '@/core/pages';

/** The library's preview, which is used again each time. Its type lacks the method `close`. */
let view: (ImagePreviewInstance & { close?: () => void }) | undefined;
/** Ends what closes the latest preview from outside: the back key, and another page that opens. */
let stopClosers = () => {};

/**
 * Adds labels for screen readers, which the library lacks. Repeated for each slide, as pictures are drawn only when
 * they come near. `hint` is the label of the whole preview; the styles of the class `says` also show it as a text.
 */
const addLabels = (hint: string) =>
  setTimeout(() => {
    const box = document.querySelector('.van-image-preview');
    box?.setAttribute('aria-label', hint || '大图');
    box?.querySelector('.van-image-preview__close-icon')?.setAttribute('aria-label', '关闭');
    box
      ?.querySelectorAll('.van-swipe-item')
      .forEach((slide, index) => slide.querySelector('img')?.setAttribute('aria-label', `第${index + 1}张`));
  });

/**
 * Shows pictures over the whole screen, beginning with the one at `start`. A tap or the back key closes them, and calls
 * `closed` with the position of the current one. `hint` is a text below the pictures.
 */
export function preview(pictures: string[], start = 0, closed?: (index: number) => void, hint = '') {
  let currentIndex = start;
  // An earlier preview may still be open: the new one takes its place.
  stopClosers();
  const close = () => view?.close?.();
  const removeOverlay = addOverlay(stack.top!, close);
  const stopWaitingForPage = onceCovered(close);
  stopClosers = () => {
    removeOverlay();
    stopWaitingForPage();
  };
  view = showImagePreview({
    images: pictures,
    startPosition: start,
    showIndex: pictures.length > 1,
    closeable: true,
    closeOnPopstate: false,
    teleport: '#app',
    className: hint && 'says',
    onChange(index) {
      currentIndex = index;
      addLabels(hint);
    },
    onClose() {
      stopClosers();
      closed?.(currentIndex);
    },
  });
  addLabels(hint);
}
