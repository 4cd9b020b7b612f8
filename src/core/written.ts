import { inject, onBeforeUnmount, onMounted, provide, watch, type InjectionKey, type Ref } from 'vue';
import { listen } from './events';
import { pageKey, usePage, type Page } from './ownPage';
import { lastPerson } from './storage';

/** What stands in the fields of a page, by their names. */
export type Written = Record<string, unknown>;

const fields = new WeakMap<Page, Map<string, Ref>>();

const STORED = 'written';
/** What was written when the browser last dropped the app, or loaded it anew. */
function readStored(): Record<string, Written> {
  try {
    const { by, pages } = JSON.parse(sessionStorage.getItem(STORED)!);
    return !by || by === lastPerson() ? pages : {};
  } catch {
    return {};
  }
}
/** What fields get as soon as they are there, by the keys of their pages. */
let earlier = readStored();
/** The same, until something is written there again: some forms take it only once they have their record. */
let found = { ...earlier };
/** Who writes here: in another tab somebody else may have logged in since. */
let person = lastPerson();

function fill({ key }: Page, name: string, field: Ref) {
  const { [name]: written, ...others } = earlier[key] ?? {};
  if (written === undefined) return;
  earlier[key] = others;
  field.value = written;
}

/** The form around these fields is kept as a whole. */
const keptAsOne: InjectionKey<boolean> = Symbol('kept as one');

/**
 * What a person puts in here is there again when its page has to be opened anew, as where the phone has ended the app
 * behind its camera. Fields and choices see to it themselves; a screen does for what has no widget that would.
 */
export function keepWritten(named: Record<string, Ref>) {
  const page = inject(pageKey, undefined);
  if (!page || inject(keptAsOne, false)) return;
  const own = fields.get(page) ?? new Map<string, Ref>();
  fields.set(page, own);
  for (const [called, field] of Object.entries(named)) {
    let name = called;
    // A page with several things asks the same of each.
    while (own.has(name)) name += '+';
    own.set(name, field);
    onMounted(() => fill(page, name, field));
    onBeforeUnmount(() => own.delete(name));
  }
}

/**
 * The same for a form that knows what the person has changed of a record: its fields, each by itself, would bring back
 * what has been changed elsewhere since.
 */
export function keepAsOne(named: Record<string, Ref>) {
  keepWritten(named);
  provide(keptAsOne, true);
}

/** What is written into a form whose fields have yet to come waits for them. */
export function onceThere(fields: () => unknown, write: () => void) {
  if (fields()) write();
  else watch(fields, write, { once: true, flush: 'post' });
}

export const writtenOn = (page: Page): Written =>
  Object.fromEntries([...(fields.get(page) ?? [])].map(([name, { value }]) => [name, value]));

export function writeAgain(page: Page, written: Written) {
  earlier[page.key] = written;
  fields.get(page)?.forEach((field, name) => fill(page, name, field));
}

/** The pages whose fields outlive a reload, as long as there is something to lose. */
const lasting = new Set<{ page: Page; isWritten: () => boolean }>();

function store() {
  const pages = { ...earlier, ...found };
  for (const { page, isWritten } of lasting)
    if (isWritten()) pages[page.key] = { ...earlier[page.key], ...writtenOn(page) };
  try {
    sessionStorage.setItem(STORED, JSON.stringify({ by: person, pages }));
  } catch {
    // The browser keeps nothing, or no more.
  }
}

/**
 * What is kept of this page outlives a reload: browsers drop pages behind the camera or another app. It goes with the page,
 * and once nothing `isWritten` any more. Forms that ask before they are left have it from there.
 */
export function outliveReload(isWritten = () => true) {
  const page = usePage();
  const mine = { page, isWritten };
  lasting.add(mine);
  function forget() {
    delete earlier[page.key];
    delete found[page.key];
    store();
  }
  watch(isWritten, (is) => is || forget());
  onBeforeUnmount(() => {
    lasting.delete(mine);
    forget();
  });
}

addEventListener('pagehide', store);
document.addEventListener('visibilitychange', () => document.hidden && store());
listen('EVENT_USER_LOGIN', () => (person = lastPerson()));
listen('loggedOut', () => {
  [earlier, found, person] = [{}, {}, undefined];
  lasting.clear();
  store();
});
