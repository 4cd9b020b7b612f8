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
  /** Earlier answers, which are filled in from the start. */
  said?: FormEntry[];
  rules?: FormRule[];
  /** The price of the booked goods, without what the form adds. */
  price?: number;
}

/** The `mode` of text fields for the number of an ID card. */
const ID_CARD = 4;
/**
 * Whether the draft of the form stores a field's value. ID-card numbers are never stored. The field for a phone number
 * stores its own draft, without the SMS code.
 */
const isStored = (item?: FormItem) => item?.id !== 'phone' && Number(item?.data.mode) !== ID_CARD;

/**
 * A form that the user fills in: its values, the fields that a rule hides, and the errors. Errors are shown once the
 * user has tried to send the form. Values and errors are found by the index of their field in `items` (`at`).
 */
export function useForm(source: () => FormSource, checkOptions: { stops?: boolean; keys?: boolean } = {}) {
  const values = shallowRef<FormValues>({});
  const hidden = shallowRef(new Set<string>());
  /** The user has tried to send the form: from then on errors are shown until they are corrected. */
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
   * The page asks before the user leaves a changed form; `markUnchanged` marks the present values as no loss. Tabs keep
   * their state, and ask nothing.
   */
  const markUnchanged = isTab(usePage()) ? () => {} : askBeforeLosingInput(() => values.value);
  function reset() {
    hasTried.value = false;
    const { items, said = [] } = source();
    update({ ...initialValues(items), ...valuesFrom(items, said) });
    markUnchanged();
  }
  // The form is reset if its fields change; new texts or prices keep the answers.
  const fields = () => JSON.stringify(source().items.map(({ id, data }) => [id, data.title, data.key]));
  watch(fields, reset, { immediate: true });

  keepDraft({
    form: computed({
      get: () =>
        Object.fromEntries(
          Object.entries(values.value).filter(([at]) => isStored(source().items[Number(at)])),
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

  async function scrollToError(at: number) {
    hasTried.value = true;
    await nextTick();
    const field = root.value?.querySelector(`[data-field="${at}"]`);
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
    setRoot: (element?: HTMLElement) => void (root.value = element),
    set: (at: number, value: unknown) => update({ ...values.value, [at]: value }),
    entries: computed(() => checked.value.entries),
    faults: computed(() => [...checked.value.faults.values()]),
    fault: (at: number) => (hasTried.value ? checked.value.faults.get(at) : undefined),
    /**
     * Lets a field do something before the form is sent, such as finish its uploads. If that fails, the form isn't
     * sent.
     */
    beforeSending(at: number, prepare: () => unknown) {
      sendPreparations.set(at, prepare);
      onBeforeUnmount(() => sendPreparations.delete(at));
    },
    /** Answers the entries of the form. If something is missing or wrong, scrolls to it and refuses. */
    async check() {
      for (const [at, prepare] of sendPreparations)
        try {
          await prepare();
        } catch (failure) {
          await scrollToError(at);
          throw failure;
        }
      const { first, faults, entries } = checked.value;
      if (first === undefined) return entries;
      // The message names one error; we scroll to the first field that has any.
      await scrollToError(Math.min(...faults.keys()));
      return refuse(faults.get(first)!);
    },
  };
}
export type FilledForm = ReturnType<typeof useForm>;
