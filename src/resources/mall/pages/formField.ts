import { dateText } from '../../base/format';
import type { FormEntry } from './form';
import { readDays } from './formDays';
import { readMenu } from './formMenu';

/** A choice of a menu, with what follows from it. */
export interface MenuOption {
  label: string;
  /** The id of a store. */
  value?: number | string;
  child?: MenuOption[];
}

/** A region of a menu: a province, a city or a district. */
export interface MenuRegion {
  id: number | string;
  name: string;
  level: 'province' | 'city' | 'district';
  list?: MenuRegion[];
}

/** What can be chosen from a menu, by its type. */
export interface MenuData {
  time?: {
    /** "alone": single times; others are intervals. */
    show_type: string;
    /** Minutes between them. */
    limit_time: number | string;
    start_list: { time: [from: string, to: string] }[];
  };
  date?: {
    type: 'date' | 'year' | 'month';
    /** "alone": one day; otherwise the first and the last. */
    show_type?: string;
    /** 1: none that is over. */
    is_now: number | string;
    start_at: string;
    end_at: string;
  };
  store?: MenuOption[];
  basic?: MenuOption[];
  address?: MenuRegion[];
}

/** The `list_style` of a row: the title stands inside, beside what is filled in. */
export const TITLE_INSIDE = 3;

/** How the operator has set a field up. What isn't told here is about its colours and distances. */
export interface FieldSettings {
  /** Without one it is nothing to fill in. */
  title?: string;
  is_required?: number | string;
  /** It can't be changed by hand. */
  is_disabled?: number | string;
  placeholder?: string;
  default?: string;
  /** Of a text: 1 for some kinds of characters, 2 for digits, 4 for an identity card. */
  mode?: number | string;
  allow?: string[];
  /** The fewest and the most characters, choices or, of a number, its limits. */
  min?: number | string;
  max?: number | string;
  /** The same for pictures and videos. */
  min_num?: number | string;
  max_num?: number | string;
  /** Which menu it is, or which kind of pictures: "ordinary", "license", or two of a document. */
  type?: string;
  type_data?: MenuData;
  /** By which rules and formulas know it. */
  key?: string;
  /** 0: only a rule shows it. */
  has_show?: number | string;
  /** Choices; `value` is set on those that are chosen from the start. */
  list?: { label: string; value?: unknown }[];
  /** The text behind an agreement. */
  content?: string;
  title_color?: string;
  /** 1: underlined. 3: `TITLE_INSIDE`. Others are filled boxes. */
  style?: number | string;
  list_style?: number | string;
  /** Of a computed field. */
  eval_list?: FormulaPart[];
  [more: string]: unknown;
}

/** A piece of a formula: an operator, a number, or a field by its `key`; "price" stands for what is booked. */
export interface FormulaPart {
  /** "operation" for operators and brackets. */
  type: string;
  label: string;
  value?: number | string;
  key?: string;
}

/** Something that stands on a form; its place in the list is its name. */
export interface FormItem {
  id: string;
  data: FieldSettings;
}

/** What has been filled in, by the places of the fields. */
export type FormValues = Record<number, unknown>;

export interface TextValue {
  text: string;
  type?: number | string;
  allow?: string[];
}
export interface PhoneValue {
  mobile: string;
  /** Of the code that was sent, and the code itself. */
  id: string;
  check: string;
}
export interface AgreementValue {
  is_check: boolean;
  title?: string;
  content?: string;
  title_color?: string;
}
export interface CalendarValue {
  fulldate: string;
  before: string;
  after: string;
  /** The days of a range. */
  data: unknown[];
  /** How the field was set up. */
  s: { key?: string; is_alone?: number | string; has_kuatian?: number | string };
}
export interface MenuValue {
  type: string;
  text?: string;
  alone_time?: string;
  begin_time?: string;
  end_time?: string;
  alone_at?: string;
  begin_at?: string;
  end_at?: string;
  store_id?: number | string | (number | string)[];
  province_id?: number | string;
  city_id?: number | string;
  district_id?: number | string;
}

const fields = [
  'input',
  'text',
  'position',
  'radio',
  'select',
  'switch',
  'agreement',
  'calendar',
  'menu',
  'phone',
  'uimage',
  'img_upload',
  'uvideo',
  'number-in',
  'calc',
];
/** Whether something is to be filled in; without a title it isn't. */
export const isField = ({ id, data }: FormItem) => fields.includes(id) && Boolean(data.title);

