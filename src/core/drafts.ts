import { inject, onBeforeUnmount, onMounted, provide, watch, type InjectionKey, type Ref } from 'vue';
import { listen } from './events';
import { pageKey, usePage, type Page } from './ownPage';
import { lastUserId } from './storage';

/** The values of a page's fields, by their names. */
export type Draft = Record<string, unknown>;

const fields = new WeakMap<Page, Map<string, Ref>>();

const STORED = 'written';
/** The drafts that were stored when the browser last discarded or reloaded the app. */
function readStored(): Record<string, Draft> {
  try {
    const { by, pages } = JSON.parse(sessionStorage.getItem(STORED)!);
    return !by || by === lastUserId() ? pages : {};
  } catch {
    return {};
  }
}
/** Drafts by page key, to be filled in as soon as the fields are mounted. */
let toRestore = readStored();
/** The same, kept until their page writes anew: some forms are filled in only once their record is loaded. */
let stored = { ...toRestore };
/** The user of this window: another one may log in in another window. */
let user = lastUserId();

function fill({ key }: Page, name: string, field: Ref) {
  const { [name]: value, ...others } = toRestore[key] ?? {};
  if (value === undefined) return;
  toRestore[key] = others;
  field.value = value;
}

/** Provided by a form that keeps its draft as a whole: its fields don't keep theirs. */
const keptAsOne: InjectionKey<boolean> = Symbol('kept as one');

/**
 * Restores these values when their page has to be opened again, as after the phone has killed the app behind its
 * camera. The shared fields and pickers do this themselves; a screen calls it for values without such a widget.
 */
export function keepDraft(named: Record<string, Ref>) {
  const page = inject(pageKey, undefined);
  if (!page || inject(keptAsOne, false)) return;
  const own = fields.get(page) ?? new Map<string, Ref>();
  fields.set(page, own);
  for (const [called, field] of Object.entries(named)) {
    let name = called;
    // A page may have several fields of the same name, one for each item.
    while (own.has(name)) name += '+';
    own.set(name, field);
    onMounted(() => fill(page, name, field));
    onBeforeUnmount(() => own.delete(name));
  }
}

/**
 * The same for a form that tracks the user's changes to a record. Restoring each field by itself would undo what was
 * changed elsewhere since.
 */
export function keepDraftAsWhole(named: Record<string, Ref>) {
  keepDraft(named);
  provide(keptAsOne, true);
}

/** Runs as soon as the value is there, such as a form's record: at once, or after it has loaded. */
export function whenAvailable(value: () => unknown, run: () => void) {
  if (value()) run();
  else watch(value, run, { once: true, flush: 'post' });
}

export const draftOf = (page: Page): Draft =>
  Object.fromEntries([...(fields.get(page) ?? [])].map(([name, { value }]) => [name, value]));

export function restoreDraft(page: Page, draft: Draft) {
  toRestore[page.key] = draft;
  fields.get(page)?.forEach((field, name) => fill(page, name, field));
}

/** Pages whose drafts are stored before a reload, as long as they have unsaved input. */
const storedPages = new Set<{ page: Page; hasInput: () => boolean }>();

function store() {
  const pages = { ...toRestore, ...stored };
  for (const { page, hasInput } of storedPages)
    if (hasInput()) pages[page.key] = { ...toRestore[page.key], ...draftOf(page) };
  try {
    sessionStorage.setItem(STORED, JSON.stringify({ by: user, pages }));
  } catch {
    // Storage is blocked or full.
  }
}

/**
 * Also stores the draft of this page when the browser reloads or discards the app, until the page closes or `hasInput`
 * turns false. Forms that ask before they are left do this by themselves.
 */
export function keepDraftOverReload(hasInput = () => true) {
  const page = usePage();
  const entry = { page, hasInput };
  storedPages.add(entry);
  function forget() {
    delete toRestore[page.key];
    delete stored[page.key];
    store();
  }
  watch(hasInput, (isUnsaved) => isUnsaved || forget());
  onBeforeUnmount(() => {
    storedPages.delete(entry);
    forget();
  });
}

addEventListener('pagehide', store);
document.addEventListener('visibilitychange', () => document.hidden && store());
listen('EVENT_USER_LOGIN', () => (user = lastUserId()));
listen('loggedOut', () => {
  [toRestore, stored, user] = [{}, {}, undefined];
  storedPages.clear();
  store();
});
