import { watch } from 'vue';
import { focusFront, isFocused } from '@/core/focus';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';

/** Shows focus outlines only to users who move by the Tab key. `:focus-visible` would also show them after typing. */
export function showFocusForKeys() {
  const { classList } = document.documentElement;
  addEventListener('keydown', ({ key }) => key === 'Tab' && classList.add('by-keys'), true);
  addEventListener('pointerdown', () => classList.remove('by-keys'), true);
}

/** The focused element of each page that the user has left to open another. */
const focusOnLeave = new WeakMap<Page, HTMLElement>();

function moveFocus(page: Page, isBack: boolean) {
  const focused = document.activeElement;
  // A search field or a sheet on the page may have taken the focus already.
  if (focused && focused !== document.body && !focused.closest('.covered')) return;
  const before = isBack ? focusOnLeave.get(page) : undefined;
  focusOnLeave.delete(page);
  // Focusing a text field would open the phone's keyboard.
  if (!before?.matches('input, textarea')) before?.focus({ preventScroll: true });
  if (!isFocused(before)) focusFront();
}

/**
 * Moves the focus to each page that comes to the front, so that screen readers announce it; on the way back, to the
 * element that had the focus before.
 */
export const moveFocusWithPages = () =>
  watch(
    () => stack.top,
    (page, before) => {
      if (!page || !before) return;
      const focused = document.activeElement;
      // Some browsers don't focus a tapped button.
      if (focused instanceof HTMLElement && focused !== document.body) focusOnLeave.set(before, focused);
      const isBack = page.depth < before.depth;
      const begin = () => stack.top === page && moveFocus(page, isBack);
      watch(() => page.shown, begin, { once: true, flush: 'post' });
    },
    { flush: 'sync' },
  );
