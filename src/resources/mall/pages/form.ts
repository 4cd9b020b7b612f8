import type { AgreementValue, CalendarValue, MenuValue, PhoneValue, TextValue } from './formField';

/** A field of an operator's form with the user's answer. */
export interface FormEntry {
  /** The kind of field. */
  key: string;
  label: string;
  /** The name of the field in orders, if there is no label. */
  key_name?: string;
  value: unknown;
  required?: unknown;
  /** The field's own key, by which the form's rules and formulas refer to it. */
  unique?: string;
}

/** An answer as pages show it: a text, pictures or videos. */
export interface DisplayedAnswer {
  label: string;
  text: string;
  pictures: string[];
  videos: string[];
  agreement?: AgreementValue;
}

/** The texts of a value, or of a list of values, without empty ones. */
const nonEmptyTexts = (value: unknown) =>
  (Array.isArray(value) ? value : [value]).filter((item) => item || item === 0).map(String);

const range = (from?: string, to?: string) => (from && to ? `${from}~${to}` : '');

/** The answer to a menu: a single date, a range of dates, or the chosen option. */
function menuText({ type, text, alone_at, begin_at, end_at }: MenuValue) {
  return (type === 'date' && (range(begin_at, end_at) || alone_at)) || text;
}

/**
 * Functions that return the text of an answer, by kind of field; it is empty if there is no answer. The answers of all
 * other kinds are texts already, or lists of texts.
 */
const converters: Record<string, (value: never) => string | undefined> = {
  // Some forms send only the text.
  input: (value: TextValue | string) => (typeof value === 'string' ? value : value.text),
  phone: ({ mobile }: PhoneValue) => mobile,
  menu: menuText,
  calendar: ({ before, after, fulldate }: CalendarValue) => range(before, after) || fulldate,
  agreement: ({ is_check }: AgreementValue) => (is_check ? '已同意' : '未同意'),
  // A switch that is off counts as a missing answer (`textsIfMissing`).
  switch: () => '开启',
};
/** The texts for a missing answer, by kind of field; for all others it is "未填写". */
const textsIfMissing: Record<string, string> = { phone: '未验证', agreement: '未同意', switch: '关闭' };

/** Converts an answer to the format in which it is shown. */
export function displayAnswer({ key, label, key_name, value }: FormEntry): DisplayedAnswer {
  const emptyAnswer = { label: label || key_name || '', text: '', pictures: [], videos: [] };
  const files = ['uimage', 'img_upload', 'uvideo'].includes(key) ? nonEmptyTexts(value) : undefined;
  if (files)
    return {
      ...emptyAnswer,
      text: files.length ? '' : '未上传',
      [key === 'uvideo' ? 'videos' : 'pictures']: files,
    };
  // A number can't be the answer to the kinds of field in `converters`: there it counts as a missing answer.
  const converted = value && typeof value !== 'number' ? converters[key]?.(value as never) : undefined;
  const text = converted ?? (key in converters ? '' : nonEmptyTexts(value).join('，'));
  return {
    ...emptyAnswer,
    text: text || (textsIfMissing[key] ?? '未填写'),
    ...(key === 'agreement' && value ? { agreement: value as AgreementValue } : {}),
  };
}

/** The lines of an order whose form has the same answers. */
export interface FormGroup<Line> {
  lines: Line[];
  entries: FormEntry[];
}

/**
 * Groups the lines of an order by their form and its answers; lines without a form are left out. Buyers answer the form
 * for each line: two bears can get different names embroidered.
 */
export function formGroups<Line extends { form_id: number; form_data: FormEntry[] }>(lines: Line[]) {
  const groups = new Map<string, FormGroup<Line>>();
  for (const line of lines.filter(({ form_id }) => form_id)) {
    const { form_id, form_data: entries } = line;
    const formWithAnswers = JSON.stringify([form_id, entries]);
    const group = groups.get(formWithAnswers);
    if (group) group.lines.push(line);
    else groups.set(formWithAnswers, { lines: [line], entries });
  }
  return [...groups.values()];
}
