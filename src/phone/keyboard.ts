import { onBeforeUnmount, ref } from 'vue';

/**
 * How much of the page the phone's keyboard covers, in px. Phones leave the page as high as it is, and bars at its
 * foot have to rise by themselves.
 */
export function useKeyboardHeight() {
  const height = ref(0);
  const view = window.visualViewport;
  const measure = () => {
    // Zooming makes the visible part smaller, too.
    if (view && view.scale === 1)
      height.value = Math.max(0, Math.round(innerHeight - view.height - view.offsetTop));
  };
  view?.addEventListener('resize', measure);
  view?.addEventListener('scroll', measure);
  onBeforeUnmount(() => {
    view?.removeEventListener('resize', measure);
    view?.removeEventListener('scroll', measure);
  });
  return height;
}
