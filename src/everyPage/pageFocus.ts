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
  const lastFocused = isBack ? focusOnLeave.get(page) : undefined;
  focusOnLeave.delete(page);
  // Focusing a text field would open the phone's keyboard.
  if (!lastFocused?.matches('input, textarea')) lastFocused?.focus({ preventScroll: true });
  // Otherwise the page's heading gets the focus.
  if (!isFocused(lastFocused)) focusFront();
}

/**
 * Moves the focus to each page that comes to the front, so that screen readers announce it; on the way back, to the
 * element that had the focus before.
 */
export const moveFocusWithPages = () =>
  watch(
    () => stack.top,
    (page, formerPage) => {
      if (!page || !formerPage) return;
      const focused = document.activeElement;
      // Some browsers don't focus a tapped button: then the body has the focus, and there is nothing to remember.
      if (focused instanceof HTMLElement && focused !== document.body) focusOnLeave.set(formerPage, focused);
      const isBack = page.depth < formerPage.depth;
      const begin = () => stack.top === page && moveFocus(page, isBack);
      watch(() => page.shown, begin, { once: true, flush: 'post' });
    },
    // At once, as `page.shown` turns true right after `stack.top` has changed.
    { flush: 'sync' },
  );
