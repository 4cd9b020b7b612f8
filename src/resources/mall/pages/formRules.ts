import { isOn, type FormItem, type FormValues, type MenuValue } from './formField';
import { evaluate } from './formula';

/** Once all of `rule_begin` hold, all of `rule_after` is done; fields are named by their keys. */
export interface FormRule {
  rule_begin: { k: string; v: unknown }[];
  /** -1 shows a field, -2 hides and clears it, anything else is an option to choose in it. */
  rule_after: { k: string; v: unknown }[];
}

const SHOW = -1;
const HIDE = -2;

/** The keys of the fields that only a rule shows. */
const hiddenFirst = (items: FormItem[]) =>
  items.filter(({ data }) => data.key && String(data.has_show) === '0').map(({ data }) => data.key!);

const parts = (value: unknown) =>
  (Array.isArray(value) ? value.map(String) : String(value ?? '').split('-')).map((part) => part.trim());
const listOf = (value: unknown) => (Array.isArray(value) ? value : [value]);

function menuHolds(value: MenuValue, wanted: unknown) {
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

/** Whether a field says what a rule waits for; only choices can. */
function holds(id: string, value: unknown, wanted: unknown) {
  if (!value) return false;
  if (id === 'menu') return menuHolds(value as MenuValue, wanted);
  const [first] = listOf(wanted).map(String).sort();
  if (id === 'radio') return value === String(listOf(wanted)[0]);
  return id === 'select' && (value as string[]).includes(first!);
}

/** The fields that are hidden, and what all of them say, once the rules have nothing more to change. */
export function runRules(items: FormItem[], rules: FormRule[], given: FormValues) {
  const places = new Map<string, number[]>();
  items.forEach(({ data: { key } }, at) => key && places.set(key, [...(places.get(key) ?? []), at]));
  const first = hiddenFirst(items);
  let values = { ...given };
  let hidden = new Set(first);

  /** Goes through all rules once, in their order; answers whether anything has changed. */
  function round() {
    const next = new Set(first);
    const before = JSON.stringify(values);
    /** A field that isn't seen says nothing; what was typed into it comes back with it. */
    const said = (key: string, at: number) => (hidden.has(key) ? null : values[at]);
    const isMet = ({ k, v }: { k: string; v: unknown }) =>
      (places.get(k) ?? []).some((at) => holds(items[at]!.id, said(k, at), v));
    const clear = (key: string) => {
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
        if (Number(v) === SHOW) next.delete(k);
        else if (Number(v) !== HIDE) choose(k, String(v));
        else if (!first.includes(k)) next.add(k);
      }
    }
    next.forEach(clear);
    const changed = before !== JSON.stringify(values) || [...next].join() !== [...hidden].join();
    hidden = next;
    return changed;
  }

  values = { ...values };
  for (let rounds = 0; rounds <= rules.length && round(); rounds++);
  return { hidden, values };
}

/**
 * The values with those of computed fields. `result` is what the last one comes to, which is what a piece costs; `price`
 * is what it would cost without the form.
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
    // What may stay empty counts as nothing.
    const isOpen = isOn(is_required) && !all[at];
    if (id === 'number-in') numbers.set(key, isOpen ? undefined : Number(all[at] ?? 0));
    if (id !== 'calc') return;
    const worth = evaluate(eval_list, (name) => numbers.get(name));
    // Binary fractions lie a little beside what people write.
    result =
      worth === undefined ? undefined : (Math.round(Number((worth * 100).toFixed(6))) / 100).toFixed(2);
    if (result === undefined) delete all[at];
    else all[at] = result;
  });
  return { values: all, result };
}

/** A form as it stands once its rules have run and its sums are worked out. */
export function fillIn(items: FormItem[], rules: FormRule[], values: FormValues, price?: number) {
  const ran = runRules(items, rules, values);
  return { hidden: ran.hidden, ...calculate(items, ran, price) };
}
