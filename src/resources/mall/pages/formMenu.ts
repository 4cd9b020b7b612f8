import { isDay } from './formDays';
import type { FieldSettings, MenuData, MenuOption, MenuRegion, MenuValue } from './formField';
import { timeSlots } from './timeSlots';

// The menus of forms: pickers for a time, a date, a store, a region, or options of the operator.

/**
 * An option of a picker's column. `fieldValue` is the value that the field has if this option is chosen, and `children`
 * are the options of the next column.
 */
export type MenuChoice = { text: string; value: string; fieldValue: MenuValue; children?: MenuChoice[] };

const isRegion = (option: MenuOption | MenuRegion): option is MenuRegion => 'name' in option;
const childrenOf = (option: MenuOption | MenuRegion) => (isRegion(option) ? option.list : option.child) ?? [];
/** The number of levels of these options, and so of the picker's columns. */
const levelsOf = (options: (MenuOption | MenuRegion)[]): number =>
  options.length && 1 + Math.max(...options.map((option) => levelsOf(childrenOf(option))));

/**
 * The choices of one column, each with those of the next column as its `children`. `columns` is the number of columns
 * from this one on, and `valueSoFar` the field's value with the choices in the previous columns. The picker needs the
 * same number of columns everywhere: a column without options gets an empty one.
 */
function column(options: (MenuOption | MenuRegion)[], columns: number, valueSoFar: MenuValue): MenuChoice[] {
  const entries = options.map((option) => {
    const text = isRegion(option) ? option.name : option.label;
    const fieldValue: MenuValue = {
      ...valueSoFar,
      text: valueSoFar.text ? `${valueSoFar.text} - ${text}` : text,
    };
    if (isRegion(option)) fieldValue[`${option.level}_id`] = option.id;
    else if (fieldValue.type === 'store') fieldValue.store_id = option.value;
    // Despite its name, `alone_time` also holds periods: "09:00 - 09:30".
    if (fieldValue.type === 'time') fieldValue.alone_time = text;
    return { text, value: isRegion(option) ? String(option.id) : text, fieldValue, next: childrenOf(option) };
  });
  if (!entries.length) entries.push({ text: '', value: '', fieldValue: valueSoFar, next: [] });
  return entries.map(({ next, ...entry }) =>
    columns > 1 ? { ...entry, children: column(next, columns - 1, entry.fieldValue) } : entry,
  );
}

/** The default for menus without times: single times ("alone") of the whole day, every 30 minutes. */
const allDay: NonNullable<MenuData['time']> = {
  show_type: 'alone',
  limit_time: 30,
  start_list: [{ time: ['00:00', '23:30'] }],
};
const hasAllDay = ({ type, type_data }: FieldSettings) =>
  type === 'time' && !type_data?.time?.start_list?.length;

/** The initial position of the picker: for a menu with all times of the day it is 9 o'clock, not midnight. */
export const menuStart = (data: FieldSettings) => (hasAllDay(data) ? ['09:00'] : []);

/** The fields of a menu's value that are sent even if they are empty, by the menu's type. */
const emptyFields: Record<string, Omit<MenuValue, 'type'>> = {
  address: { province_id: '', city_id: '', district_id: '' },
  time: { begin_time: '', end_time: '' },
};

/** The options of a menu, in columns that depend on each other; dates have a picker of their own. */
export function menuChoices(data: FieldSettings): MenuChoice[] {
  const { type = '', type_data } = data;
  const { time, address, store, basic } = type_data ?? {};
  const times = type === 'time' ? timeSlots(hasAllDay(data) ? allDay : time!) : [];
  const options = { time: times.map((label) => ({ label })), address, store, basic }[type] ?? [];
  return options.length ? column(options, levelsOf(options), { type, ...emptyFields[type] }) : [];
}

/** The chosen option of each column, for a value of the field; undefined if the value isn't among the options. */
export function menuPath(choices: MenuChoice[], value: MenuValue): MenuChoice[] | undefined {
  for (const choice of choices) {
    const rest = choice.children && menuPath(choice.children, value);
    if (rest) return [choice, ...rest];
    const keys = Object.keys(choice.fieldValue) as (keyof MenuValue)[];
    // Ids of regions and stores may have been converted to texts.
    const isSameValue = keys.every((key) => String(choice.fieldValue[key]) === String(value[key]));
    if (!choice.children && isSameValue) return [choice];
  }
}

type DateMenu = NonNullable<MenuData['date']>;

/** The settings of a menu for dates, by default for a single date without limits; undefined for other menus. */
export const datesOf = ({ type, type_data }: FieldSettings): DateMenu | undefined =>
  type === 'date'
    ? (type_data?.date ?? { type: 'date', show_type: 'alone', is_now: 0, start_at: '', end_at: '' })
    : undefined;

/** The length of a date, by the menu's type: "2026", "2026-12", "2026-12-24". */
const dateLengths = { year: 4, month: 7, date: 10 };

/** The first and the last date that can be chosen on `today`, in the menu's format. */
export function selectableDates({ type, is_now, start_at, end_at }: DateMenu, today: string) {
  const shorten = (date: unknown) => String(date ?? '').slice(0, dateLengths[type]);
  // `is_now` 1: today is the first date, in place of `start_at`.
  return { min: shorten(Number(is_now) === 1 ? today : start_at), max: shorten(end_at) };
}

/** The fields that store the chosen dates: one for a single date, two for a first and a last one. */
export const dateFields = ({ show_type }: DateMenu) =>
  show_type === 'alone' ? (['alone_at'] as const) : (['begin_at', 'end_at'] as const);

/** The first day of a month or a year; a full date stays as it is. */
export const firstDayOf = (date: string) => `${date}-01-01`.slice(0, 10);

/** Checks the dates that were sent for a menu; null if they can't be chosen. */
function readDates(menu: DateMenu, value: MenuValue, today: string): MenuValue | null {
  const { min, max } = selectableDates(menu, today);
  const sentDates = dateFields(menu).map((field) => [field, value[field]] as const);
  const isSelectable = ([, date]: (typeof sentDates)[number], index: number) => {
    // The last date can't be before the first one.
    const earliest = sentDates[index - 1]?.[1] ?? min;
    return (
      typeof date === 'string' &&
      date.length === dateLengths[menu.type] &&
      isDay(firstDayOf(date)) &&
      date >= earliest &&
      (!max || date <= max)
    );
  };
  if (!sentDates.every(isSelectable)) return null;
  return { type: 'date', begin_at: '', end_at: '', alone_at: '', ...Object.fromEntries(sentDates) };
}

/** Checks the value that was sent for a menu; null if it isn't among the options. */
export function readMenu(data: FieldSettings, value: MenuValue, today: string) {
  const dates = datesOf(data);
  return dates
    ? readDates(dates, value, today)
    : (menuPath(menuChoices(data), value)?.at(-1)!.fieldValue ?? null);
}
