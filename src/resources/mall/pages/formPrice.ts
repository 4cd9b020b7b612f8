import type { FormEntry } from './form';
import { isOn, type CalendarValue, type FormItem } from './formField';

/** An amount as the operator has written it. */
type Price = number | string;

export interface PriceOption {
  title: string;
  pay_price: Price;
  /** What this person pays. */
  user_member_price: Price;
  stock_num: number;
  left_on?: LeftOn;
  key: string;
}

/** What is left of something on the days on which others have some of it. */
type LeftOn = Record<string, number>;

/** How the end of a form is set up: the button, and what is to be paid. */
export interface FormButton {
  title: string;
  is_required?: number | string;
  btn_title: string;
  is_pay: number | string;
  /** "alone": one price. "much": some to choose from. */
  pay_status: 'alone' | 'much';
  pay_title: string;
  pay_price: Price;
  user_member_price: Price;
  /** 1: people can write another price. */
  pay_update: number | string;
  pay_price_list: PriceOption[];
  /** 1: several pieces can be had. */
  has_stock: number | string;
  stock_num: number;
  left_on?: LeftOn;
  /** 0: no more than there are, of what has several pieces. */
  has_limit_stock_num: number | string;
  goods_unit: string;
  /** 1: it costs so much a day, by the range of the field `calendar_key`. */
  has_calendar: number | string;
  calendar_key: string;
  /** 1: asks `before_text` first. */
  before_status: number | string;
  before_text: string;
  /** 1: nothing can be sent after `time_at`. */
  time_status: number | string;
  time_at: string;
  goods: { id: number; attrs: { attr_id: number; attr_group_id: number }[]; attr_id: number };
  [more: string]: unknown;
}

/** The button among the fields of a form; one price needs no list of them. */
export const buttonOf = ({ data }: FormItem) => ({ pay_price_list: [], ...data }) as unknown as FormButton;

const rewards = ['plugin', 'lottery_limit', 'price', 'integral', 'member_name', 'coupon', 'card'];
/** What sending the form brings, as the operator has set it up: it goes back to the mall with each form. */
export const rewardsOf = (button: FormButton) => ({
  after_send_status: button.after_send_status,
  after_send: Object.fromEntries(rewards.map((name) => [`after_send_${name}`, button[`after_send_${name}`]])),
});

/** A price times a whole number, in cents; what is less than a cent is cut off. */
export function times(price: Price, factor: number) {
  const [whole = '0', part = ''] = String(price || 0).split('.');
  const exact = BigInt(whole + part) * BigInt(factor) * 100n;
  return Number(exact / 10n ** BigInt(part.length));
}

/** "￥12.5"; nothing to pay is free. */
export const amountText = (cents: number) => (cents ? `￥${Number(cents / 100)}` : '免费');

export const MOST = 9_999_999;

/** What somebody types as a price: digits, the first point, two decimals; 0 for what is none. */
export function moneyTyped(text: string) {
  const typed = text.normalize('NFKC').trim();
  if (/[^\d.]/.test(typed)) return 0;
  const [whole, ...parts] = typed.split('.');
  return Math.min(MOST, Number(`${whole || 0}.${parts.join('').slice(0, 2) || 0}`));
}

/** The days that are paid for: those of the range that belongs to the price, without the one of leaving. */
export function daysIn({ has_calendar, calendar_key }: FormButton, entries: FormEntry[]) {
  const ranges = entries.flatMap(({ key, value }) =>
    key === 'calendar' && value ? (value as CalendarValue) : [],
  );
  const range = ranges.find(
    ({ before, after, s }) => s?.key === calendar_key && Number(s?.is_alone) === 0 && before && after,
  );
  if (!isOn(has_calendar) || !range) return [];
  const days = range.data as string[];
  return Number(range.s.has_kuatian) ? days.slice(0, -1) : days;
}

/** What there is to choose from; nothing where all pay the same. */
export const optionsOf = ({ pay_status, pay_price_list }: FormButton) =>
  pay_status === 'much' ? pay_price_list : [];
export const optionOf = (button: FormButton, choice: number) => optionsOf(button)[choice];

/** Where nobody chooses how many, nothing is counted. */
export const isLimited = ({ has_stock, has_limit_stock_num }: FormButton) =>
  isOn(has_stock) && Number(has_limit_stock_num) === 0;

/** How many pieces there are on each of some days; as many as one likes where that isn't limited. */
export function stockOf(button: FormButton, choice: number, days: string[] = []) {
  if (!isLimited(button)) return Infinity;
  const { stock_num, left_on } = optionOf(button, choice) ?? button;
  return Math.max(0, Math.min(stock_num, ...days.map((day) => left_on?.[day] ?? stock_num)));
}

/** How much is left isn't known before the days are, where it depends on them. */
export const isStockKnown = (button: FormButton, choice: number, days: string[]) =>
  stockOf(button, choice) < Infinity &&
  (days.length > 0 || !isOn(button.has_calendar) || !(optionOf(button, choice) ?? button).left_on);

/** Whether others have all that there is on a day. */
export const isFull = (button: FormButton, day: string) =>
  (button.pay_status === 'much' ? button.pay_price_list : [button]).every(
    (_, choice) => !stockOf(button, choice, [day]),
  );

export interface Wanted {
  /** The place of the option. */
  choice: number;
  pieces: number;
  /** It costs so much for each; none for what isn't taken by the day. */
  days: string[];
  /** What the person has written as the price; 0 as long as they haven't. */
  changed?: number;
}

/** What a form costs, in cents. */
export function formCents(button: FormButton, { choice, pieces, days, changed = 0 }: Wanted) {
  if (!isOn(button.is_pay)) return 0;
  const option = optionOf(button, choice);
  const price =
    option?.user_member_price ?? ((isOn(button.pay_update) && changed) || button.user_member_price);
  return times(price, pieces * (days.length || 1));
}
