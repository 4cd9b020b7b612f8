import { newKey } from './once';
import { isTab, parseRoute } from './routes';
import { lastPerson } from './storage';

/**
 * The browser's history. Each entry holds the depth and the key of its page, and what was handed over to that; `pages`
 * makes the page stack match the entry the browser stands on.
 */
export interface Entry {
  depth: number;
  key: string;
  record?: unknown;
  /** Whose record that is; a visitor's goes on as that of whoever logs in. */
  by?: number;
  /** Stands for what lies open over the lowest page. */
  over?: true;
}

/** An address without a page begins where the app does. */
export function addressNow() {
  const said = parseRoute(location.hash);
  return said.route ? said : { ...said, route: 'pages/init/init' };
}

/** The entry that the person was on last, and its address. */
let last: { entry: Entry; href: string } | undefined;
/** A link or a typed address has none yet. */
export function entry() {
  // Where the same address is opened again, browsers forget what its entry held.
  if (!history.state && last?.href === location.href) history.replaceState(last.entry, '');
  return history.state as Entry | null;
}
/** The same, but a link or a typed address gets one: it came on top of what was there. */
export function ownEntry() {
  if (!entry()) {
    const depth = last && !isTab(addressNow()) ? last.entry.depth + 1 : 0;
    history.replaceState({ depth, key: newKey() } satisfies Entry, '');
  }
  last = { entry: entry()!, href: location.href };
  return last.entry;
}
export const depthNow = () => ownEntry().depth;

export function putEntry(put: 'push' | 'replace', state: Entry, address?: string) {
  history[`${put}State`](state, '', address);
  ownEntry();
}

/** Nobody finds what somebody else has put in, however they come back to it. */
export const recordIn = ({ record, by }: Entry) => (!by || by === lastPerson() ? record : undefined);

export function addToRecord(more: object) {
  const now = ownEntry();
  // The history takes no reactive lists.
  const record = JSON.parse(JSON.stringify({ ...Object(recordIn(now)), ...more }));
  putEntry('replace', { ...now, record, by: lastPerson() });
}

/** How many entries lie below this one, where the browser tells: it keeps some fifty, and forgets the lowest. */
const entriesBelow = () =>
  (globalThis as { navigation?: { currentEntry?: { index: number } } }).navigation?.currentEntry?.index;

let arrived: (() => void) | undefined;
/** Makes the browser go so many entries further, or back as far as there are any, and waits until it is there. */
export async function travel(count: number) {
  count = Math.max(count, -(entriesBelow() ?? Infinity));
  // The browser would load the app anew.
  if (!count) return;
  await new Promise<void>((resolve) => {
    arrived = resolve;
    if (document.querySelector('iframe')) setTimeout(resolve, 150);
    history.go(count);
  });
  arrived = undefined;
  ownEntry();
}

/** Goes to the page that lies so much deeper, or higher, and with 0 to the page itself from what lies open over it. */
export async function step(count: number) {
  const depth = depthNow() + count;
  // A web page in a frame adds entries of its own, which the browser counts and doesn't tell of: then it
  // takes several goes.
  for (let tries = 0; (depthNow() !== depth || entry()?.over) && tries < 20; tries++)
    await travel(depth - depthNow() || -1);
}

/**
 * A reload between two entries can leave one with what the other says. None is believed to have more below it than there
 * is: the next way back would lead out of the app. Where the browser doesn't tell, what lay open isn't counted.
 */
function mendEntry() {
  const now = entry();
  if (!now) return;
  const below = entriesBelow() ?? now.depth;
  const over = (now.over && now.depth < below) || undefined;
  history.replaceState({ ...now, depth: Math.min(now.depth, below), over } satisfies Entry, '');
}

/** Tells of the browser's own back and forward, links and typed addresses. */
export function followHistory(onTravel: (isTyped: boolean) => void) {
  mendEntry();
  addEventListener('popstate', () => {
    if (!arrived) return onTravel(!history.state);
    arrived();
    arrived = undefined;
  });
}
