import { computed, ref, shallowRef, type Ref } from 'vue';
import { askBeforeLeaving, waitBeforeSending } from './unsaved';
import { useData } from '@/core/data';
import { usePage } from '@/core/ownPage';
import { keepDraftAsWhole, whenAvailable } from '@/core/drafts';

/** The fields as JSON texts, to compare them. */
const textsOf = (fields: object) =>
  new Map(Object.entries(fields).map(([name, value]) => [name, JSON.stringify(value)]));

/**
 * A form that changes a record, which may change elsewhere meanwhile. `fieldsOf` turns the record into the form's
 * fields; each field is changed as a whole. Before saving, `renew` reloads the record, and keeps only the fields that
 * the user has changed.
 */
export function useRecordForm<Data, Fields extends object>(
  read: () => Promise<Data>,
  fieldsOf: (data: Data) => Fields,
  empty: Fields,
) {
  const page = usePage();
  const form = ref(empty) as Ref<Fields>;
  const saved = shallowRef(textsOf(empty));
  const changed = computed(() => {
    const now = textsOf(form.value);
    return [...new Set([...saved.value.keys(), ...now.keys()])].filter(
      (name) => now.get(name) !== saved.value.get(name),
    );
  });

  function fillForm(data: Data, keptNames: string[] = []) {
    const fields = fieldsOf(data);
    const kept = keptNames.map((name) => [name, form.value[name as keyof Fields]]);
    saved.value = textsOf(fields);
    const all = Object.entries({ ...fields, ...Object.fromEntries(kept) });
    // A field that the user has removed stays removed.
    form.value = Object.fromEntries(all.filter(([, value]) => value !== undefined)) as Fields;
    return data;
  }

  const source = useData(async () => fillForm(await read()), { renew: false });
  askBeforeLeaving(() => changed.value.length > 0);
  keepDraftAsWhole({
    changes: computed({
      get: () => Object.fromEntries(changed.value.map((name) => [name, form.value[name as keyof Fields]])),
      set: (changes) =>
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
      source.data = fillForm(await waitBeforeSending(page, read), changed.value);
      return source.data;
    },
    /** Called when the form is sent. Returns a function to call once that is saved: later changes stay unsaved. */
    markSent() {
      const sent = textsOf(form.value);
      return () => void (saved.value = sent);
    },
  };
}
