import { computed, ref, shallowRef, type Ref } from 'vue';
import { askBeforeLeaving, beforeSending } from './unsaved';
import { useData } from '@/core/data';
import { usePage } from '@/core/ownPage';
import { keepDraftAsWhole, whenAvailable } from '@/core/drafts';

const textsOf = (fields: object) =>
  new Map(Object.entries(fields).map(([name, value]) => [name, JSON.stringify(value)]));

/**
 * A record that is changed in a form, and may be changed elsewhere while that is open. `fieldsOf` says how the form has it:
 * each entry is changed as one. Before it is saved, `renew` reads it anew, and leaves only what the person has changed.
 */
export function useEdited<Data, Fields extends object>(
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

  function take(data: Data, kept: string[] = []) {
    const now = fieldsOf(data);
    const mine = kept.map((name) => [name, form.value[name as keyof Fields]]);
    saved.value = textsOf(now);
    const all = Object.entries({ ...now, ...Object.fromEntries(mine) });
    // What the person has taken out stays out.
    form.value = Object.fromEntries(all.filter(([, value]) => value !== undefined)) as Fields;
    return data;
  }

  const source = useData(async () => take(await read()), { renew: false });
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
      source.data = take(await beforeSending(page, read), changed.value);
      return source.data;
    },
    /** For what is sent now. The answer is called once that is saved: what has been changed meanwhile isn't. */
    noteSent() {
      const sent = textsOf(form.value);
      return () => void (saved.value = sent);
    },
  };
}
