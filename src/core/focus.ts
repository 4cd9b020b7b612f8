/** Gives the keyboard and the screen reader to something that no key leads to, as long as they stay there. */
export function focusOn(element: HTMLElement) {
  element.tabIndex = -1;
  element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true });
  element.focus({ preventScroll: true });
}

export const isFocused = (element?: Element | null) => Boolean(element) && element === document.activeElement;

/** Where the page in front begins. */
export function focusFront() {
  const front = document.querySelector<HTMLElement>('[data-route]:not(.covered)');
  const heading = [...(front?.querySelectorAll('h1') ?? [])].find((one) => one.textContent?.trim());
  if (heading) focusOn(heading);
  if (front && !isFocused(heading)) focusOn(front);
}
