import { nextTick } from 'vue';

/**
 * Which taps count. People decide on a tap some 0.4 s before their finger lands, and many tap twice: what has just come
 * up, or has moved, takes no taps until they can have seen it there. What stands still answers at once.
 *
 * - Where a page comes, or a sheet opens or closes, everything rests for 0.3 s, and the place of the last tap for 0.6 s
 *   (`settle`). Fields can be typed in at once, and a bar of tabs (`.awake`) corrects a wrong tab.
 * - Where data change, what is new rests for 0.3 s, and what has moved for 0.5 s (`restMoved`).
 */
const REST_MS = 300;
const MOVED_MS = 500;
/** Two taps that lie closer to each other are meant for the same thing. */
const FINGER_PX = 24;

/** What can be tapped. A label around a field is part of that. */
const TAPPABLE =
  'button, a, summary, label:not(:has(input:not([type=checkbox], [type=radio]), textarea)), [role=button], [role=checkbox], [role=option], [role=radio], [role=switch]';

/** The last one that has counted. */
export let lastTap: MouseEvent | undefined;
/** The last one of all: whoever taps on in vain does so at one place. */
let latest: MouseEvent | undefined;

/** By the clock of taps: others can differ. */
const now = () => new Event('').timeStamp;
/** Some tests draw nothing. */
const frame = () => new Promise(globalThis.requestAnimationFrame ?? setTimeout);

/** Keeps taps from something that stays as it is otherwise. The time begins once it is drawn. */
const ignoreTaps = (one: Element, time: number) => one.animate({ pointerEvents: ['none', 'none'] }, time);

/** Which one came last. */
let settling = 0;
/** A phone can be slow to draw: a tap counts by its own time. */
let tapsCountFrom = 0;
export async function ignoreEarlyTaps(isNew = true) {
  // What closes as the next page comes doesn't end the wait for that.
  if (!isNew && tapsCountFrom === Infinity) return;
  const { classList } = document.documentElement;
  const own = ++settling;
  classList.add('settling');
  tapsCountFrom = Infinity;
  // The second frame comes once the first one is seen.
  if (isNew) {
    await frame();
    await frame();
  }
  if (own !== settling) return;
  tapsCountFrom = now() + REST_MS;
  setTimeout(() => {
    if (own !== settling) return;
    classList.remove('settling');
    // What rests already can't be found by a point.
    if (latest)
      for (const [one, place] of tappablePositions()) if (isWithin(latest, place)) ignoreTaps(one, REST_MS);
  }, REST_MS);
}

const isIn = ({ target }: MouseEvent, what: string) => Boolean((target as Element).closest(what));
const isWithin = ({ clientX, clientY }: MouseEvent, { left, right, top, bottom }: DOMRect) =>
  clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
const isAtLatest = ({ clientX, clientY }: MouseEvent) =>
  latest && Math.hypot(clientX - latest.clientX, clientY - latest.clientY) < FINGER_PX;

/** From when on a tap counts there. */
function countsFrom(event: MouseEvent) {
  const isAgain = isAtLatest(event);
  if (isIn(event, '.awake') && !(isAgain && !isIn(latest!, '.awake'))) return 0;
  // A shade at the place of the last tap would close its sheet again.
  return tapsCountFrom + (isAgain && !isIn(event, `${TAPPABLE}, input, textarea`) ? REST_MS : 0);
}

/** Keys and screen readers tap what they have found there. Should a phone's clocks differ, taps aren't lost for long. */
export function filterTap(event: MouseEvent) {
  if (!event.detail) return;
  const isHeard = event.timeStamp >= countsFrom(event) || now() > tapsCountFrom + 2000;
  latest = event;
  if (isHeard) return void (lastTap = event);
  event.stopImmediatePropagation();
  event.preventDefault();
}

/** Where everything stands that can be tapped; rows of a long list that aren't drawn cost nothing. */
const tappablePositions = () =>
  new Map(
    [...document.querySelectorAll(`:is(${TAPPABLE}):not(.covered *)`)]
      .filter((one) => one.checkVisibility?.({ contentVisibilityAuto: true }) !== false)
      .map((one) => [one, one.getBoundingClientRect()]),
  );

let isMeasuring = false;
/** Called right before data change what a page shows. */
export async function ignoreTapsOnMoved() {
  if (isMeasuring || !globalThis.document) return;
  isMeasuring = true;
  const before = tappablePositions();
  // The change itself comes first.
  await null;
  await nextTick();
  isMeasuring = false;
  for (const [one, { top, left }] of tappablePositions()) {
    const was = before.get(one);
    if (!was) ignoreTaps(one, REST_MS);
    else if (Math.abs(was.top - top) + Math.abs(was.left - left) > FINGER_PX / 2) ignoreTaps(one, MOVED_MS);
  }
}
