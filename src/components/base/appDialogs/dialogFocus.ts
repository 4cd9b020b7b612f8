const FOCUSABLE = 'a[href], button:enabled, input:enabled, textarea:enabled, [tabindex="0"]';

/** Handles the Tab key in a dialog or sheet: the focus cycles inside, and never moves to the covered page. */
export function keepFocus(event: KeyboardEvent) {
  const box = event.currentTarget as HTMLElement;
  const all = [...box.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const visible = all.filter((element) => element.getClientRects().length);
  const [first, last] = [visible[0], visible.at(-1)];
  const focused = document.activeElement as HTMLElement;
  // Shift+Tab moves backwards. In an `<app-popup>` the box or its heading has the focus at first (`tabIndex` -1): both
  // stand before the first element.
  const isAtEnd = event.shiftKey ? focused === first || focused.tabIndex < 0 : focused === last;
  if (!isAtEnd) return;
  event.preventDefault();
  (event.shiftKey ? last : first)?.focus();
}

/**
 * A directive for a dialog or sheet. When it opens, the focus moves to its text field, or else to its last button; when
 * it closes, the focus moves back.
 */
export const vFocus = {
  mounted(element: HTMLElement & { focusedBefore?: Element | null }) {
    element.focusedBefore = document.activeElement;
    element.addEventListener('keydown', (event) => event.key === 'Tab' && keepFocus(event));
    // `focusVisible` false: without a ring around the element, as the user hasn't chosen it.
    element
      .querySelector<HTMLElement>('input, button:last-of-type')
      ?.focus({ preventScroll: true, focusVisible: false } as FocusOptions);
  },
  unmounted: (element: { focusedBefore?: Element | null }) =>
    (element.focusedBefore as HTMLElement | null)?.focus?.({ preventScroll: true }),
};
