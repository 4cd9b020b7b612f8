// Classes that van-picker gives to its options.
const CHOSEN = 'van-picker-column__item--selected';
const DISABLED = 'van-picker-column__item--disabled';

/** Tells screen readers which option of each wheel is chosen: van-picker itself doesn't. */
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

/** By how many options a key turns the wheel; 0 chooses the option that has the focus. */
const stepsByKey: Record<string, number> = { ArrowUp: -1, ArrowDown: 1, Enter: 0, ' ': 0 };

function turnByKey(event: KeyboardEvent) {
  const step = stepsByKey[event.key];
  const option = (event.target as HTMLElement).closest('[role="option"]');
  if (step === undefined || !option) return;
  event.preventDefault();
  const enabled = [...option.parentElement!.children].filter(
    ({ classList }) => !classList.contains(DISABLED),
  );
  // Arrow keys start at the chosen option, not at the one in focus: a swipe may have turned the wheel since.
  const start = step
    ? enabled.findIndex(({ classList }) => classList.contains(CHOSEN))
    : enabled.indexOf(option);
  const next = enabled[start + step] as HTMLElement | undefined;
  next?.click();
  next?.focus({ preventScroll: true });
}

/**
 * Ends the movement of all wheels, with the event for which van-picker waits before it sets the new value. The user may
 * tap "确定" earlier, while a wheel is still moving.
 */
function stopWheels(root: HTMLElement) {
  for (const wheel of root.querySelectorAll('.van-picker-column__wrapper'))
    wheel.dispatchEvent(new Event('transitionend'));
}

/**
 * A directive for the wheels in a sheet, or for an element around them. Arrow keys turn the wheels, screen readers read
 * out the chosen option, and a tap on "确定" counts while a wheel is moving.
 */
export const vWheels = {
  mounted(root: HTMLElement) {
    root.addEventListener('keydown', turnByKey);
    // A tap anywhere else in the sheet, such as on "确定", ends the movement first.
    const sheet = root.closest('[role="dialog"]')!;
    sheet.addEventListener('click', ({ target }) => root.contains(target as Node) || stopWheels(root), true);
    // Sets the value if the sheet closes while a wheel is moving: van-picker would wait until the sheet opens again.
    const isVisible = () => root.offsetParent;
    root.addEventListener('transitioncancel', () => isVisible() || stopWheels(root));
    addAriaRoles(root);
    new MutationObserver(() => addAriaRoles(root)).observe(root, {
      attributeFilter: ['class'],
      childList: true,
      subtree: true,
    });
  },
};
