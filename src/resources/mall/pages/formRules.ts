import { isOn, type FormItem, type FormValues, type MenuValue } from './formField';
import { evaluate } from './formula';

/**
 * A rule of a form: if all conditions in `rule_begin` are met, all actions in `rule_after` are done. `k` is a field's
 * key, and `v` in a condition the wanted value.
 */
export interface FormRule {
  rule_begin: { k: string; v: unknown }[];
  /**
   * `v` -1 shows a field, -2 hides it, any other is the option to select. Hidden fields lose their selected options;
   * what was typed into them is kept, and returns if they are shown again.
   */
  rule_after: { k: string; v: unknown }[];
}

// The values of `v` that show and hide a field.
const SHOW = -1;
const HIDE = -2;

/**
 * The keys of the fields that are hidden unless a rule shows them (`has_show` 0). If one rule shows such a field,
 * others can't hide it: `HIDE` has no effect on these fields.
 */
const hiddenAtFirst = (items: FormItem[]) =>
  items.filter(({ data }) => data.key && String(data.has_show) === '0').map(({ data }) => data.key!);

/** Splits an option with several levels, or a period: "北京市 - 东城区", "09:00 - 09:30" */
const partsOf = (value: unknown) =>
  (Array.isArray(value) ? value.map(String) : String(value ?? '').split('-')).map((part) => part.trim());
const listOf = (value: unknown) => (Array.isArray(value) ? value : [value]);

/** Whether the value of a menu (date, time, store, region or option) is the wanted one. */
function menuMatches(value: MenuValue, wanted: unknown) {
  if (value.type === 'date') {
    const day = String(listOf(wanted)[0]);
    const { alone_at, begin_at, end_at } = value;
    return alone_at === day || Boolean(begin_at && end_at && begin_at <= day && day <= end_at);
  }
  if (value.type === 'store') return String(listOf(value.store_id)[0]) === String(listOf(wanted)[0]);
  // Options and regions.
  if (value.type !== 'time') return partsOf(value.text).join() === partsOf(wanted).join();
  const isPeriodWanted = Array.isArray(wanted) && wanted.length >= 2;
  if (!isPeriodWanted) return value.alone_time === String(listOf(wanted)[0]);
  // A time, or a period: "09:00 - 09:30"
  const [from = '', to = from] = partsOf(value.alone_time);
  return Boolean(from) && from >= String(wanted[0]) && to <= String(wanted[1]);
}

/**
 * Whether a field has the value that a rule's condition asks for. Only menus, and fields with options
 * ("radio", "select"), can be conditions.
 */
function matches(fieldKind: string, value: unknown, wanted: unknown) {
  if (!value) return false;
  if (fieldKind === 'menu') return menuMatches(value as MenuValue, wanted);
  if (fieldKind === 'radio') return value === String(listOf(wanted)[0]);
  // Of several wanted options the mall only compares one: the first in alphabetical order.
  const [first] = listOf(wanted).map(String).sort();
  return fieldKind === 'select' && (value as string[]).includes(first!);
}

/** Applies the rules until nothing changes any more; answers the keys of the hidden fields, and the values. */
export function runRules(items: FormItem[], rules: FormRule[], initialValues: FormValues) {
  /** The positions of the fields with each key: several fields can share one. */
  const positions = new Map<string, number[]>();
  items.forEach(
    ({ data: { key } }, index) => key && positions.set(key, [...(positions.get(key) ?? []), index]),
  );
  const initiallyHidden = hiddenAtFirst(items);
  const values = { ...initialValues };
  let hidden = new Set(initiallyHidden);

  /** Applies all rules once, in their order; answers whether anything has changed. */
  function applyOnce() {
    const nextHidden = new Set(initiallyHidden);
    const before = JSON.stringify(values);
    /** Hidden fields count as empty, even if they keep a typed value. */
    const valueOf = (key: string, position: number) => (hidden.has(key) ? null : values[position]);
    // The `id` of an item is the kind of its field, such as "radio".
    const isMet = ({ k: key, v: wanted }: { k: string; v: unknown }) =>
      (positions.get(key) ?? []).some((position) =>
        matches(items[position]!.id, valueOf(key, position), wanted),
      );
    const clearOptions = (key: string) => {
      for (const position of positions.get(key) ?? [])
        if (['radio', 'select'].includes(items[position]!.id)) delete values[position];
    };
    const selectOption = (key: string, label: string) => {
      for (const position of positions.get(key) ?? []) {
        const { id, data } = items[position]!;
        if (!data.list?.some((option) => option.label === label)) continue;
        if (id === 'radio') values[position] = label;
        if (id !== 'select') continue;
        const selected = [...((values[position] as string[] | undefined) ?? []), label];
        // Keeps the order of the field's options.
        const labels = data.list.map((option) => option.label);
        values[position] = labels.filter((one) => selected.includes(one));
      }
    };

    for (const { rule_begin, rule_after } of rules) {
      if (!rule_begin.length || !rule_begin.every(isMet)) continue;
      for (const { k: key, v: action } of rule_after) {
        if (Number(action) === SHOW) nextHidden.delete(key);
        else if (Number(action) !== HIDE) selectOption(key, String(action));
        else if (!initiallyHidden.includes(key)) nextHidden.add(key);
      }
    }
    nextHidden.forEach(clearOptions);
    const changed = before !== JSON.stringify(values) || [...nextHidden].join() !== [...hidden].join();
    hidden = nextHidden;
    return changed;
  }

  // Rules that undo each other would go on forever: so there is at most one round for each rule, and one more.
  for (let rounds = 0; rounds <= rules.length && applyOnce(); rounds++);
  return { hidden, values };
}

/**
 * Adds the values of computed fields. Their formulas can use `price`, the price of all ordered pieces without the form.
 * `result` is the value of the last computed field: that is the price with the form.
 */
function calculate(
  items: FormItem[],
  { values, hidden }: ReturnType<typeof runRules>,
  price: number | undefined,
) {
  /** The numbers that formulas can use, by their keys. */
  const numbers = new Map<string, number | undefined>([['price', price]]);
  const allValues = { ...values };
  let result: string | undefined;
  items.forEach(({ id, data: { key = '', is_required, eval_list: formula = [] } }, index) => {
    // Hidden fields count as 0, and so do empty optional ones.
    if (hidden.has(key)) return void numbers.set(key, 0);
    const isMissing = isOn(is_required) && !allValues[index];
    // "number-in" is a field for a number, "calc" a computed one.
    if (id === 'number-in') numbers.set(key, isMissing ? undefined : Number(allValues[index] ?? 0));
    if (id !== 'calc') return;
    // Undefined if the formula needs a missing number.
    const computed = evaluate(formula, (name) => numbers.get(name));
    // Floating-point results can be slightly off: round them first.
    result =
      computed === undefined ? undefined : (Math.round(Number((computed * 100).toFixed(6))) / 100).toFixed(2);
    if (result === undefined) delete allValues[index];
    else allValues[index] = result;
  });
  return { values: allValues, result };
}

/**
 * Applies a form's rules, and calculates its computed fields. Answers the keys of the hidden fields, all values, and in
 * `result` the price with the form.
 */
export function evaluateForm(items: FormItem[], rules: FormRule[], values: FormValues, price?: number) {
  const ran = runRules(items, rules, values);
  return { hidden: ran.hidden, ...calculate(items, ran, price) };
}
