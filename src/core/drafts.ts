import { inject, onBeforeUnmount, onMounted, provide, watch, type InjectionKey, type Ref } from 'vue';
import { listen } from './events';
import { pageKey, usePage, type Page } from './ownPage';
import { lastUserId } from './storage';

/**
 * Drafts: the unsaved input of a page's fields, which is filled in again after the app was killed or reloaded.
 *
 * - If the phone kills the app while the user takes a photo, the page in front gets its draft back
 *   (`phone/behindCamera.ts`).
 * - After any other reload, only pages that have called `keepDraftOverReload` get it back.
 */

/** The values of a page's fields, by the fields' names. */
export type Draft = Record<string, unknown>;

/**
 * Makes the values of these fields, by name, part of their page's draft. The shared fields and pickers call this
 * themselves; a screen calls it for values without such a widget.
 */
export function keepDraft(namedFields: Record<string, Ref>) {
  const page = inject(pageKey, undefined);
  if (!page || inject(isKeptAsWhole, false)) return;
  const fields = fieldsOfPages.get(page) ?? new Map<string, Ref>();
  fieldsOfPages.set(page, fields);
  for (const [givenName, field] of Object.entries(namedFields)) {
    let name = givenName;
    // A page may have several fields of the same name, one for each item: "num", "num+", "num++".
    while (fields.has(name)) name += '+';
    fields.set(name, field);
    onMounted(() => fill(page, name, field));
    onBeforeUnmount(() => fields.delete(name));
  }
}

/** Provided by a form that keeps its draft as a whole, so that its fields don't keep drafts of their own. */
const isKeptAsWhole: InjectionKey<boolean> = Symbol('whole');

/**
 * Like `keepDraft`, for a form that changes a record: `namedFields` has the user's input as a whole, as one value such
 * as `{ changes }`. The widgets in the form then keep no drafts of their own: these would undo changes that were made
 * to the record on another phone meanwhile.
 */
export function keepDraftAsWhole(namedFields: Record<string, Ref>) {
  keepDraft(namedFields);
  provide(isKeptAsWhole, true);
}

/**
 * Stores the draft of this page when the browser reloads or discards the app, if `hasInput` returns true by then. When
 * `hasInput` turns false, or the page closes, the stored draft is deleted. `askBeforeLosingInput` calls this for its
 * form.
 */
export function keepDraftOverReload(hasInput = () => true) {
  const page = usePage();
  const entry = { page, hasInput };
  pagesToStore.add(entry);
  function forget() {
    delete draftsToRestore[page.key];
    delete draftsAtStart[page.key];
    store();
  }
  watch(hasInput, (isUnsaved) => isUnsaved || forget());
  onBeforeUnmount(() => {
    pagesToStore.delete(entry);
    forget();
  });
}

/**
 * Calls `run` once, as soon as `value` returns something. With this, a restored draft waits until the record that it
 * changes has loaded.
 */
export function whenAvailable(value: () => unknown, run: () => void) {
  if (value()) run();
  else watch(value, run, { once: true, flush: 'post' });
}

/** The current values of a page's fields. */
export const draftOf = (page: Page): Draft =>
  Object.fromEntries([...(fieldsOfPages.get(page) ?? [])].map(([name, { value }]) => [name, value]));

/** Fills in a draft: mounted fields at once, others as soon as they are mounted. */
export function restoreDraft(page: Page, draft: Draft) {
  draftsToRestore[page.key] = draft;
  fieldsOfPages.get(page)?.forEach((field, name) => fill(page, name, field));
}

/** The mounted fields of each page, by their names. */
const fieldsOfPages = new WeakMap<Page, Map<string, Ref>>();

/** The storage key of all drafts. */
const STORED = 'written';
/**
 * The drafts that were stored when the browser last discarded or reloaded the app, by page key; only the user's own.
 */
function readStored(): Record<string, Draft> {
  try {
    const { by, pages } = JSON.parse(sessionStorage.getItem(STORED)!);
    // A visitor's drafts have no user: whoever logs in next keeps them.
    return !by || by === lastUserId() ? pages : {};
  } catch {
    return {};
  }
}
/** Drafts by page key that aren't filled in yet: each value is removed once its field is mounted and has got it. */
let draftsToRestore = readStored();
/**
 * The same drafts as they were at the app's start. While a form loads its record, its draft is neither in
 * `draftsToRestore` any more nor filled in yet: if the app is reloaded again then, `store` takes it from here.
 */
let draftsAtStart = { ...draftsToRestore };
/** The id of this window's user. In another window, another user may log in, whose id `lastUserId` then returns. */
let userId = lastUserId();

/** Fills a field with its value in the draft, once. */
function fill({ key }: Page, name: string, field: Ref) {
  const { [name]: value, ...others } = draftsToRestore[key] ?? {};
  if (value === undefined) return;
  draftsToRestore[key] = others;
  field.value = value;
}

/**
 * The pages that have called `keepDraftOverReload`: their drafts are stored before a reload if they have unsaved input.
 */
const pagesToStore = new Set<{ page: Page; hasInput: () => boolean }>();

/**
 * Stores the drafts of `pagesToStore`. Also stores the earlier drafts of pages that weren't opened again since the last
 * reload, or are still loading their record.
 */
function store() {
  const pages = { ...draftsToRestore, ...draftsAtStart };
  for (const { page, hasInput } of pagesToStore)
    // Fields that aren't mounted yet keep their earlier values.
    if (hasInput()) pages[page.key] = { ...draftsToRestore[page.key], ...draftOf(page) };
  try {
    sessionStorage.setItem(STORED, JSON.stringify({ by: userId, pages }));
  } catch {
    // Storage is blocked or full.
  }
}

// Before the browser reloads or closes the app. Phones kill hidden apps without a further event.
addEventListener('pagehide', store);
document.addEventListener('visibilitychange', () => document.hidden && store());
listen('EVENT_USER_LOGIN', () => (userId = lastUserId()));
listen('loggedOut', () => {
  [draftsToRestore, draftsAtStart, userId] = [{}, {}, undefined];
  pagesToStore.clear();
  store();
});
