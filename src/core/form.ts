import { computed, nextTick, reactive } from 'vue';
import { refuse } from './actions';

/** A tap this soon after the form was sent and emptied is a double tap on "submit". */
const SECOND_TAP_MS = 2000;

type Faults<Field extends string> = { [field in Field]?: string | false };

/**
 * Validates a form: `faults` answers a message for each wrong field, and `errors` has those to show. Nothing shows
 * before the first `check`, which shows all messages, scrolls to the first and ends the action. Corrected fields lose
 * theirs at once.
 */
export function useForm<Field extends string>(faults: () => Faults<Field>) {
  const checked = reactive(new Set<string>());
  let emptiedAt = 0;
  const errors = computed(() => {
    const wrong = Object.entries<string | false | undefined>(faults()).filter(
      ([field, fault]) => fault && checked.has(field),
    );
    return Object.fromEntries(wrong) as { [field in Field]?: string };
  });

  /** Checks these fields, or the whole form. */
  function check(...fields: Field[]) {
    const asked = fields.length ? fields : (Object.keys(faults()) as Field[]);
    asked.forEach((field) => checked.add(field));
    if (!asked.some((field) => errors.value[field])) return;
    if (Date.now() < emptiedAt + SECOND_TAP_MS) {
      checked.clear();
      refuse('');
    }
    void nextTick(() =>
      document
        .querySelector('section[data-route]:not(.covered) p.error')
        ?.scrollIntoView({ block: 'center', behavior: 'smooth' }),
    );
    refuse('');
  }
  /** Called after the form was sent and emptied. */
  function reset() {
    checked.clear();
    emptiedAt = Date.now();
  }
  return reactive({ errors, check, reset });
}
