const CHOSEN = 'van-picker-column__item--selected';
const CLOSED = 'van-picker-column__item--disabled';

/** The library's wheels are lists of buttons: which one is chosen only shows. */
function tellChosen(root: HTMLElement) {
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

const ways: Record<string, number> = { ArrowUp: -1, ArrowDown: 1, Enter: 0, ' ': 0 };

function turn(event: KeyboardEvent) {
  const way = ways[event.key];
  const option = (event.target as HTMLElement).closest('[role="option"]');
  if (way === undefined || !option) return;
  event.preventDefault();
  const open = [...option.parentElement!.children].filter(({ classList }) => !classList.contains(CLOSED));
  // A finger or a mouse may have turned the wheel on from the option in focus.
  const from = way ? open.findIndex(({ classList }) => classList.contains(CHOSEN)) : open.indexOf(option);
  const next = open[from + way] as HTMLElement | undefined;
  next?.click();
  next?.focus({ preventScroll: true });
}

/** A wheel that rolls takes its new value only as that ends: a tap on "确定" doesn't wait for it. */
function stop(root: HTMLElement) {
  for (const wheel of root.querySelectorAll('.van-picker-column__wrapper'))
    wheel.dispatchEvent(new Event('transitionend'));
}

/** Stands on wheels in a sheet, or on what holds several: arrows turn them, and a screen reader says what they stand on. */
export const vWheels = {
  mounted(root: HTMLElement) {
    root.addEventListener('keydown', turn);
    const sheet = root.closest('[role="dialog"]')!;
    sheet.addEventListener('click', ({ target }) => root.contains(target as Node) || stop(root), true);
    // It has closed meanwhile, and would take the value the next time.
    root.addEventListener('transitioncancel', () => root.offsetParent || stop(root));
    tellChosen(root);
    new MutationObserver(() => tellChosen(root)).observe(root, {
      attributeFilter: ['class'],
      childList: true,
      subtree: true,
    });
  },
};
