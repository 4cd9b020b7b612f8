import { showImagePreview, type ImagePreviewInstance } from 'vant/es/image-preview';
import 'vant/es/image-preview/style/index';
import { layOver, onceLeft, stack } from '@/core/pages';

let view: (ImagePreviewInstance & { close?: () => void }) | undefined;
let forget = () => {};

/**
 * Shows pictures over the whole screen, beginning with the one at `start`. A tap or the back key closes them, and
 * `closed` hears which one was in front.
 */
export function preview(pictures: string[], start = 0, closed?: (at: number) => void) {
  let at = start;
  forget();
  const close = () => view?.close?.();
  const [uncover, stay] = [layOver(stack.top!, close), onceLeft(close)];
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
    onChange: (index) => (at = index),
    onClose() {
      forget();
      closed?.(at);
    },
  });
}
