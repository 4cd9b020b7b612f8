import { keepReceived } from './receivedRecord';
import { toldAs, type Call } from '@/resources/base/call';
import { normalizeTime } from '@/resources/base/format';
import atStart from '@/resources/toldAtStart.json';

/**
 * Converts answers to the types that the records declare, as servers differ: they send numbers as texts, prices as
 * numbers, times as seconds, null or [] for a missing record, or leave out what is 0 or empty.
 *
 * told.json lists the fields of all types; told.test.ts generates it from the declarations. toldAtStart.json has those
 * for the home tab, and is part of the app's start. In both, a record's keys mean:
 *
 * - "0" numbers, "1" booleans, "2" values that stay as they came, "3" texts, "4" numbers or texts: names of fields
 * - "+" names of records whose fields this one has as well
 * - "*" the type of all other fields
 * - "=" the field that tells the variants of a union apart; "=value" is the type of that variant
 * - any other key: a field with a type of its own. A "?" behind a name marks what may be missing.
 */
type Shape = 0 | 1 | 2 | 3 | 4 | string | [Shape?] | Fields;
interface Fields {
  [field: string]: Shape;
}
const [NUMBER, FLAG, AS_IT_CAME, TEXT, EITHER] = [0, 1, 2, 3, 4] as const;

type Told = Record<'calls' | 'types', Record<string, Shape>>;
const { calls, types } = atStart as unknown as Told;

let loading: Promise<void> | undefined;
/** Set if loading failed: browsers don't fetch a failed module again. */
let loadError: unknown;
/** Loads the types for all other pages: in the background, or when the first of them sends a request. */
export function fetchAnswerTypes() {
  loading ??= import('@/resources/told.json').then(({ default: told }) => {
    Object.assign(calls, (told as unknown as Told).calls);
    Object.assign(types, (told as unknown as Told).types);
  });
  loading.catch((error) => (loadError = error));
  return loading;
}

/** Loads the types that the answer to this call needs, unless they are there. */
export function loadAnswerTypes(call: Call<never, unknown>) {
  const name = toldAs(call);
  if (name in calls || `${name}?` in calls) return;
  if (loadError) throw loadError;
  return fetchAnswerTypes();
}

const namesIn = (names: Shape = '') => (names as string).split(' ').filter(Boolean);

interface Field {
  shape: Shape;
  /** Without it, a missing field becomes empty, 0 or false. */
  isOptional?: boolean;
}
const known = new WeakMap<Fields, Map<string, Field>>();
function fieldsOf(record: Fields): Map<string, Field> {
  const before = known.get(record);
  if (before) return before;
  const {
    '+': above,
    '=': _field,
    [NUMBER]: numbers,
    [FLAG]: flags,
    [AS_IT_CAME]: free,
    [TEXT]: texts,
    [EITHER]: either,
    ...others
  } = record;
  const field = (name: string, shape: Shape): [string, Field] => [
    name.replace('?', ''),
    { shape, isOptional: /\?$|^[*=]/.test(name) },
  ];
  const all = (names: Shape | undefined, shape: Shape) => namesIn(names).map((name) => field(name, shape));
  const fields = new Map([
    ...namesIn(above).flatMap((name) => [...fieldsOf(types[name] as Fields)]),
    ...all(numbers, NUMBER),
    ...all(flags, FLAG),
    ...all(free, AS_IT_CAME),
    ...all(texts, TEXT),
    ...all(either, EITHER),
    ...Object.entries(others).map(([name, shape]) => field(name, shape)),
  ]);
  known.set(record, fields);
  return fields;
}

/** Numbers beyond 2^53 stay texts, as they would lose digits. */
const isNumber = (text: unknown) =>
  typeof text === 'string' && /^-?\d+(\.\d+)?$/.test(text) && Math.abs(Number(text)) < 2 ** 53;
const yesOrNo: Record<string, boolean> = { 0: false, 1: true, false: false, true: true };

/** Some servers send a list from which entries were deleted as a record by index: {"1": …}. */
const isListByIndex = (told: unknown): told is object =>
  Boolean(told) &&
  typeof told === 'object' &&
  !Array.isArray(told) &&
  Object.keys(told!).every((key) => /^\d+$/.test(key));

/** Whether a field's name says that it holds a time. */
const isTime = (name: string) => /(_at|[tT]ime|[dD]ate)$/.test(name);
function readField(name: string, shape: Shape, told: unknown) {
  const value = read(shape, told);
  return shape === TEXT && isTime(name) && typeof value === 'string' ? normalizeTime(value) : value;
}

function readRecord(shape: Fields, told: object) {
  const { '=': field = '' } = shape;
  const kind = field && shape[`=${(told as Record<string, unknown>)[field as string]}`];
  if (kind) return read(kind, told);
  const fields = fieldsOf(shape);
  const others = fields.get('*')?.shape ?? AS_IT_CAME;
  const record = Object.fromEntries(
    Object.entries(told)
      .map(([name, value]) => [name, readField(name, fields.get(name)?.shape ?? others, value)])
      .filter(([, value]) => value !== undefined),
  );
  for (const [name, { shape, isOptional }] of fields)
    if (!isOptional && shape !== AS_IT_CAME) record[name] ??= emptyOf(shape);
  keepReceived(record, told);
  return record;
}

function emptyOf(shape: Shape): unknown {
  const whole = typeof shape === 'string' ? types[shape]! : shape;
  if (typeof whole === 'object') return Array.isArray(whole) ? [] : read(whole, {});
  return { [NUMBER]: 0, [EITHER]: 0, [FLAG]: false, [TEXT]: '', [AS_IT_CAME]: null }[whole];
}

function read(shape: Shape, told: unknown): unknown {
  if (typeof shape === 'string') return read(types[shape]!, told);
  if (told === '' && shape !== TEXT && shape !== AS_IT_CAME && shape !== EITHER) return undefined;
  if (Array.isArray(shape)) {
    const entries = isListByIndex(told) ? Object.values(told) : told;
    if (!Array.isArray(entries)) return told;
    const [inner = TEXT] = shape;
    const found = entries.map((entry) => read(inner, entry) ?? null);
    const whole = typeof inner === 'string' ? types[inner]! : inner;
    // Drop records that are null, but keep null and [] in lists of plain values and of lists, where the position
    // counts.
    if (Array.isArray(whole)) return found.map((entry) => entry ?? []);
    return typeof whole === 'object' ? found.filter((entry) => entry !== null) : found;
  }
  if (typeof shape === 'object') {
    if (Array.isArray(told)) return told.length ? told : undefined;
    return told && typeof told === 'object' ? readRecord(shape, told) : told;
  }
  if (shape === NUMBER) return typeof told === 'boolean' || isNumber(told) ? Number(told) : told;
  if (shape === FLAG) return yesOrNo[String(told)] ?? told;
  return shape === TEXT && typeof told === 'number' ? String(told) : told;
}

/** The answer to a call in the types that its declaration promises. */
export function normalizeAnswer(call: Call<never, unknown>, answer: unknown) {
  const name = toldAs(call);
  const shape = calls[name] ?? calls[`${name}?`] ?? AS_IT_CAME;
  return read(shape, answer) ?? (name in calls ? emptyOf(shape) : null);
}
