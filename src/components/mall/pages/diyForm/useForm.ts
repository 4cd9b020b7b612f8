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

interface Given {
  /** By which the mall knows it. */
  id?: number;
  items: FormItem[];
  /** What is filled in from the start. */
  said?: FormEntry[];
  rules?: FormRule[];
  /** What is booked costs without the form. */
  price?: number;
}

/** The field of a phone number sees to it itself: its code is nothing to keep. Nor is the number of an identity card. */
const isKept = (item?: FormItem) => item?.id !== 'phone' && Number(item?.data.mode) !== 4;

/**
 * A form that is being filled in: what its fields say, which of them a rule hides, and what is wrong with them once the
 * person has tried to send it. `stops` and `keys` are those of `checkForm`.
 */
export function useForm(given: () => Given, how: { stops?: boolean; keys?: boolean } = {}) {
  const values = shallowRef<FormValues>({});
  const hidden = shallowRef(new Set<string>());
  /** From the first try on faults show, and go as soon as they are mended. */
  const tried = ref(false);
  /** Where the fields stand. */
  const root = shallowRef<HTMLElement>();
  /** What the fields at these places do before the form is sent. */
  const before = new Map<number, () => unknown>();

  function take(next: FormValues) {
    const { items, rules = [], price } = given();
    const after = fillIn(items, rules, next, price);
    values.value = after.values;
    hidden.value = after.hidden;
  }
  /** A tab is there again as it was left. */
  const nothingToLose = isTab(usePage()) ? () => {} : askBeforeLosing(() => values.value);
  function reset() {
    tried.value = false;
    const { items, said = [] } = given();
    take({ ...startValues(items), ...valuesFrom(items, said) });
    nothingToLose();
  }
  // Other words or prices leave what has been typed; other fields begin anew.
  const fields = () => JSON.stringify(given().items.map(({ id, data }) => [id, data.title, data.key]));
  watch(fields, reset, { immediate: true });

  keepDraft({
    form: computed({
      get: () =>
        Object.fromEntries(Object.entries(values.value).filter(([at]) => isKept(given().items[Number(at)]))),
      set: (written) =>
        whenAvailable(
          () => given().items.length,
          () => take({ ...values.value, ...written }),
        ),
    }),
  });

  const checked = computed(() => checkForm(given().items, values.value, { hidden: hidden.value, ...how }));

  async function leadTo(at: number) {
    tried.value = true;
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
    stand: (element?: HTMLElement) => void (root.value = element),
    set: (at: number, value: unknown) => take({ ...values.value, [at]: value }),
    entries: computed(() => checked.value.entries),
    faults: computed(() => [...checked.value.faults.values()]),
    fault: (at: number) => (tried.value ? checked.value.faults.get(at) : undefined),
    /** A field asks to be waited for, as for its uploads; where that fails the form isn't sent. */
    before(at: number, wait: () => unknown) {
      before.set(at, wait);
      onBeforeUnmount(() => before.delete(at));
    },
    /** What the form says; as long as something is wrong it leads there and ends the action. */
    async check() {
      for (const [at, wait] of before)
        try {
          await wait();
        } catch (failure) {
          await leadTo(at);
          throw failure;
        }
      const { first, faults, entries } = checked.value;
      if (first === undefined) return entries;
      // The person is told of one of them, and finds all from the top on.
      await leadTo(Math.min(...faults.keys()));
      return refuse(faults.get(first)!);
    },
  };
}
export type FilledForm = ReturnType<typeof useForm>;
