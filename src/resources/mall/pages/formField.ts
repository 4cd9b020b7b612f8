import { dateText } from '../../base/format';
import type { FormEntry } from './form';
import { readDays } from './formDays';
import { readMenu } from './formMenu';

/** An option of a menu, with its own options in `child`. */
export interface MenuOption {
  label: string;
  /** Only for stores: the store's id. */
  value?: number | string;
  child?: MenuOption[];
}

/** A region in a menu: a province, a city or a district. */
export interface MenuRegion {
  id: number | string;
  name: string;
  level: 'province' | 'city' | 'district';
  list?: MenuRegion[];
}

/** The options of a menu field, by its type. */
export interface MenuData {
  time?: {
    /** "alone": single times; any other: periods. */
    show_type: string;
    /** The minutes from one time to the next. */
    limit_time: number | string;
    start_list: { time: [from: string, to: string] }[];
  };
  date?: {
    type: 'date' | 'year' | 'month';
    /** "alone": a single date; any other: the first and the last. */
    show_type?: string;
    /** 1: dates in the past can't be chosen. */
    is_now: number | string;
    start_at: string;
    end_at: string;
  };
  store?: MenuOption[];
  basic?: MenuOption[];
  address?: MenuRegion[];
}

/** The `style` and `list_style` of a field with its title inside, not above it. */
export const TITLE_INSIDE = 3;

/** The operator's settings for a form field. Settings for colours and distances aren't declared here. */
export interface FieldSettings {
  /** Fields without a title can't be filled in. */
  title?: string;
  is_required?: number | string;
  /** 1: the user can't change the value. */
  is_disabled?: number | string;
  placeholder?: string;
  default?: string;
  /** The characters of a text field: 1 only those in `allow`, 2 digits, 4 an ID-card number, otherwise any. */
  mode?: number | string;
  allow?: string[];
  /** The minimum and maximum: of a text's length, of the number of choices, or of a number itself. */
  min?: number | string;
  max?: number | string;
  /** The minimum and maximum number of pictures or videos. */
  min_num?: number | string;
  max_num?: number | string;
  /**
   * The type of a menu (a key of `MenuData`), or of pictures: "ordinary" for any pictures, "license" for one side of a
   * document, any other type for both sides.
   */
  type?: string;
  type_data?: MenuData;
  /** The field's key in rules and formulas. */
  key?: string;
  /** 0: hidden until a rule shows the field. */
  has_show?: number | string;
  /** Options; those with a `value` are selected at first. */
  list?: { label: string; value?: unknown }[];
  /** The text of an agreement. */
  content?: string;
  title_color?: string;
  /**
   * The layout, in `list_style`, or if that is missing, in `style`. 1: underlined, 3: `TITLE_INSIDE`, any other: a
   * filled box.
   */
  style?: number | string;
  list_style?: number | string;
  /** The formula of a computed field. */
  eval_list?: FormulaPart[];
  [more: string]: unknown;
}

/**
 * A part of a formula: an operator, a number, or a field's `key`. The key "price" stands for the price of the goods.
 */
export interface FormulaPart {
  /** "operation" for operators and brackets. */
  type: string;
  label: string;
  value?: number | string;
  key?: string;
}

/** An element of a form. */
export interface FormItem {
  /** The kind of element: one of `fieldKinds` if users fill it in; others are texts, pictures and buttons. */
  id: string;
  data: FieldSettings;
}

/** The values of a form's fields, by the fields' positions in the form. */
export type FormValues = Record<number, unknown>;

// The types of values that aren't simple texts, one for each kind of field.

