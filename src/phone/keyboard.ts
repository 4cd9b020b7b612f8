import { onBeforeUnmount, ref } from 'vue';

/**
 * The height of the phone's keyboard, in px. It covers the page, whose height doesn't change: bars at the page's foot
 * have to move up by this height.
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
