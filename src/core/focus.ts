/** Moves the focus to an element that the Tab key doesn't reach, such as a heading. */
export function focusOn(element: HTMLElement) {
  element.tabIndex = -1;
  element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true });
  element.focus({ preventScroll: true });
}

export const isFocused = (element?: Element | null) => Boolean(element) && element === document.activeElement;

/** Moves the focus to the heading of the page in front, or to the page itself: there screen readers begin to read. */
export function focusFront() {
  const front = document.querySelector<HTMLElement>('[data-route]:not(.covered)');
  const heading = [...(front?.querySelectorAll('h1') ?? [])].find((one) => one.textContent?.trim());
  if (heading) focusOn(heading);
  // No heading, or a hidden one, which can't have the focus.
  if (front && !isFocused(heading)) focusOn(front);
}
