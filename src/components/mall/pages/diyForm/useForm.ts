import { computed, nextTick, onBeforeUnmount, ref, shallowRef, watch } from 'vue';
import { askBeforeLosingInput } from '@/components/base/unsaved';
import { refuse } from '@/core/actions';
import { usePage } from '@/core/ownPage';
import { isTab } from '@/core/routes';
import { keepDraft, whenAvailable } from '@/core/drafts';
import type { FormEntry } from '@/resources/mall/pages/form';
import {
  checkForm,
  initialValues,
  valuesFrom,
  type FormItem,
  type FormValues,
} from '@/resources/mall/pages/formField';
import { evaluateForm, type FormRule } from '@/resources/mall/pages/formRules';

interface FormSource {
  /** The form's id in the mall. */
  id?: number;
  items: FormItem[];
  /** The user's earlier answers, which are filled in from the start. */
  said?: FormEntry[];
  rules?: FormRule[];
  /** The price of the booked goods, without what the form adds. */
  price?: number;
}

/** The `mode` of a text field for the number of an ID card. */
const ID_CARD = 4;
/**
 * Whether the draft of the form stores a field's value. ID-card numbers are never stored. The field for a phone number
 * stores its own draft, without the SMS code.
 */
const isStored = (item?: FormItem) => item?.id !== 'phone' && Number(item?.data.mode) !== ID_CARD;

/**
 * A form whose fields an operator has configured: its values, the fields that a rule hides, and the errors. (For forms
 * with fixed fields `core/form.ts` has another `useForm`.) Errors are shown once the user has tried to send the form.
 * Values and errors are stored by the index of their field in `items`.
 *
 * The `checkOptions`:
 *
 * - `firstErrorWins`: if several answers are wrong, the message is about the first important one; with `false` it is
 *   about the last one.
 * - `keys`: the entries that are sent also have the fields' own keys.
 */
export function useForm(
  source: () => FormSource,
  checkOptions: { firstErrorWins?: boolean; keys?: boolean } = {},
) {
  const values = shallowRef<FormValues>({});
  /** The keys of the fields that the rules hide at the moment. */
  const hidden = shallowRef(new Set<string>());
  /** The user has tried to send the form. */
  const hasTried = ref(false);
  /** The element around the fields. */
  const root = shallowRef<HTMLElement>();
  /** Functions to run before the form is sent, by the index of their field. */
  const sendPreparations = new Map<number, () => unknown>();

  /** Changes the values, and then what rules and formulas derive from them. */
  function update(next: FormValues) {
    const { items, rules = [], price } = source();
    const filled = evaluateForm(items, rules, next, price);
    values.value = filled.values;
    hidden.value = filled.hidden;
  }
  /**
   * The page asks before the user leaves a changed form. `markUnchanged` makes the present values those that count as
   * unchanged. Tabs keep their state, and ask nothing.
   */
  const markUnchanged = isTab(usePage()) ? () => {} : askBeforeLosingInput(() => values.value);
  function reset() {
    hasTried.value = false;
    const { items, said = [] } = source();
    update({ ...initialValues(items), ...valuesFrom(items, said) });
    markUnchanged();
  }
  // The form is reset if its fields change; new texts or prices keep the answers.
  const fieldNames = () => JSON.stringify(source().items.map(({ id, data }) => [id, data.title, data.key]));
  watch(fieldNames, reset, { immediate: true });

  keepDraft({
    form: computed({
      get: () =>
        Object.fromEntries(
          Object.entries(values.value).filter(([index]) => isStored(source().items[Number(index)])),
        ),
      // The draft can be restored before the fields are loaded: wait for them.
      set: (draft) =>
        whenAvailable(
          () => source().items.length,
          () => update({ ...values.value, ...draft }),
        ),
    }),
  });

  const checked = computed(() =>
    checkForm(source().items, values.value, { hidden: hidden.value, ...checkOptions }),
  );

  /** From now on shows the errors at their fields, and scrolls to the field with this index. */
  async function showErrors(index: number) {
    hasTried.value = true;
    await nextTick();
    const field = root.value?.querySelector(`[data-field="${index}"]`);
    field?.scrollIntoView({ block: 'start', behavior: 'smooth' });
  }

  return {
    get id() {
      return source().id ?? 0;
    },
    get items() {
      return source().items;
    },
    values,
    hidden,
    reset,
    /** Tells the form the element around its fields, for scrolling to an error. */
    setRoot: (element?: HTMLElement) => void (root.value = element),
    set: (index: number, value: unknown) => update({ ...values.value, [index]: value }),
    /** The fields with their answers, as they are sent. */
    entries: computed(() => checked.value.entries),
    /** All error messages, also before the user has tried to send the form. */
    faults: computed(() => [...checked.value.faults.values()]),
    /** The error message to show at a field; undefined if there is none. */
    fault: (index: number) => (hasTried.value ? checked.value.faults.get(index) : undefined),
    /**
     * Lets a field do something before the form is sent, such as finish its uploads. If that fails, the form isn't
     * sent. To be called in the setup of the field's widget.
     */
    beforeSending(index: number, prepare: () => unknown) {
      sendPreparations.set(index, prepare);
      onBeforeUnmount(() => sendPreparations.delete(index));
    },
    /** Answers the entries of the form. If something is missing or wrong, scrolls to it and refuses. */
    async check() {
      for (const [index, prepare] of sendPreparations)
        try {
          await prepare();
        } catch (failure) {
          await showErrors(index);
          throw failure;
        }
      const { first: indexInMessage, faults, entries } = checked.value;
      if (indexInMessage === undefined) return entries;
      // The message may be about a field further down: scroll to the first one with an error.
      await showErrors(Math.min(...faults.keys()));
      return refuse(faults.get(indexInMessage)!);
    },
  };
}
export type FilledForm = ReturnType<typeof useForm>;
