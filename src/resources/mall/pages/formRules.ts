import { isOn, type FormItem, type FormValues, type MenuValue } from './formField';
import { evaluate } from './formula';

/**
 * A rule of a form: if all conditions in `rule_begin` are met, all actions in `rule_after` are done. `k` is a field's
 * key.
 */
export interface FormRule {
  rule_begin: { k: string; v: unknown }[];
  /**
   * `v` -1 shows a field, -2 hides it, any other is the option to select. Hidden fields lose their selected options;
   * what was typed into them is kept, and returns if they are shown again.
   */
  rule_after: { k: string; v: unknown }[];
}

const SHOW = -1;
const HIDE = -2;

/** The keys of the fields that are hidden until a rule shows them; rules never hide these. */
const hiddenAtFirst = (items: FormItem[]) =>
  items.filter(({ data }) => data.key && String(data.has_show) === '0').map(({ data }) => data.key!);

/** The parts of an option with several levels: "北京市 - 东城区" */
const parts = (value: unknown) =>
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
  if (value.type !== 'time') return parts(value.text).join() === parts(wanted).join();
  if (!Array.isArray(wanted) || wanted.length < 2) return value.alone_time === String(listOf(wanted)[0]);
  // "09:00 - 09:30"
  const [from = '', to = from] = parts(value.alone_time);
  return Boolean(from) && from >= String(wanted[0]) && to <= String(wanted[1]);
}

/** Whether a field has the value that a rule's condition asks for. Only choices can be conditions. */
function matches(id: string, value: unknown, wanted: unknown) {
  if (!value) return false;
  if (id === 'menu') return menuMatches(value as MenuValue, wanted);
  if (id === 'radio') return value === String(listOf(wanted)[0]);
  // The mall only compares one of the wanted options, the first in the order of their texts.
  const [first] = listOf(wanted).map(String).sort();
  return id === 'select' && (value as string[]).includes(first!);
}

/** Applies the rules until nothing changes any more; answers the hidden fields and the values. */
export function runRules(items: FormItem[], rules: FormRule[], given: FormValues) {
  /** The positions of the fields with each key. */
  const places = new Map<string, number[]>();
  items.forEach(({ data: { key } }, at) => key && places.set(key, [...(places.get(key) ?? []), at]));
  const initiallyHidden = hiddenAtFirst(items);
  let values = { ...given };
  let hidden = new Set(initiallyHidden);

  /** Applies all rules once, in their order; answers whether anything has changed. */
  function applyOnce() {
    const nextHidden = new Set(initiallyHidden);
    const before = JSON.stringify(values);
    /** Hidden fields count as empty, even if they keep a typed value. */
    const valueOf = (key: string, at: number) => (hidden.has(key) ? null : values[at]);
    const isMet = ({ k, v }: { k: string; v: unknown }) =>
      (places.get(k) ?? []).some((at) => matches(items[at]!.id, valueOf(k, at), v));
    const clearOptions = (key: string) => {
      for (const at of places.get(key) ?? [])
        if (['radio', 'select'].includes(items[at]!.id)) delete values[at];
    };
    const choose = (key: string, label: string) => {
      for (const at of places.get(key) ?? []) {
        const { id, data } = items[at]!;
        if (!data.list?.some((option) => option.label === label)) continue;
        if (id === 'radio') values[at] = label;
        if (id !== 'select') continue;
        const chosen = [...((values[at] as string[] | undefined) ?? []), label];
        values[at] = data.list.map((option) => option.label).filter((one) => chosen.includes(one));
      }
    };

    for (const { rule_begin, rule_after } of rules) {
      if (!rule_begin.length || !rule_begin.every(isMet)) continue;
      for (const { k, v } of rule_after) {
        if (Number(v) === SHOW) nextHidden.delete(k);
        else if (Number(v) !== HIDE) choose(k, String(v));
        else if (!initiallyHidden.includes(k)) nextHidden.add(k);
      }
    }
    nextHidden.forEach(clearOptions);
    const changed = before !== JSON.stringify(values) || [...nextHidden].join() !== [...hidden].join();
    hidden = nextHidden;
    return changed;
  }

  values = { ...values };
  // Rules that undo each other would go on forever: so there is at most one round for each rule, and one more.
  for (let rounds = 0; rounds <= rules.length && applyOnce(); rounds++);
  return { hidden, values };
}

/**
 * Adds the values of computed fields. `price` is the price of a piece without the form; `result`, the value of the last
 * computed field, replaces it.
 */
function calculate(
  items: FormItem[],
  { values, hidden }: ReturnType<typeof runRules>,
  price: number | undefined,
) {
  const numbers = new Map<string, number | undefined>([['price', price]]);
  const all = { ...values };
  let result: string | undefined;
  items.forEach(({ id, data: { key = '', is_required, eval_list = [] } }, at) => {
    if (hidden.has(key)) return;
    // Empty optional fields count as 0.
    const isMissing = isOn(is_required) && !all[at];
    if (id === 'number-in') numbers.set(key, isMissing ? undefined : Number(all[at] ?? 0));
    if (id !== 'calc') return;
    const computed = evaluate(eval_list, (name) => numbers.get(name));
    // Floating-point results can be slightly off: round them first.
    result =
      computed === undefined ? undefined : (Math.round(Number((computed * 100).toFixed(6))) / 100).toFixed(2);
    if (result === undefined) delete all[at];
    else all[at] = result;
  });
  return { values: all, result };
}

/** Applies a form's rules, and calculates its computed fields. */
export function evaluateForm(items: FormItem[], rules: FormRule[], values: FormValues, price?: number) {
  const ran = runRules(items, rules, values);
  return { hidden: ran.hidden, ...calculate(items, ran, price) };
}
