const stops = 'a[href], button:enabled, input:enabled, textarea:enabled, [tabindex="0"]';

/** For the Tab key in what lies over a page: it goes round in there, and never on to what is covered. */
export function keepFocus(event: KeyboardEvent) {
  const box = event.currentTarget as HTMLElement;
  const all = [...box.querySelectorAll<HTMLElement>(stops)].filter((one) => one.getClientRects().length);
  const [last, next] = event.shiftKey ? [all[0], all.at(-1)] : [all.at(-1), all[0]];
  const now = document.activeElement as HTMLElement;
  // The box itself or its heading may have it at first: no key leads there, and nothing in the box stands before them.
  if (now !== last && !(event.shiftKey && now.tabIndex < 0)) return;
  event.preventDefault();
  next?.focus();
}

/** Moves the keyboard and the screen reader to what has just opened, and back when it closes. */
export const vFocus = {
  mounted(element: HTMLElement & { cameFrom?: Element | null }) {
    element.cameFrom = document.activeElement;
    element.addEventListener('keydown', (event) => event.key === 'Tab' && keepFocus(event));
    element
      .querySelector<HTMLElement>('input, button:last-of-type')
      ?.focus({ preventScroll: true, focusVisible: false } as FocusOptions);
  },
  unmounted: (element: { cameFrom?: Element | null }) =>
    (element.cameFrom as HTMLElement | null)?.focus?.({ preventScroll: true }),
};