/** `type` and `allow` repeat the field's settings `mode` and `allow`. */
export interface TextValue {
  text: string;
  type?: number | string;
  allow?: string[];
}
export interface PhoneValue {
  mobile: string;
  /** The id of the verification code that was sent. */
  id: string;
  /** The code that the user has typed. */
  check: string;
}
export interface AgreementValue {
  is_check: boolean;
  title?: string;
  content?: string;
  title_color?: string;
}
/** The chosen days: a single one in `fulldate`, or a range from `before` to `after`. */
export interface CalendarValue {
  fulldate: string;
  before: string;
  after: string;
  /** All days of a range. */
  data: unknown[];
  /** The settings of the field. `is_alone` 1: a single day; `has_kuatian` 1: the last day is the day of departure. */
  s: { key?: string; is_alone?: number | string; has_kuatian?: number | string };
}
/** The chosen option of a menu. The fields that are set depend on the menu's `type`. */
export interface MenuValue {
  /** A key of `MenuData`: "time", "date", "store", "basic" or "address". */
  type: string;
  /** The chosen options in words, from all levels: "北京市 - 东城区" */
  text?: string;
  /** A time, or a period: "09:00 - 09:30" */
  alone_time?: string;
  begin_time?: string;
  end_time?: string;
  /** A single date, or the first and the last one. */
  alone_at?: string;
  begin_at?: string;
  end_at?: string;
  store_id?: number | string | (number | string)[];
  province_id?: number | string;
  city_id?: number | string;
  district_id?: number | string;
}

const fieldKinds = [
  'input', // a line of text
  'text', // several lines of text
  'position', // a place on the map
  'radio', // one option
  'select', // several options
  'switch',
  'agreement',
  'calendar',
  'menu',
  'phone', // a phone number, confirmed by an SMS code
  'uimage', // pictures
  'img_upload', // pictures, in the forms of orders
  'uvideo',
  'number-in', // a whole number
  'calc', // computed from other fields
];
/** Whether an element of a form is a field to fill in. */
export const isField = ({ id, data }: FormItem) => fieldKinds.includes(id) && Boolean(data.title);

/** Whether a setting is on; it may be a number or a text. */
export const isOn = (setting: unknown) => Number(setting) === 1;

/** The initial values of a form's fields. */
export function initialValues(items: FormItem[]): FormValues {
  const values: FormValues = {};
  items.forEach(({ id, data }, index) => {
    const chosen = (data.list ?? []).filter(({ value }) => value && value !== '0').map(({ label }) => label);
    if (id === 'input' && data.default) values[index] = textValue(data, data.default);
    if ((id === 'text' || id === 'position') && data.default) values[index] = data.default;
    if (id === 'radio' && chosen.length) values[index] = chosen[0];
    if (id === 'select' && chosen.length) values[index] = chosen;
  });
  return values;
}

/** The value of a text field. */
export const textValue = ({ mode, allow }: FieldSettings, text: string): TextValue => ({
  text,
  type: mode,
  // `mode` 1: only the characters in `allow`.
  ...(isOn(mode) && { allow }),
});

const letters = new Intl.Segmenter();
/** Splits a text into characters as users count them: a combined emoji is one. */
export const lettersOf = (text: string) => Array.from(letters.segment(text), ({ segment }) => segment);

/** Shortens a text to `maxLength` characters; 0 stands for no limit. */
export const truncate = (text: string, maxLength: number | string = 0) =>
  Number(maxLength) && text.length > Number(maxLength)
    ? lettersOf(text).slice(0, Number(maxLength)).join('')
    : text;

/** Whether a field is for pictures; forms in orders have another name for it. */
const isPictures = (id: string) => id === 'uimage' || id === 'img_upload';
/**
 * The number of pictures that a document needs: one for a license, else both sides. 0 for fields that take any
 * pictures, or none. In the forms of orders (`img_upload`), pictures without a `type` are any pictures, too.
 */
export function documentSides({ id, data: { type } }: FormItem) {
  const isForAnyPictures = type === 'ordinary' || (id === 'img_upload' && !type);
  if (!isPictures(id) || isForAnyPictures) return 0;
  return type === 'license' ? 1 : 2;
}
/** Whether a field's values are uploaded files. */
export const isFileField = (id: string) => isPictures(id) || id === 'uvideo';

