/** Moves the keyboard and the screen reader to what has just opened, and back when it closes. */
export const vFocus = {
  mounted(element: HTMLElement & { cameFrom?: Element | null }) {
    element.cameFrom = document.activeElement;
    element
      .querySelector<HTMLElement>('input, button:last-of-type')
      ?.focus({ focusVisible: false } as FocusOptions);
  },
  unmounted: (element: { cameFrom?: Element | null }) =>
    (element.cameFrom as HTMLElement | null)?.focus?.({ preventScroll: true }),
};
