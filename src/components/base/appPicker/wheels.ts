const CHOSEN = 'van-picker-column__item--selected';
const DISABLED = 'van-picker-column__item--disabled';

/** Marks the chosen option of each wheel for screen readers, which the library doesn't. */
function addAriaRoles(root: HTMLElement) {
  for (const wheel of root.querySelectorAll('.van-picker-column__wrapper')) {
    wheel.setAttribute('role', 'listbox');
    for (const option of wheel.children) {
      const isChosen = option.classList.contains(CHOSEN);
      option.setAttribute('role', 'option');
      option.setAttribute('aria-selected', String(isChosen));
      option.setAttribute('tabindex', isChosen ? '0' : '-1');
    }
  }
}

/** How many options a key turns the wheel by. */
const stepsByKey: Record<string, number> = { ArrowUp: -1, ArrowDown: 1, Enter: 0, ' ': 0 };

function turnByKey(event: KeyboardEvent) {
  const step = stepsByKey[event.key];
  const option = (event.target as HTMLElement).closest('[role="option"]');
  if (step === undefined || !option) return;
  event.preventDefault();
  const enabled = [...option.parentElement!.children].filter(
    ({ classList }) => !classList.contains(DISABLED),
  );
  // A finger or a mouse may have turned the wheel on from the option in focus.
  const from = step
    ? enabled.findIndex(({ classList }) => classList.contains(CHOSEN))
    : enabled.indexOf(option);
  const next = enabled[from + step] as HTMLElement | undefined;
  next?.click();
  next?.focus({ preventScroll: true });
}

/** Ends the movement of all wheels: only then the library sets the new value, and a tap on "确定" may come earlier. */
function stopWheels(root: HTMLElement) {
  for (const wheel of root.querySelectorAll('.van-picker-column__wrapper'))
    wheel.dispatchEvent(new Event('transitionend'));
}

/**
 * Makes picker wheels in a sheet accessible: arrow keys turn them, and screen readers read out the chosen option.
 * Belongs on the wheel, or on an element around several.
 */
export const vWheels = {
  mounted(root: HTMLElement) {
    root.addEventListener('keydown', turnByKey);
    const sheet = root.closest('[role="dialog"]')!;
    sheet.addEventListener('click', ({ target }) => root.contains(target as Node) || stopWheels(root), true);
    // If the sheet closes while a wheel is moving, the library would set the value when the sheet opens again.
    root.addEventListener('transitioncancel', () => root.offsetParent || stopWheels(root));
    addAriaRoles(root);
    new MutationObserver(() => addAriaRoles(root)).observe(root, {
      attributeFilter: ['class'],
      childList: true,
      subtree: true,
    });
  },
};