/** An error in a field's value. */
interface Fault {
  text: string;
  /** The error is less important: if a later field has an error, too, the user is told the later one first. */
  isMinor?: boolean;
}

/** The number of chosen options or uploaded files. */
const count = (value: unknown) => (Array.isArray(value) ? value.filter(Boolean).length : 0);

/**
 * Checks the minimum length of a text, or the number of choices or files. Texts can't be too long, as their fields take
 * no more characters than `max`. Empty optional fields are valid.
 */
function wrongSize({ id, data }: FormItem, value: unknown) {
  const text = id === 'input' ? ((value as TextValue | null)?.text ?? '') : String(value ?? '');
  // The user couldn't lengthen the text of a disabled field.
  const isEditableText = (id === 'input' || id === 'text') && !isOn(data.is_disabled);
  if (isEditableText && text.trim() && lettersOf(text.trim()).length < Number(data.min))
    return `最少输入${data.min}个字符`;
  const limits: Record<string, [verb: string, min: unknown, max: unknown, unit: string]> = {
    select: ['选择', data.min, data.max, '项'],
    uvideo: ['上传', data.min_num, data.max_num, '个'],
    uimage: ['上传', data.min_num, data.max_num, '张'],
    img_upload: ['上传', data.min_num, data.max_num, '张'],
  };
  const limit = limits[id];
  // Documents have a fixed number of pictures.
  if (!limit || documentSides({ id, data })) return;
  const [verb, min, max, unit] = limit;
  const chosen = count(value);
  if (chosen && chosen < Number(min)) return `最少${verb}${min}${unit}`;
  if (Number(max) && chosen > Number(max)) return `最多${verb}${max}${unit}`;
}

const hasBothDates = ({ begin_at, end_at }: MenuValue) => Boolean(begin_at && end_at);

/** Checks that a required field is filled in completely. */
function missing({ id, data }: FormItem, value: unknown): Fault | undefined {
  const title = data.title!;
  const incomplete = `请将${title}填写完整`;
  if (id === 'agreement' && !(value as AgreementValue | null)?.is_check)
    return { text: `请阅读并勾选${title}` };
  if (value === null)
    return { text: `${['input', 'text', 'phone', 'number-in'].includes(id) ? '请填写' : '请选择'}${title}` };
  if (id === 'menu' && data.type === 'date') {
    const date = value as MenuValue;
    return date.alone_at || hasBothDates(date) ? undefined : { text: incomplete, isMinor: true };
  }
  if (id === 'calendar') {
    const { fulldate, before, after } = value as CalendarValue;
    return fulldate || (before && after) ? undefined : { text: incomplete };
  }
  const sides = documentSides({ id, data });
  if (sides) return count(value) < sides ? { text: incomplete } : undefined;
  if ((isPictures(id) || id === 'uvideo') && !count(value)) return { text: `请选择${title}` };
  if (id === 'select' && !count(value)) return { text: `请选择${title}`, isMinor: true };
  if (id === 'input' && !(value as TextValue).text.trim()) return { text: `请填写${title}`, isMinor: true };
}

/** Checks a number field; an empty one is valid. */
function wrongNumber({ id, data: { min, max } }: FormItem, value: unknown) {
  if (id !== 'number-in' || value === null) return;
  if (!/^\d{1,9}$/.test(String(value))) return '须为整数';
  const number = Number(value);
  if (min !== undefined && min !== '' && number < Number(min)) return `不能小于${min}`;
  if (max !== undefined && max !== '' && number > Number(max)) return `不能大于${max}`;
}

/** The error in a field's value. A wrong size or number comes before a missing value. */
function faultOf(item: FormItem, value: unknown): Fault | undefined {
  const wrong = wrongSize(item, value) ?? wrongNumber(item, value);
  if (wrong) return { text: item.data.title + wrong };
  return isOn(item.data.is_required) ? missing(item, value) : undefined;
}

