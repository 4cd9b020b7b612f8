import { keepReceived } from './receivedRecord';
import { toldAs, type Call } from '@/resources/base/call';
import { normalizeTime } from '@/resources/base/format';
import atStart from '@/resources/toldAtStart.json';

/**
 * Converts answers to the types that the records declare, as servers differ: they send numbers as texts, prices as
 * numbers, times as seconds, null or [] for a missing record, or leave out what is 0 or empty.
 *
 * The declared types come from told.json, which told.test.ts generates. toldAtStart.json has those that the home tab
 * needs, and is part of the app's start.
 */

/**
 * The codes of plain types in told.json. `FLAG` is a boolean. `AS_IT_CAME` and `NUMBER_OR_TEXT` aren't converted, but a
 * missing `NUMBER_OR_TEXT` becomes 0.
 */
const [NUMBER, FLAG, AS_IT_CAME, TEXT, NUMBER_OR_TEXT] = [0, 1, 2, 3, 4] as const;
/**
 * A type in told.json: one of these codes, the name of another type, a list (`["Shop"]`; `[]` is a list of texts), or
 * the fields of a record.
 */
type Shape = 0 | 1 | 2 | 3 | 4 | string | [Shape?] | Fields;
/**
 * The fields of a record. For example, `{"0": "id num", "3": "name remark?", "shop": "Shop"}` has two numbers, `id` and
 * `num`, two texts, and a record. The keys mean:
 *
 * - "0" to "4": the names of all fields with the type of this code, separated by spaces
 * - "+": the names of record types whose fields this record has as well
 * - "*": the type of all fields that aren't listed
 * - "=": the field that tells which of several variants a record is. For example, `{"=": "id", "=ad": "Advert"}`: a
 *   record whose `id` is "ad" has the type `Advert`
 * - any other key: the name of a field, with its type
 *
 * A "?" behind a field's name marks that it may be missing. Other missing fields are filled in.
 */
interface Fields {
  [field: string]: Shape;
}

/**
 * The content of told.json and toldAtStart.json.
 *
 * - `calls`: the type of each call's answer. The key comes from `toldAs`, and is usually the call's method and path.
 *   It ends with a "?" if the answer may be empty.
 * - `types`: the types with a name.
 */
type AnswerTypes = Record<'calls' | 'types', Record<string, Shape>>;
const { calls, types } = atStart as unknown as AnswerTypes;

let loading: Promise<void> | undefined;
/** Set if loading failed: browsers don't fetch a failed module again. */
let loadError: unknown;
/**
 * Loads told.json once, with the types for all pages but the home tab. App.vue calls this early, in the background;
 * requests call `ensureAnswerType`.
 */
export function fetchAnswerTypes() {
  loading ??= import('@/resources/told.json').then(({ default: allTypes }) => {
    Object.assign(calls, (allTypes as unknown as AnswerTypes).calls);
    Object.assign(types, (allTypes as unknown as AnswerTypes).types);
  });
  loading.catch((error) => (loadError = error));
  return loading;
}

/**
 * Calls `fetchAnswerTypes` if the type of this call's answer isn't loaded yet. Otherwise returns undefined. If loading
 * has failed before, throws at once, so that the request isn't sent.
 */
export function ensureAnswerType(call: Call<never, unknown>) {
  const callKey = toldAs(call);
  if (callKey in calls || `${callKey}?` in calls) return;
  if (loadError) throw loadError;
  return fetchAnswerTypes();
}

/** Converts the answer to a call to the type that its declaration promises. */
export function normalizeAnswer(call: Call<never, unknown>, answer: unknown) {
  const callKey = toldAs(call);
  const shape = calls[callKey] ?? calls[`${callKey}?`] ?? AS_IT_CAME;
  const isNeverEmpty = callKey in calls;
  return read(shape, answer) ?? (isNeverEmpty ? emptyOf(shape) : null);
}

/** The names in a text such as "id num". */
const namesIn = (names: Shape = '') => (names as string).split(' ').filter(Boolean);

interface Field {
  shape: Shape;
  /** The field may be missing. Other missing fields become empty, 0 or false. */
  isOptional?: boolean;
}
const parsedFields = new WeakMap<Fields, Map<string, Field>>();
/** The fields of a record type by name, parsed once. */
function fieldsOf(recordType: Fields): Map<string, Field> {
  const parsed = parsedFields.get(recordType);
  if (parsed) return parsed;
  const {
    '+': parents,
    // Not a field's name: only taken out of `others`.
    '=': _variantField,
    [NUMBER]: numbers,
    [FLAG]: flags,
    [AS_IT_CAME]: unconverted,
    [TEXT]: texts,
    [NUMBER_OR_TEXT]: numbersOrTexts,
    ...others
  } = recordType;
  const field = (name: string, shape: Shape): [string, Field] => [
    name.replace('?', ''),
    // "*" and "=ad" aren't names of fields: nothing is filled in for them.
    { shape, isOptional: /\?$|^[*=]/.test(name) },
  ];
  const fieldsOfType = (names: Shape | undefined, shape: Shape) =>
    namesIn(names).map((name) => field(name, shape));
  const fields = new Map([
    ...namesIn(parents).flatMap((name) => [...fieldsOf(types[name] as Fields)]),
    ...fieldsOfType(numbers, NUMBER),
    ...fieldsOfType(flags, FLAG),
    ...fieldsOfType(unconverted, AS_IT_CAME),
    ...fieldsOfType(texts, TEXT),
    ...fieldsOfType(numbersOrTexts, NUMBER_OR_TEXT),
    ...Object.entries(others).map(([name, shape]) => field(name, shape)),
  ]);
  parsedFields.set(recordType, fields);
  return fields;
}

