import { computed, nextTick, reactive } from 'vue';
import { refuse } from './actions';

/** So soon after a form was sent and emptied, a tap is still meant for what was sent. */
const SECOND_TAP_MS = 2000;

type Faults<Field extends string> = { [field in Field]?: string | false };

/**
 * What is wrong with a form, by its fields, for their `error`. Nothing shows before the person is through:
 * `check` shows all at once, scrolls to the first and ends the action; what is then mended is right at once.
 */
export function useForm<Field extends string>(faults: () => Faults<Field>) {
  const checked = reactive(new Set<string>());
  let begun = 0;
  const errors = computed(() => {
    const wrong = Object.entries<string | false | undefined>(faults()).filter(
      ([field, fault]) => fault && checked.has(field),
    );
    return Object.fromEntries(wrong) as { [field in Field]?: string };
  });

  /** Checks these fields, or without any the whole form. */
  function check(...fields: Field[]) {
    const asked = fields.length ? fields : (Object.keys(faults()) as Field[]);
    asked.forEach((field) => checked.add(field));
    if (!asked.some((field) => errors.value[field])) return;
    if (Date.now() < begun + SECOND_TAP_MS) {
      checked.clear();
      refuse('');
    }
    void nextTick(() =>
      document
        .querySelector('section[data-route]:not(.covered) p.error')
        ?.scrollIntoView({ block: 'center', behavior: 'smooth' }),
    );
    // The words stand under the fields.
    refuse('');
  }
  /** The form begins anew. */
  function reset() {
    checked.clear();
    begun = Date.now();
  }
  return reactive({ errors, check, reset });
}
