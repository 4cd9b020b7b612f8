import { nextTick } from 'vue';

/**
 * Ignores taps on buttons that the user can't have seen yet. People decide on a tap some 0.4 s before their finger
 * lands, and many tap twice.
 *
 * - When a page opens, or a sheet opens or closes, all buttons ignore taps for 0.3 s, and those at the place of the
 *   last tap for 0.6 s (`ignoreEarlyTaps`).
 * - If a user keeps tapping the same place, buttons there ignore the taps until the user pauses for 0.6 s, but for some
 *   2 s at most.
 * - Tab bars (CSS class `awake`) accept taps at once: a wrong tab is soon corrected. So do text fields: `filterTap` may
 *   stop their `click`, but they have got the focus before it.
 * - When data change, new buttons ignore taps for 0.3 s, and buttons that have moved for 0.5 s (`ignoreTapsOnMoved`).
 *
 * By CSS (`pointer-events: none`) a button ignores taps, which then hit what lies behind it. `filterTap` stops the taps
 * for which this isn't enough: a slow phone may handle a tap late, when the button reacts again, and a tap on the
 * backdrop behind the button would close the sheet.
 */
const PAUSE_MS = 300;
const PAUSE_IF_MOVED_MS = 500;
/**
 * This long after `pauseEnd`, all taps are accepted, whatever the rules say: some phones give events wrong times.
 */
const MAX_PAUSE_MS = 2000;
/** Taps closer to each other than this are aimed at the same place. */
const FINGER_PX = 24;

/** The CSS selector for all buttons, links and checkboxes; not for labels around text fields. */
const TAPPABLE =
  'button, a, summary, label:not(:has(input:not([type=checkbox], [type=radio]), textarea)), [role=button], [role=checkbox], [role=option], [role=radio], [role=switch]';

const TAPPABLE_OR_FIELD = `${TAPPABLE}, input, textarea`;

/** The last accepted tap: tells `screens.ts` whether a page and a dialog were opened by the same tap. */
export let lastTap: MouseEvent | undefined;
/** The last tap of all, accepted or ignored: impatient users tap again at the same place. */
let lastAttempt: MouseEvent | undefined;

/**
 * Whether the user keeps tapping one place too early: the last two taps were at the same place, and the last one was
 * ignored, or hit no button right after a page or sheet had opened.
 */
let keepsTapping = false;

/** The current time by the clock that stamps events; `performance.now()` can differ from it. */
const now = () => new Event('').timeStamp;
/** Resolves when the browser draws the next frame; tests without a browser have no frames. */
const nextFrame = () => new Promise(globalThis.requestAnimationFrame ?? setTimeout);

/**
 * Makes an element ignore taps for some milliseconds. By an animation, as its time starts only once the element is
 * drawn.
 */
const ignoreTaps = (element: Element, milliseconds: number) =>
  element.animate({ pointerEvents: ['none', 'none'] }, milliseconds);

/** The number of pauses that `ignoreEarlyTaps` has started: only the latest one ends by its own timer. */
let pauseCount = 0;
/**
 * The time from which taps are accepted; Infinity until a new page or sheet is drawn. It is compared with the time of
 * the tap, not with the current one, as slow phones handle taps late.
 */
let pauseEnd = 0;
/**
 * Makes all buttons ignore taps for a moment. Called when a page or sheet opens, and with `isNew` false when a sheet
 * closes.
 */
export async function ignoreEarlyTaps(isNew = true) {
  // The sheet closes while a page opens: the pause for that page lasts longer.
  if (!isNew && pauseEnd === Infinity) return;
  const { classList } = document.documentElement;
  const pauseNumber = ++pauseCount;
  // By this class, base.css makes all buttons ignore taps.
  classList.add('settling');
  pauseEnd = Infinity;
  // Wait until the user can see the page or sheet: the second frame starts once the first is visible.
  if (isNew) {
    await nextFrame();
    await nextFrame();
  }
  if (pauseNumber !== pauseCount) return;
  pauseEnd = now() + PAUSE_MS;
  setTimeout(() => {
    if (pauseNumber !== pauseCount) return;
    classList.remove('settling');
    // Buttons at the place of the last tap ignore taps for another 0.3 s. But after a tap on a tab bar, the bar accepts
    // the next tap at once.
    if (!lastAttempt) return;
    const wasOnTabBar = isOn(lastAttempt, '.awake');
    // Compares positions, as `elementFromPoint` would miss elements that already ignore taps.
    for (const [element, place] of tappablePositions())
      if (isNear(lastAttempt, place) && !(wasOnTabBar && element.closest('.awake')))
        ignoreTaps(element, PAUSE_MS);
  }, PAUSE_MS);
}

