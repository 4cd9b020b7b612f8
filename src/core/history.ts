import { randomKey } from './idempotency';
import { isTab, parseRoute } from './routes';
import { lastUserId } from './storage';

/**
 * The browser's history: where each page stands in it, and what was handed over to that page. It is the truth, and the
 * page stack follows it.
 *
 * - Depth 0 is the lowest page; an entry knows its depth, its page's key and, for as long as nobody else logs in, what
 *   that page was given.
 * - Below the lowest page the way back leaves the app. What lies open over it has an entry of its own to go back from
 *   (`over`). So has a page that is on its way, at every depth: its entry has to be there while the tap still counts.
 * - Browsers keep some fifty entries, and forget the lowest; they never make a step that leads further.
 */
export interface Entry {
  depth: number;
  key: string;
  record?: unknown;
  /** Whose record that is; a visitor's goes on as that of whoever logs in. */
  by?: number;
  /** Stands for what lies open over the lowest page, or for a page that is on its way. */
  over?: true;
}

/** An address without a page begins where the app does. */
export function addressNow() {
  const said = parseRoute(location.hash);
  return said.route ? said : { ...said, route: 'pages/init/init' };
}

/** The entry that the person was on last, and its address. */
let lastEntry: { entry: Entry; href: string } | undefined;
/** A link or a typed address has none yet. */
export function entry() {
  // Where the same address is opened again, browsers forget what its entry held.
  if (!history.state && lastEntry?.href === location.href) history.replaceState(lastEntry.entry, '');
  return history.state as Entry | null;
}
/** The same, but a link or a typed address gets one: it came on top of what was there. */
export function ownEntry() {
  if (!entry()) {
    const depth = lastEntry && !isTab(addressNow()) ? lastEntry.entry.depth + 1 : 0;
    history.replaceState({ depth, key: randomKey() } satisfies Entry, '');
  }
  lastEntry = { entry: entry()!, href: location.href };
  return lastEntry.entry;
}
export const depthNow = () => ownEntry().depth;

export function putEntry(put: 'push' | 'replace', state: Entry, address?: string) {
  history[`${put}State`](state, '', address);
  if (put === 'push') hasReusableEntry = false;
  ownEntry();
}

/** Nobody finds what somebody else has put in, however they come back to it. */
export const recordIn = ({ record, by }: Entry) => (!by || by === lastUserId() ? record : undefined);

export function addToRecord(more: object) {
  const now = ownEntry();
  // The history takes no reactive lists.
  const record = JSON.parse(JSON.stringify({ ...Object(recordIn(now)), ...more }));
  putEntry('replace', { ...now, record, by: lastUserId() });
}

/** How many entries lie below this one, where the browser tells. Some also count those that they have forgotten. */
const entriesBelow = () =>
  (globalThis as { navigation?: { currentEntry?: { index: number } } }).navigation?.currentEntry?.index;

/** As far as anybody can know, the browser has forgotten entries: the lowest go first. */
const mayHaveForgotten = () => history.length >= 50;

/** The entry of a page that has closed lies ahead, and can be used again. */
let hasReusableEntry = false;

let resolveTravel: ((isThere: true) => void) | undefined;
/**
 * Makes the browser go so many entries further, or back as far as there are any, and waits until it is there. False
 * where there is nothing to go to.
 */
export async function travel(count: number) {
  count = Math.max(count, -(entriesBelow() ?? (history.length || Infinity) - 1));
  // The browser would load the app anew.
  if (!count) return false;
  const isThere = await new Promise<boolean>((resolve) => {
    resolveTravel = resolve;
    // What a web page in a frame has added is gone through without a word.
    const hasFrame = Boolean(document.querySelector('iframe'));
    // A busy phone answers late; as long as no entry was forgotten, it will.
    const patience = mayHaveForgotten() ? 1000 : 5000;
    setTimeout(resolve, hasFrame ? 150 : patience, hasFrame);
    history.go(count);
  });
  resolveTravel = undefined;
  hasReusableEntry = isThere && count < 0;
  ownEntry();
  return isThere;
}

/**
 * Puts an entry on top. The one for what lies open has no use under another page. Where one was pushed ten seconds after
 * the last tap, "back" on iPhones also passes over the page below: then that of a page that has closed is used again,
 * such as the scanner's.
 */
export async function pushEntry(state: Entry, address?: string) {
  const before = ownEntry();
  if (hasReusableEntry && !before.over && globalThis.navigator?.userActivation?.isActive === false)
    await travel(1);
  putEntry(before.over || entry() !== before ? 'replace' : 'push', state, address);
}

/** Goes to the page that lies so much deeper, or higher, and with 0 to the page itself from what lies open over it. */
export async function step(count: number) {
  const depth = depthNow() + count;
  // A web page in a frame adds entries of its own, which the browser counts and doesn't tell of: then it
  // takes several goes.
  for (let tries = 0; (depthNow() !== depth || entry()?.over) && tries < 20; tries++)
    if (!(await travel(depth - depthNow() || -1))) return;
}

/**
 * A reload between two entries can leave one with what the other says. None is believed to have more below it than there
 * is: the next way back would lead out of the app. Where the browser doesn't tell, what lay open isn't counted. Where it
 * has forgotten some, only the entry knows.
 */
function mendEntry() {
  const now = entry();
  if (!now) return;
  const below = entriesBelow() ?? now.depth;
  const over = (now.over && now.depth < below) || undefined;
  const depth = mayHaveForgotten() ? now.depth : Math.min(now.depth, below);
  history.replaceState({ ...now, depth, over } satisfies Entry, '');
}

/** Tells of the browser's own back and forward, links and typed addresses. */
export function followHistory(onTravel: (isTyped: boolean) => void) {
  mendEntry();
  addEventListener('popstate', () => {
    if (resolveTravel) {
      resolveTravel(true);
      resolveTravel = undefined;
      return;
    }
    const from = lastEntry?.entry;
    // Whoever goes back while a page is on its way leaves the one that they see.
    if (from?.over && from.depth && from.key === history.state?.key) return history.go(-1);
    hasReusableEntry = false;
    onTravel(!history.state);
  });
}
