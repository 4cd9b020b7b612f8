import { watch } from 'vue';
import { focusFront, isFocused } from '@/core/focus';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';

/** Outlines are for those who go by keys. To browsers that is also who has typed a word, and then goes back with a finger. */
export function showFocus() {
  const { classList } = document.documentElement;
  addEventListener('keydown', ({ key }) => key === 'Tab' && classList.add('by-keys'), true);
  addEventListener('pointerdown', () => classList.remove('by-keys'), true);
}

/** Where people were on pages that they have gone on from. */
const left = new WeakMap<Page, HTMLElement>();

function follow(page: Page, isBack: boolean) {
  const now = document.activeElement;
  // A search's field takes it by itself, and so does a sheet.
  if (now && now !== document.body && !now.closest('.covered')) return;
  const was = isBack ? left.get(page) : undefined;
  left.delete(page);
  // A field would bring up the keyboard.
  if (!was?.matches('input, textarea')) was?.focus({ preventScroll: true });
  if (!isFocused(was)) focusFront();
}

/** Whoever hears the app is told which page has come to the front, and goes on where they were on the way back. */
export const followPages = () =>
  watch(
    () => stack.top,
    (page, before) => {
      if (!page || !before) return;
      const now = document.activeElement;
      // Some browsers don't give it to what is tapped.
      if (now instanceof HTMLElement && now !== document.body) left.set(before, now);
      const isBack = page.depth < before.depth;
      const begin = () => stack.top === page && follow(page, isBack);
      watch(() => page.shown, begin, { once: true, flush: 'post' });
    },
    { flush: 'sync' },
  );
