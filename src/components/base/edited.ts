import { computed, ref, shallowRef, type Ref } from 'vue';
import { askBeforeLeaving, waitBeforeSending } from './unsaved';
import { useData } from '@/core/data';
import { usePage } from '@/core/ownPage';
import { keepDraftAsWhole, whenAvailable } from '@/core/drafts';

/** The fields' values as JSON texts, by the fields' names, to compare them. */
const textsOf = (fields: object) =>
  new Map(Object.entries(fields).map(([name, value]) => [name, JSON.stringify(value)]));

/**
 * A form that changes a record, which may also change on another phone meanwhile. `read` loads the record, `fieldsOf`
 * turns it into the form's fields, and `empty` are the fields until it has loaded. Call `renew` before saving: it loads
 * the latest record into the form, except for the fields that the user has changed.
 */
export function useRecordForm<Data, Fields extends object>(
  read: () => Promise<Data>,
  fieldsOf: (data: Data) => Fields,
  empty: Fields,
) {
  const page = usePage();
  const form = ref(empty) as Ref<Fields>;
  /** The values that the server has, as `textsOf` returns them. */
  const saved = shallowRef(textsOf(empty));
  /** The names of the fields that the user has changed. */
  const changed = computed(() => {
    const current = textsOf(form.value);
    return [...new Set([...saved.value.keys(), ...current.keys()])].filter(
      (name) => current.get(name) !== saved.value.get(name),
    );
  });

  /** Fills the form in from a record, except for the fields `keptNames`. */
  function fillForm(data: Data, keptNames: string[] = []) {
    const fields = fieldsOf(data);
    const kept = keptNames.map((name) => [name, form.value[name as keyof Fields]]);
    saved.value = textsOf(fields);
    const entries = Object.entries({ ...fields, ...Object.fromEntries(kept) });
    // A kept field without a value is one that the user has removed.
    form.value = Object.fromEntries(entries.filter(([, value]) => value !== undefined)) as Fields;
    return data;
  }

  // The record isn't reloaded when the user comes back to the page: that would overwrite their changes.
  const source = useData(async () => fillForm(await read()), { renew: false });
  askBeforeLeaving(() => changed.value.length > 0);
  keepDraftAsWhole({
    changes: computed({
      get: () => Object.fromEntries(changed.value.map((name) => [name, form.value[name as keyof Fields]])),
      set: (changes) =>
        // A draft may be restored before the record has loaded. It waits for that, as its values replace the record's.
        whenAvailable(
          () => source.data,
          () => Object.assign(form.value, changes),
        ),
    }),
  });
  return {
    form,
    source,
    changed,
    async renew() {
      // If the user leaves the page while the record is loading, the action that calls `renew` ends, and saves nothing.
      source.data = fillForm(await waitBeforeSending(page, read), changed.value);
      return source.data;
    },
    /**
     * Call this when the form is sent. Returns a function to call once the server has saved it: changes that the user
     * has made since sending still count as unsaved.
     */
    markSent() {
      const sent = textsOf(form.value);
      return () => void (saved.value = sent);
    },
  };
}