/** Texts of settings count like the numbers that they write. */
export const isOn = (setting: unknown) => Number(setting) === 1;

/** What stands in the fields before anybody has filled them in. */
export function startValues(items: FormItem[]): FormValues {
  const values: FormValues = {};
  items.forEach(({ id, data }, at) => {
    const chosen = (data.list ?? []).filter(({ value }) => value && value !== '0').map(({ label }) => label);
    if (id === 'input' && data.default) values[at] = textValue(data, data.default);
    if ((id === 'text' || id === 'position') && data.default) values[at] = data.default;
    if (id === 'radio' && chosen.length) values[at] = chosen[0];
    if (id === 'select' && chosen.length) values[at] = chosen;
  });
  return values;
}

/** What a line of text reports. */
export const textValue = ({ mode, allow }: FieldSettings, text: string): TextValue => ({
  text,
  type: mode,
  ...(isOn(mode) && { allow }),
});

const letters = new Intl.Segmenter();
/** A text by what people count as its characters: a family of emoji is one. */
export const lettersOf = (text: string) => Array.from(letters.segment(text), ({ segment }) => segment);

/** The first characters of a text. */
export const cut = (text: string, most: number | string = 0) =>
  Number(most) && text.length > Number(most) ? lettersOf(text).slice(0, Number(most)).join('') : text;

/** Orders' forms call them otherwise. */
const isPictures = (id: string) => id === 'uimage' || id === 'img_upload';
/** How many pictures a document wants: a license one, others both sides. 0 for a list of any pictures. */
export function sidesOf({ id, data: { type } }: FormItem) {
  const isList = type === 'ordinary' || (id === 'img_upload' && !type);
  if (!isPictures(id) || isList) return 0;
  return type === 'license' ? 1 : 2;
}
/** Uploads, which a server keeps. */
export const isFiles = (id: string) => isPictures(id) || id === 'uvideo';

interface Fault {
  text: string;
  /** Whether what follows is looked at before the person is told. */
  goesOn?: boolean;
}

const count = (value: unknown) => (Array.isArray(value) ? value.filter(Boolean).length : 0);

/** Why a text or a number of things can't stay as it is, whether or not anything has to be there. */
function wrongSize({ id, data }: FormItem, value: unknown) {
  const text = id === 'input' ? ((value as TextValue | null)?.text ?? '') : String(value ?? '');
  const isText = (id === 'input' || id === 'text') && !isOn(data.is_disabled);
  if (isText && text.trim() && lettersOf(text.trim()).length < Number(data.min))
    return `最少输入${data.min}个字符`;
  const kinds: Record<string, [verb: string, least: unknown, most: unknown, unit: string]> = {
    select: ['选择', data.min, data.max, '项'],
    uvideo: ['上传', data.min_num, data.max_num, '个'],
    uimage: ['上传', data.min_num, data.max_num, '张'],
    img_upload: ['上传', data.min_num, data.max_num, '张'],
  };
  const kind = kinds[id];
  if (!kind || sidesOf({ id, data })) return;
  const [verb, least, most, unit] = kind;
  const things = count(value);
  if (things && things < Number(least)) return `最少${verb}${least}${unit}`;
  if (Number(most) && things > Number(most)) return `最多${verb}${most}${unit}`;
}

const isTwoDays = ({ begin_at, end_at }: MenuValue) => Boolean(begin_at && end_at);

/** What keeps a field that has to be filled in from being complete. */
function missing({ id, data }: FormItem, value: unknown): Fault | undefined {
  const title = data.title!;
  const whole = `请将${title}填写完整`;
  if (id === 'agreement' && !(value as AgreementValue | null)?.is_check)
    return { text: `请阅读并勾选${title}` };
  if (value === null)
    return { text: `${['input', 'text', 'phone', 'number-in'].includes(id) ? '请填写' : '请选择'}${title}` };
  if (id === 'menu' && data.type === 'date') {
    const date = value as MenuValue;
    return date.alone_at || isTwoDays(date) ? undefined : { text: whole, goesOn: true };
  }
  if (id === 'calendar') {
    const { fulldate, before, after } = value as CalendarValue;
    return fulldate || (before && after) ? undefined : { text: whole };
  }
  const sides = sidesOf({ id, data });
  if (sides) return count(value) < sides ? { text: whole } : undefined;
  if ((isPictures(id) || id === 'uvideo') && !count(value)) return { text: `请选择${title}` };
  if (id === 'select' && !count(value)) return { text: `请选择${title}`, goesOn: true };
  if (id === 'input' && !(value as TextValue).text.trim()) return { text: `请填写${title}`, goesOn: true };
}