export interface Checked {
  /** The values in the format in which forms are sent. */
  entries: FormEntry[];
  /** The error message of each field, by its position. */
  faults: Map<number, string>;
  /** The position of the field whose error the user is told first; undefined if there is no error. */
  first?: number;
}

/**
 * Collects and checks the values of a form.
 *
 * - `hidden`: the keys of fields that are left out
 * - `firstErrorWins`: which of several errors the user is told first. With `true`, it is the first one that isn't
 *   minor; if all are minor, the last one. With `false`, it is always the last one.
 * - `keys`: adds the fields' keys to the entries
 */
export function checkForm(
  items: FormItem[],
  values: FormValues,
  { hidden = new Set<string>(), firstErrorWins = true, keys = false } = {},
): Checked {
  const entries: FormEntry[] = [];
  const faults = new Map<number, string>();
  let first: number | undefined;
  /** Whether `first` is final. */
  let isFirstFound = false;
  items.forEach((item, index) => {
    const { id, data } = item;
    if (!isField(item) || hidden.has(data.key ?? '')) return;
    const entered = values[index];
    const isBlank = typeof entered === 'string' && !entered.trim();
    // A switch that is off counts as missing, too: if it is required, the user has to switch it on.
    const value = (!isBlank && entered) || null;
    // An entry's `key` is the kind of field, and `unique` the field's own key.
    const entry = { key: id, label: data.title!, value, required: data.is_required };
    entries.push(keys ? { ...entry, unique: data.key ?? '' } : entry);
    const fault = faultOf(item, value);
    if (!fault) return;
    faults.set(index, fault.text);
    if (!isFirstFound) first = index;
    isFirstFound ||= firstErrorWins && !fault.isMinor;
  });
  return { entries, faults, first };
}

// Values from a request can have any type: the next two functions only keep texts.
const textFrom = (sent: unknown) =>
  typeof sent === 'string' || typeof sent === 'number' ? String(sent) : '';
const textsFrom = (sent: unknown) => (Array.isArray(sent) ? sent.map(textFrom) : []);

/** Converts a value that was sent to the format of its field; unknown options are dropped. */
function readField({ id, data }: FormItem, sent: unknown): unknown {
  const fields = Object(sent) as Record<string, unknown>;
  const offered = (data.list ?? []).map(({ label }) => label);
  switch (id) {
    case 'input':
      return textValue(data, truncate(textFrom(fields.text), data.max));
    case 'text':
    case 'position':
      return truncate(textFrom(sent), data.max);
    case 'radio':
      return offered.includes(sent as string) ? sent : null;
    case 'select':
      return offered.filter((label) => textsFrom(sent).includes(label));
    case 'switch':
      return sent === true;
    case 'agreement': {
      const { title, content, title_color } = data;
      return { is_check: fields.is_check === true, title, content, title_color };
    }
    case 'calendar':
      return readDays(data, fields, dateText(new Date()));
    case 'menu':
      return readMenu(data, fields as unknown as MenuValue, dateText(new Date()));
    case 'phone':
      return fields.mobile && fields.check
        ? { mobile: textFrom(fields.mobile), id: textFrom(fields.id), check: textFrom(fields.check) }
        : null;
    case 'uimage':
    case 'img_upload':
    case 'uvideo':
      return textsFrom(sent);
    default:
      return textFrom(sent);
  }
}

/** The values of a form's fields from the entries that a user has sent, which have the order of the fields. */
export function valuesFrom(items: FormItem[], entries: Pick<FormEntry, 'key' | 'label' | 'value'>[]) {
  const values: FormValues = {};
  // Two fields can have the same title: so the search for an entry begins after the previous one.
  let searchFrom = 0;
  items.forEach((item, index) => {
    if (!isField(item)) return;
    const found = entries.findIndex(
      ({ key, label }, entryIndex) =>
        entryIndex >= searchFrom && key === item.id && label === item.data.title,
    );
    if (found < 0) return;
    searchFrom = found + 1;
    values[index] = readField(item, entries[found]!.value);
  });
  return values;
}
