import { keepAsTold } from './asTold';
import { toldAs, type Call } from '@/resources/base/call';
import { toldTime } from '@/resources/base/format';
import atStart from '@/resources/toldAtStart.json';

/**
 * Servers write the same answer in many ways: codes and numbers as texts, prices as numbers, times by counting seconds,
 * null or an empty list where nothing is, or nothing at all where something is 0 or empty. Here it becomes what the types
 * of the records say. told.json has their fields, written by told.test.ts: "0" names the numbers, "1" what is yes or no,
 * "2" what stays as it came, "3" the texts, and "4" what is a number or a text. "+" are the records that this one has all
 * of, "*" stands for all other fields, and what can be missing has a "?". "=" is the field that tells records of several
 * kinds apart. What isn't named stays as it came. What the home tab needs is in toldAtStart.json, which comes with the
 * app's start.
 */
type Shape = 0 | 1 | 2 | 3 | 4 | string | [Shape?] | Fields;
interface Fields {
  [field: string]: Shape;
}
const [NUMBER, FLAG, AS_IT_CAME, TEXT, EITHER] = [0, 1, 2, 3, 4] as const;

type Told = Record<'calls' | 'types', Record<string, Shape>>;
const { calls, types } = atStart as unknown as Told;

let others: Promise<void> | undefined;
/** Why they haven't come: browsers don't ask a second time. */
let missing: unknown;
/** What all other pages need: it follows once the home tab stands, or when the first of them asks for it. */
export function fetchOthers() {
  others ??= import('@/resources/told.json').then(({ default: told }) => {
    Object.assign(calls, (told as unknown as Told).calls);
    Object.assign(types, (told as unknown as Told).types);
  });
  others.catch((error) => (missing = error));
  return others;
}

/** What it still takes to read the answer to a call, on its way; it throws where that won't come. */
export function readerFor(call: Call<never, unknown>) {
  const name = toldAs(call);
  if (name in calls || `${name}?` in calls) return;
  if (missing) throw missing;
  return fetchOthers();
}

const namesIn = (names: Shape = '') => (names as string).split(' ').filter(Boolean);

/** What has to be there is empty, 0 or no where nothing came. */
interface Field {
  shape: Shape;
  canMiss?: boolean;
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
    { shape, canMiss: /\?$|^[*=]/.test(name) },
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

/** With too many digits it would become another one. */
const isNumber = (text: unknown) =>
  typeof text === 'string' && /^-?\d+(\.\d+)?$/.test(text) && Math.abs(Number(text)) < 2 ** 53;
const yesOrNo: Record<string, boolean> = { 0: false, 1: true, false: false, true: true };

/** A list that has lost entries may come as a record of the others, by their places: {"1": …}. */
const isByPlace = (told: unknown): told is object =>
  Boolean(told) &&
  typeof told === 'object' &&
  !Array.isArray(told) &&
  Object.keys(told!).every((key) => /^\d+$/.test(key));

/** Texts that say when. */
const isTime = (name: string) => /(_at|[tT]ime|[dD]ate)$/.test(name);
function readField(name: string, shape: Shape, told: unknown) {
  const value = read(shape, told);
  return shape === TEXT && isTime(name) && typeof value === 'string' ? toldTime(value) : value;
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
  for (const [name, { shape, canMiss }] of fields)
    if (!canMiss && shape !== AS_IT_CAME) record[name] ??= emptyOf(shape);
  keepAsTold(record, told);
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
    const entries = isByPlace(told) ? Object.values(told) : told;
    if (!Array.isArray(entries)) return told;
    const [inner = TEXT] = shape;
    const found = entries.map((entry) => read(inner, entry) ?? null);
    const whole = typeof inner === 'string' ? types[inner]! : inner;
    // A record that is gone is none; elsewhere nothing keeps its place.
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

/** What a call is told, as its type says it. */
export function asTyped(call: Call<never, unknown>, answer: unknown) {
  const name = toldAs(call);
  const shape = calls[name] ?? calls[`${name}?`] ?? AS_IT_CAME;
  return read(shape, answer) ?? (name in calls ? emptyOf(shape) : null);
}
