import type { AgreementValue, CalendarValue, MenuValue, PhoneValue, TextValue } from './formField';

/** What a form of the operator's was answered: one of its fields. */
export interface FormEntry {
  /** What kind of field it is. */
  key: string;
  label: string;
  /** Orders name some fields by this where they have no label. */
  key_name?: string;
  value: unknown;
  required?: unknown;
  /** By which the form's rules know the field. */
  unique?: string;
}

/** What somebody answered, to be read: a text, pictures or videos. */
export interface Answered {
  label: string;
  text: string;
  pictures: string[];
  videos: string[];
  agreement?: AgreementValue;
}

const filled = (value: unknown) =>
  (Array.isArray(value) ? value : [value]).filter((one) => one || one === 0).map(String);

const range = (from?: string, to?: string) => (from && to ? `${from}~${to}` : '');

function menuText({ type, text, alone_at, begin_at, end_at }: MenuValue) {
  return (type === 'date' && (range(begin_at, end_at) || alone_at)) || text;
}

/** The texts of the kinds that don't say it plainly; an empty one wasn't filled in. */
const texts: Record<string, (value: never) => string | undefined> = {
  // Other forms keep the text alone.
  input: (value: TextValue | string) => (typeof value === 'string' ? value : value.text),
  phone: ({ mobile }: PhoneValue) => mobile,
  menu: menuText,
  calendar: ({ before, after, fulldate }: CalendarValue) => range(before, after) || fulldate,
  agreement: ({ is_check }: AgreementValue) => (is_check ? '已同意' : '未同意'),
  switch: () => '开启',
};
const empty: Record<string, string> = { phone: '未验证', agreement: '未同意', switch: '关闭' };

/** How an answer reads. */
export function answered({ key, label, key_name, value }: FormEntry): Answered {
  const shown = { label: label || key_name || '', text: '', pictures: [], videos: [] };
  const files = ['uimage', 'img_upload', 'uvideo'].includes(key) ? filled(value) : undefined;
  if (files)
    return {
      ...shown,
      text: files.length ? '' : '未上传',
      [key === 'uvideo' ? 'videos' : 'pictures']: files,
    };
  const text = value && typeof value !== 'number' ? texts[key]?.(value as never) : undefined;
  return {
    ...shown,
    text: (text ?? (key in texts ? '' : filled(value).join('，'))) || (empty[key] ?? '未填写'),
    ...(key === 'agreement' && value ? { agreement: value as AgreementValue } : {}),
  };
}

/** Things that were ordered with one form, and what it was answered. */
export interface FormGroup<Line> {
  lines: Line[];
  entries: FormEntry[];
}

/** The lines of an order by the form that they were ordered with, in their order; those without one are left out. */
export function formGroups<Line extends { form_id: number; form_data: FormEntry[] }>(lines: Line[]) {
  const groups = new Map<number, FormGroup<Line>>();
  for (const line of lines.filter(({ form_id }) => form_id)) {
    const group = groups.get(line.form_id);
    if (group) group.lines.push(line);
    else groups.set(line.form_id, { lines: [line], entries: line.form_data });
  }
  return [...groups.values()];
}