/** Whether a text becomes a number. From 2^53 on it stays a text: as a number it would lose digits. */
const isNumber = (text: unknown) =>
  typeof text === 'string' && /^-?\d+(\.\d+)?$/.test(text) && Math.abs(Number(text)) < 2 ** 53;
/** The forms in which servers send booleans. */
const yesOrNo: Record<string, boolean> = { 0: false, 1: true, false: false, true: true };

/** After entries of a list were deleted, some servers send the others as a record by index: {"1": …}. */
const isListByIndex = (received: unknown): received is object =>
  Boolean(received) &&
  typeof received === 'object' &&
  !Array.isArray(received) &&
  Object.keys(received!).every((key) => /^\d+$/.test(key));

/** Whether a field's name says that it holds a time. */
const isTime = (name: string) => /(_at|[tT]ime|[dD]ate)$/.test(name);
function readField(name: string, shape: Shape, received: unknown) {
  const value = read(shape, received);
  return shape === TEXT && isTime(name) && typeof value === 'string' ? normalizeTime(value) : value;
}

function readRecord(shape: Fields, received: object) {
  // If the type has several variants, read the record by the type of its variant.
  const { '=': variantField = '' } = shape;
  const variant = variantField && shape[`=${(received as Record<string, unknown>)[variantField as string]}`];
  if (variant) return read(variant, received);
  const fields = fieldsOf(shape);
  const shapeOfOthers = fields.get('*')?.shape ?? AS_IT_CAME;
  const record = Object.fromEntries(
    Object.entries(received)
      .map(([name, value]) => [name, readField(name, fields.get(name)?.shape ?? shapeOfOthers, value)])
      .filter(([, value]) => value !== undefined),
  );
  for (const [name, { shape, isOptional }] of fields)
    if (!isOptional && shape !== AS_IT_CAME) record[name] ??= emptyOf(shape);
  // For calls that send the record back to its server, with the original values.
  keepReceived(record, received);
  return record;
}

/** The value for a missing field or answer of this type. */
function emptyOf(shape: Shape): unknown {
  const type = typeof shape === 'string' ? types[shape]! : shape;
  if (typeof type === 'object') return Array.isArray(type) ? [] : read(type, {});
  return { [NUMBER]: 0, [NUMBER_OR_TEXT]: 0, [FLAG]: false, [TEXT]: '', [AS_IT_CAME]: null }[type];
}

/**
 * Converts a value to its declared type; returns undefined or null if it is missing: callers then fill in required
 * values by `emptyOf`. Values of an unexpected form stay as they are.
 */
function read(shape: Shape, received: unknown): unknown {
  if (typeof shape === 'string') return read(types[shape]!, received);
  // Some servers send "" for a missing number, boolean, list or record.
  if (received === '' && shape !== TEXT && shape !== AS_IT_CAME && shape !== NUMBER_OR_TEXT) return undefined;
  if (Array.isArray(shape)) {
    const entries = isListByIndex(received) ? Object.values(received) : received;
    if (!Array.isArray(entries)) return received;
    const [entryShape = TEXT] = shape;
    const converted = entries.map((entry) => read(entryShape, entry) ?? null);
    // If the entries' type is given by its name, look it up.
    const entryType = typeof entryShape === 'string' ? types[entryShape]! : entryShape;
    // A missing list inside a list becomes []: the others keep their positions.
    if (Array.isArray(entryType)) return converted.map((entry) => entry ?? []);
    // Missing records are dropped. Missing plain values stay as null: the others keep their positions.
    return typeof entryType === 'object' ? converted.filter((entry) => entry !== null) : converted;
  }
  if (typeof shape === 'object') {
    // Some servers send [] for a missing record.
    if (Array.isArray(received)) return received.length ? received : undefined;
    return received && typeof received === 'object' ? readRecord(shape, received) : received;
  }
  if (shape === NUMBER)
    return typeof received === 'boolean' || isNumber(received) ? Number(received) : received;
  if (shape === FLAG) return yesOrNo[String(received)] ?? received;
  return shape === TEXT && typeof received === 'number' ? String(received) : received;
}
