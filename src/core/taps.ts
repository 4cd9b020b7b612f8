import { nextTick } from 'vue';

/**
 * Ignores taps on buttons that the user can't have seen yet. People decide on a tap some 0.4 s before their finger
 * lands, and many tap twice.
 *
 * - When a page opens, or a sheet opens or closes, all buttons ignore taps for 0.3 s, and those at the place of the
 *   last tap for 0.6 s (`ignoreEarlyTaps`). A user who keeps tapping the same place is ignored until they pause for 0.6
 *   s, or for 2 s at most. Text fields react at once, and so do tab bars (`.awake`): a wrong tab is soon corrected.
 * - When data change, new buttons ignore taps for 0.3 s, and buttons that have moved for 0.5 s (`ignoreTapsOnMoved`).
 */
const REST_MS = 300;
const MOVED_MS = 500;
/** Taps closer to each other than that are aimed at the same place. */
const FINGER_PX = 24;

/** Selects whatever can be tapped, except labels around text fields. */
const TAPPABLE =
  'button, a, summary, label:not(:has(input:not([type=checkbox], [type=radio]), textarea)), [role=button], [role=checkbox], [role=option], [role=radio], [role=switch]';

const TAPPABLE_OR_FIELD = `${TAPPABLE}, input, textarea`;

/** The last tap that counted. */
export let lastTap: MouseEvent | undefined;
/** The last tap of all, counted or ignored: impatient users tap on at the same place. */
let lastAttempt: MouseEvent | undefined;

/**
 * Whether `lastAttempt` repeated a tap at one place, right after something new had appeared there. It was ignored, or
 * hit nothing.
 */
let wasEarlyRepeat = false;

/** The current time on the clock of events, from which `performance.now()` can differ. */
const now = () => new Event('').timeStamp;
/** Resolves with the next frame; tests without a browser have none. */
const frame = () => new Promise(globalThis.requestAnimationFrame ?? setTimeout);

/** Ignores taps on an element for a time. An animation does that: its time starts once the element is drawn. */
const ignoreTaps = (element: Element, time: number) =>
  element.animate({ pointerEvents: ['none', 'none'] }, time);

/** Counts the calls of `ignoreEarlyTaps`: only the latest ends the pause. */
let pauses = 0;
/** The time from which taps count. It is compared with the tap's own time, as slow phones handle taps late. */
let tapsCountFrom = 0;
/** Called when something new covers the screen, or with `isNew` false when a sheet closes. */
export async function ignoreEarlyTaps(isNew = true) {
  // A sheet may close while the next page opens: the pause for that page is longer.
  if (!isNew && tapsCountFrom === Infinity) return;
  const { classList } = document.documentElement;
  const pause = ++pauses;
  // By this class, base.css makes all buttons ignore taps.
  classList.add('settling');
  tapsCountFrom = Infinity;
  // The second frame starts once the first is visible.
  if (isNew) {
    await frame();
    await frame();
  }
  if (pause !== pauses) return;
  tapsCountFrom = now() + REST_MS;
  setTimeout(() => {
    if (pause !== pauses) return;
    classList.remove('settling');
    if (!lastAttempt) return;
    const isTab = isOn(lastAttempt, '.awake');
    // Compares positions, as `elementFromPoint` would miss elements that already ignore taps.
    for (const [element, place] of tappablePositions())
      if (isNear(lastAttempt, place) && !(isTab && element.closest('.awake'))) ignoreTaps(element, REST_MS);
  }, REST_MS);
}

const isOn = ({ target }: MouseEvent, selector: string) => Boolean((target as Element).closest(selector));
/** Phones also accept taps that land right beside an element. */
const isNear = ({ clientX: x, clientY: y }: MouseEvent, { left, right, top, bottom }: DOMRect) =>
  Math.max(left - x, x - right, top - y, y - bottom) < FINGER_PX;
const isAtLastAttempt = ({ clientX, clientY }: MouseEvent) =>
  lastAttempt && Math.hypot(clientX - lastAttempt.clientX, clientY - lastAttempt.clientY) < FINGER_PX;

/** The time from which a tap at this place counts. */
function countsFrom(event: MouseEvent) {
  const isRepeated = isAtLastAttempt(event);
  // Tab bars react at once, except to a repeated tap that was aimed at something else before.
  if (isOn(event, '.awake') && !(isRepeated && !isOn(lastAttempt!, '.awake'))) return 0;
  if (isRepeated && wasEarlyRepeat && isOn(event, TAPPABLE))
    return Math.max(tapsCountFrom, lastAttempt!.timeStamp + 2 * REST_MS);
  // Beside the buttons, a second tap could hit the backdrop of the sheet that the first has opened, and close it.
  return tapsCountFrom + (isRepeated && !isOn(event, TAPPABLE_OR_FIELD) ? REST_MS : 0);
}

/** Stops taps that come too early. Clicks by keyboards and screen readers (`detail` 0) always count. */
export function filterTap(event: MouseEvent) {
  if (!event.detail) return;
  // The second check is for phones whose event times can't be trusted.
  const counts = event.timeStamp >= countsFrom(event) || now() > tapsCountFrom + 2000;
  const isBesideButtons = event.timeStamp < tapsCountFrom + REST_MS && !isOn(event, TAPPABLE_OR_FIELD);
  wasEarlyRepeat = Boolean(isAtLastAttempt(event)) && (!counts || isBesideButtons);
  lastAttempt = event;
  if (counts) return void (lastTap = event);
  event.stopImmediatePropagation();
  event.preventDefault();
}

/** Browsers before 2024 don't know this option, and measure all rows. */
const SKIP_UNRENDERED = { contentVisibilityAuto: true } as CheckVisibilityOptions;
/** The positions of all tappable elements, except those in rows of a long list that aren't rendered. */
const tappablePositions = () =>
  new Map(
    [...document.querySelectorAll(`:is(${TAPPABLE}):not(.covered *)`)]
      .filter((element) => element.checkVisibility?.(SKIP_UNRENDERED) !== false)
      .map((element) => [element, element.getBoundingClientRect()]),
  );

let isMeasuring = false;
/** Called right before a page's data change. */
export async function ignoreTapsOnMoved() {
  if (isMeasuring || !globalThis.document) return;
  isMeasuring = true;
  const before = tappablePositions();
  // First the data change, then Vue updates the page.
  await null;
  await nextTick();
  isMeasuring = false;
  for (const [element, { top, left }] of tappablePositions()) {
    const was = before.get(element);
    if (!was) ignoreTaps(element, REST_MS);
    else if (Math.abs(was.top - top) + Math.abs(was.left - left) > FINGER_PX / 2)
      ignoreTaps(element, MOVED_MS);
  }
}
