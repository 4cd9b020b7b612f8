import { inject, onBeforeUnmount, onMounted, provide, watch, type InjectionKey, type Ref } from 'vue';
import { pageKey, type Page } from './ownPage';

/** What stands in the fields of a page, by their names. */
export type Written = Record<string, unknown>;

const fields = new WeakMap<Page, Map<string, Ref>>();
/** What fields get as soon as they are there. */
const earlier = new WeakMap<Page, Written>();

function fill(page: Page, name: string, field: Ref) {
  const { [name]: written, ...others } = earlier.get(page) ?? {};
  if (written === undefined) return;
  earlier.set(page, others);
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
  earlier.set(page, written);
  fields.get(page)?.forEach((field, name) => fill(page, name, field));
}
