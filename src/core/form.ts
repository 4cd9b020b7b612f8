import { computed, nextTick, reactive } from 'vue';
import { refuse } from './actions';

/** A tap within this time after the form was sent and emptied is the second of a double tap on "submit". */
const SECOND_TAP_MS = 2000;

/** A message for each wrong field; false or undefined if the field is right. */
type Faults<Field extends string> = { [field in Field]?: string | false };

/**
 * Validates a form. `faults` returns the messages for all wrong fields; `errors` has the messages to show.
 *
 * - No messages show until the action that sends the form calls `check`. If a field is wrong, it shows them, scrolls to
 *   the first and ends the action.
 * - A message disappears as soon as its field is corrected.
 */
export function useForm<Field extends string>(faults: () => Faults<Field>) {
  /** The fields whose messages may show. */
  const checked = reactive(new Set<string>());
  /** When the form was last sent and emptied. */
  let emptiedAt = 0;
  const errors = computed(() => {
    const shownFaults = Object.entries<string | false | undefined>(faults()).filter(
      ([field, message]) => message && checked.has(field),
    );
    return Object.fromEntries(shownFaults) as { [field in Field]?: string };
  });

  /** Checks these fields, by default all. If one is wrong, it shows the messages and ends the action. */
  function check(...fields: Field[]) {
    const fieldsToCheck = fields.length ? fields : (Object.keys(faults()) as Field[]);
    fieldsToCheck.forEach((field) => checked.add(field));
    if (!fieldsToCheck.some((field) => errors.value[field])) return;
    // A double tap checks the emptied form: show no messages about its empty fields. Otherwise scroll to the first
    // message on the page in front, once Vue has drawn it.
    if (Date.now() < emptiedAt + SECOND_TAP_MS) checked.clear();
    else
      void nextTick(() =>
        document
          .querySelector('section[data-route]:not(.covered) p.error')
          ?.scrollIntoView({ block: 'center', behavior: 'smooth' }),
      );
    // Ends the action without a toast: the messages at the fields say enough.
    refuse('');
  }
  /** To be called after the form was sent and emptied. */
  function reset() {
    checked.clear();
    emptiedAt = Date.now();
  }
  return reactive({ errors, check, reset });
}