/** Whether a tap has hit an element that matches the selector. */
const isOn = ({ target }: MouseEvent, selector: string) => Boolean((target as Element).closest(selector));
/** Whether a tap was on an element, or right beside it: phones count both as a tap on the element. */
const isNear = ({ clientX: x, clientY: y }: MouseEvent, { left, right, top, bottom }: DOMRect) =>
  Math.max(left - x, x - right, top - y, y - bottom) < FINGER_PX;
const isAtLastAttempt = ({ clientX, clientY }: MouseEvent) =>
  lastAttempt && Math.hypot(clientX - lastAttempt.clientX, clientY - lastAttempt.clientY) < FINGER_PX;

/** The time from which a tap at this place is accepted; 0 if it is accepted at once. */
function acceptedFrom(event: MouseEvent) {
  const isRepeated = isAtLastAttempt(event);
  // Tab bars (`awake`) accept taps at once. But if the last tap hit something else at this place, such as a button that
  // has just gone, this one may be meant for that as well.
  const isMeantForOther = isRepeated && !isOn(lastAttempt!, '.awake');
  if (isOn(event, '.awake') && !isMeantForOther) return 0;
  // Wait until the user stops tapping this place for 0.6 s.
  if (isRepeated && keepsTapping && isOn(event, TAPPABLE))
    return Math.max(pauseEnd, lastAttempt!.timeStamp + 2 * PAUSE_MS);
  // A second tap that hits no button may hit the backdrop of the sheet that the first tap has opened, which would close
  // the sheet: ignore such taps for longer.
  return pauseEnd + (isRepeated && !isOn(event, TAPPABLE_OR_FIELD) ? PAUSE_MS : 0);
}

/** Stops the `click` of a tap that comes too early. */
export function filterTap(event: MouseEvent) {
  // Clicks by keyboards and screen readers have `detail` 0, and are always accepted.
  if (!event.detail) return;
  const isAccepted = event.timeStamp >= acceptedFrom(event) || now() > pauseEnd + MAX_PAUSE_MS;
  // The tap hit no button or field, within 0.6 s after a page or sheet had opened: it was probably meant for a button
  // that ignored it.
  const isEarlyMiss = event.timeStamp < pauseEnd + PAUSE_MS && !isOn(event, TAPPABLE_OR_FIELD);
  keepsTapping = Boolean(isAtLastAttempt(event)) && (!isAccepted || isEarlyMiss);
  lastAttempt = event;
  if (isAccepted) return void (lastTap = event);
  event.stopImmediatePropagation();
  event.preventDefault();
}

/** Lets `checkVisibility` answer false for rows that aren't rendered. Browsers before 2024 ignore this option. */
const SKIP_UNRENDERED = { contentVisibilityAuto: true } as CheckVisibilityOptions;
/** The positions of all tappable elements, except those in rows of a long list that aren't rendered. */
const tappablePositions = () =>
  new Map(
    [...document.querySelectorAll(`:is(${TAPPABLE}):not(.covered *)`)]
      .filter((element) => element.checkVisibility?.(SKIP_UNRENDERED) !== false)
      .map((element) => [element, element.getBoundingClientRect()]),
  );

let isMeasuring = false;
/** Called right before a page's data change: new and moved buttons then ignore taps for a moment. */
export async function ignoreTapsOnMoved() {
  // Several data may change at the same time: measure once for all.
  if (isMeasuring || !globalThis.document) return;
  isMeasuring = true;
  const before = tappablePositions();
  // After the first `await` the data have changed, after the second Vue has updated the page.
  await null;
  await nextTick();
  isMeasuring = false;
  for (const [element, { top, left }] of tappablePositions()) {
    const former = before.get(element);
    if (!former) ignoreTaps(element, PAUSE_MS);
    else if (Math.abs(former.top - top) + Math.abs(former.left - left) > FINGER_PX / 2)
      ignoreTaps(element, PAUSE_IF_MOVED_MS);
  }
}