function wrongNumber({ id, data: { min, max } }: FormItem, value: unknown) {
  if (id !== 'number-in' || value === null) return;
  if (!/^\d{1,9}$/.test(String(value))) return '须为整数';
  const number = Number(value);
  if (min !== undefined && min !== '' && number < Number(min)) return `不能小于${min}`;
  if (max !== undefined && max !== '' && number > Number(max)) return `不能大于${max}`;
}

function faultOf(item: FormItem, value: unknown): Fault | undefined {
  const wrong = wrongSize(item, value) ?? wrongNumber(item, value);
  if (wrong) return { text: item.data.title + wrong };
  return isOn(item.data.is_required) ? missing(item, value) : undefined;
}

export interface Checked {
  entries: FormEntry[];
  /** What is wrong with each field, by its place. */
  faults: Map<number, string>;
  /** The field that the person is told of; nothing once all is well. */
  first?: number;
}

/**
 * What a form says, and what is wrong with it. `hidden` has the keys of the fields that a rule hides: they say nothing.
 * Of several faults the person is told of the last one, unless one of them `stops` whoever reads on.
 */
export function checkForm(
  items: FormItem[],
  values: FormValues,
  { hidden = new Set<string>(), stops = true, keys = false } = {},
): Checked {
  const entries: FormEntry[] = [];
  const faults = new Map<number, string>();
  let first: number | undefined;
  let stopped = false;
  items.forEach((item, at) => {
    const { id, data } = item;
    if (!isField(item) || hidden.has(data.key ?? '')) return;
    const said = values[at];
    const value = (typeof said === 'string' ? said.trim() && said : said) || null;
    const entry = { key: id, label: data.title!, value, required: data.is_required };
    entries.push(keys ? { ...entry, unique: data.key ?? '' } : entry);
    const fault = faultOf(item, value);
    if (!fault) return;
    faults.set(at, fault.text);
    if (!stopped) first = at;
    stopped ||= stops && !fault.goesOn;
  });
  return { entries, faults, first };
}

const lineOf = (said: unknown) => (typeof said === 'string' || typeof said === 'number' ? String(said) : '');
const linesIn = (said: unknown) => (Array.isArray(said) ? said.map(lineOf) : []);

/** What somebody says of a field, in the shape that it has; choices that aren't offered are none. */
function readField({ id, data }: FormItem, said: unknown): unknown {
  const known = Object(said) as Record<string, unknown>;
  const offered = (data.list ?? []).map(({ label }) => label);
  switch (id) {
    case 'input':
      return textValue(data, cut(lineOf(known.text), data.max));
    case 'text':
    case 'position':
      return cut(lineOf(said), data.max);
    case 'radio':
      return offered.includes(said as string) ? said : null;
    case 'select':
      return offered.filter((label) => linesIn(said).includes(label));
    case 'switch':
      return said === true;
    case 'agreement': {
      const { title, content, title_color } = data;
      return { is_check: known.is_check === true, title, content, title_color };
    }
    case 'calendar':
      return readDays(data, known, dateText(new Date()));
    case 'menu':
      return readMenu(data, known as unknown as MenuValue, dateText(new Date()));
    case 'phone':
      return known.mobile && known.check
        ? { mobile: lineOf(known.mobile), id: lineOf(known.id), check: lineOf(known.check) }
        : null;
    case 'uimage':
    case 'img_upload':
    case 'uvideo':
      return linesIn(said);
    default:
      return lineOf(said);
  }
}

/** The values of a form's fields, from entries that somebody has sent: they stand in the order of the fields. */
export function valuesFrom(items: FormItem[], entries: Pick<FormEntry, 'key' | 'label' | 'value'>[]) {
  const values: FormValues = {};
  let from = 0;
  items.forEach((item, at) => {
    if (!isField(item)) return;
    const found = entries.findIndex(
      ({ key, label }, place) => place >= from && key === item.id && label === item.data.title,
    );
    if (found < 0) return;
    from = found + 1;
    values[at] = readField(item, entries[found]!.value);
  });
  return values;
}
