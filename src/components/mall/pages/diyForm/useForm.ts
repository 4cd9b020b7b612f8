import { computed, nextTick, onBeforeUnmount, ref, shallowRef, watch } from 'vue';
import { askBeforeLosing } from '@/components/base/unsaved';
import { refuse } from '@/core/actions';
import { usePage } from '@/core/ownPage';
import { isTab } from '@/core/routes';
import { keepDraft, whenAvailable } from '@/core/drafts';
import type { FormEntry } from '@/resources/mall/pages/form';
import {
  checkForm,
  startValues,
  valuesFrom,
  type FormItem,
  type FormValues,
} from '@/resources/mall/pages/formField';
import { fillIn, type FormRule } from '@/resources/mall/pages/formRules';

interface FormSource {
  /** The form's id in the mall. */
  id?: number;
  items: FormItem[];
  /** Answers that are filled in from the start. */
  said?: FormEntry[];
  rules?: FormRule[];
  /** The price of the booked goods, without what the form adds. */
  price?: number;
}

/**
 * Whether the draft stores a field's value. A phone number's field stores its own, without the code. Numbers of ID
 * cards are never stored.
 */
const isStored = (item?: FormItem) => item?.id !== 'phone' && Number(item?.data.mode) !== 4;

/**
 * A form that the user fills in: its values, the fields that a rule hides, and the errors, which are shown once the
 * user has tried to send it. `stops` and `keys` are options of `checkForm`.
 */
export function useForm(given: () => FormSource, how: { stops?: boolean; keys?: boolean } = {}) {
  const values = shallowRef<FormValues>({});
  const hidden = shallowRef(new Set<string>());
  /** The user has tried to send the form: from then on errors are shown until they are corrected. */
  const hasTried = ref(false);
  /** The element around the fields. */
  const root = shallowRef<HTMLElement>();
  /** Functions to run before the form is sent, by the index of their field. */
  const before = new Map<number, () => unknown>();

  function update(next: FormValues) {
    const { items, rules = [], price } = given();
    const after = fillIn(items, rules, next, price);
    values.value = after.values;
    hidden.value = after.hidden;
  }
  /**
   * The page asks before the user leaves a changed form; `markUnchanged` marks the present values as no loss. Tabs keep
   * their state, and ask nothing.
   */
  const markUnchanged = isTab(usePage()) ? () => {} : askBeforeLosing(() => values.value);
  function reset() {
    hasTried.value = false;
    const { items, said = [] } = given();
    update({ ...startValues(items), ...valuesFrom(items, said) });
    markUnchanged();
  }
  // The form is reset if its fields change; new texts or prices keep the answers.
  const fields = () => JSON.stringify(given().items.map(({ id, data }) => [id, data.title, data.key]));
  watch(fields, reset, { immediate: true });

  keepDraft({
    form: computed({
      get: () =>
        Object.fromEntries(
          Object.entries(values.value).filter(([at]) => isStored(given().items[Number(at)])),
        ),
      set: (written) =>
        whenAvailable(
          () => given().items.length,
          () => update({ ...values.value, ...written }),
        ),
    }),
  });

  const checked = computed(() => checkForm(given().items, values.value, { hidden: hidden.value, ...how }));

  async function scrollToError(at: number) {
    hasTried.value = true;
    await nextTick();
    const field = root.value?.querySelector(`[data-field="${at}"]`);
    field?.scrollIntoView({ block: 'start', behavior: 'smooth' });
  }

  return {
    get id() {
      return given().id ?? 0;
    },
    get items() {
      return given().items;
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
    before(at: number, wait: () => unknown) {
      before.set(at, wait);
      onBeforeUnmount(() => before.delete(at));
    },
    /** Answers the entries of the form. If something is missing or wrong, scrolls to it and refuses. */
    async check() {
      for (const [at, wait] of before)
        try {
          await wait();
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
