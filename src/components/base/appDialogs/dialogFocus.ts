const FOCUSABLE = 'a[href], button:enabled, input:enabled, textarea:enabled, [tabindex="0"]';

/** Handles the Tab key in a dialog or sheet: the focus cycles inside, and never moves to the covered page. */
export function keepFocus(event: KeyboardEvent) {
  const box = event.currentTarget as HTMLElement;
  const all = [...box.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const visible = all.filter((element) => element.getClientRects().length);
  const [last, next] = event.shiftKey ? [visible[0], visible.at(-1)] : [visible.at(-1), visible[0]];
  const focused = document.activeElement as HTMLElement;
  // At first the box or its heading has the focus (`tabIndex` -1): from there, too, Shift+Tab leads to the last
  // element.
  if (focused !== last && !(event.shiftKey && focused.tabIndex < 0)) return;
  event.preventDefault();
  next?.focus();
}

/** Moves the focus into a dialog or sheet when it opens, and back when it closes. */
export const vFocus = {
  mounted(element: HTMLElement & { focusedBefore?: Element | null }) {
    element.focusedBefore = document.activeElement;
    element.addEventListener('keydown', (event) => event.key === 'Tab' && keepFocus(event));
    element
      .querySelector<HTMLElement>('input, button:last-of-type')
      ?.focus({ preventScroll: true, focusVisible: false } as FocusOptions);
  },
  unmounted: (element: { focusedBefore?: Element | null }) =>
    (element.focusedBefore as HTMLElement | null)?.focus?.({ preventScroll: true }),
};
