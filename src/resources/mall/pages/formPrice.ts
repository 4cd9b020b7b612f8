import type { FormEntry } from './form';
import { isOn, type CalendarValue, type FormItem } from './formField';

/** An amount in yuan, as the operator has typed it. */
type Price = number | string;

/** One of several prices for sending a form, such as a ticket for adults. */
export interface PriceOption {
  title: string;
  pay_price: Price;
  /** The price for this user. */
  user_member_price: Price;
  /** The stock; if the price is per day, that of each day. */
  stock_num: number;
  /** Only sent if the price is per day. */
  left_on?: StockByDay;
  /** Identifies the option; sent with the order as `attr_key`. */
  key: string;
}

/** The stock that is left on a day, by its date; days on which nobody has booked anything are missing. */
type StockByDay = Record<string, number>;

/** The settings of a form's button, with the price of sending the form. */
export interface FormButton {
  /** The heading above the price. */
  title: string;
  /** 1: the heading has the asterisk of required fields. */
  is_required?: number | string;
  /** The text on the button. */
  btn_title: string;
  /** 1: sending the form costs money. */
  is_pay: number | string;
  /** "alone": a single price, "much": several options with their prices. */
  pay_status: 'alone' | 'much';
  /** The name of what a single price is for. */
  pay_title: string;
  pay_price: Price;
  /** The price for this user. */
  user_member_price: Price;
  /** 1: users can enter a different price. */
  pay_update: number | string;
  pay_price_list: PriceOption[];
  /** 1: users can choose a quantity. */
  has_stock: number | string;
  /** The stock of a form with a single price, as in `PriceOption`. */
  stock_num: number;
  left_on?: StockByDay;
  /** 0: the quantity is limited by the stock, 1: it isn't. */
  has_limit_stock_num: number | string;
  goods_unit: string;
  /** 1: the price is per day, for the days in the calendar field with the key `calendar_key`. */
  has_calendar: number | string;
  calendar_key: string;
  /** 1: the user has to confirm `before_text` before sending. */
  before_status: number | string;
  before_text: string;
  /** 1: the form can't be sent after `time_at`. */
  time_status: number | string;
  time_at: string;
  /** The goods that stand for the price in an order. */
  goods: { id: number; attrs: { attr_id: number; attr_group_id: number }[]; attr_id: number };
  /** Further settings, such as those for rewards, `after_send_…`. */
  [more: string]: unknown;
}

/** The settings of a form's button; the list of options is empty if the server leaves it out. */
export const buttonOf = ({ data }: FormItem) => ({ pay_price_list: [], ...data }) as unknown as FormButton;

/**
 * The names of the settings for rewards, without "after_send_" in front. The app doesn't read these settings, and the
 * local server has none.
 */
const rewards = ['plugin', 'lottery_limit', 'price', 'integral', 'member_name', 'coupon', 'card'];
/** The rewards for sending the form, as the operator has set them. The app returns them to the mall with the form. */
export const rewardsOf = (button: FormButton) => ({
  after_send_status: button.after_send_status,
  after_send: Object.fromEntries(rewards.map((name) => [`after_send_${name}`, button[`after_send_${name}`]])),
});

/** Multiplies a price by a whole number, and answers cents; fractions of a cent are cut off. */
export function multiplyPrice(price: Price, factor: number) {
  // Whole numbers have no rounding errors: "12.5" is calculated as 125 tenths.
  const [whole = '0', decimals = ''] = String(price || 0).split('.');
  const exact = BigInt(whole + decimals) * BigInt(factor) * 100n;
  return Number(exact / 10n ** BigInt(decimals.length));
}

/** "￥12.5", or "免费" for 0. */
export const amountText = (cents: number) => (cents ? `￥${Number(cents / 100)}` : '免费');

/** The maximum price that a user can enter, in yuan. */
export const MAX_PRICE = 9_999_999;

/** Parses a typed price: digits, and two decimals after the first point; 0 if it isn't valid. */
export function parseTypedPrice(text: string) {
  const typed = text.normalize('NFKC').trim();
  if (/[^\d.]/.test(typed)) return 0;
  const [whole, ...parts] = typed.split('.');
  return Math.min(MAX_PRICE, Number(`${whole || 0}.${parts.join('').slice(0, 2) || 0}`));
}

/** The days to pay for: those in the calendar field that belongs to the price, without a day of departure. */
export function daysIn({ has_calendar, calendar_key }: FormButton, entries: FormEntry[]) {
  // An entry's `key` is the kind of field; the field's own key is in `s`, its settings. With `is_alone` 0 the user
  // chooses several days there, and not a single one: `before` is the first day, `after` the last, and `data` has all.
  const ranges = entries.flatMap(({ key, value }) =>
    key === 'calendar' && value ? (value as CalendarValue) : [],
  );
  const range = ranges.find(
    ({ before, after, s }) => s?.key === calendar_key && Number(s?.is_alone) === 0 && before && after,
  );
  if (!isOn(has_calendar) || !range) return [];
  const days = range.data as string[];
  // `has_kuatian` 1: the last day is the day of departure, which is free of charge.
  return Number(range.s.has_kuatian) ? days.slice(0, -1) : days;
}

/** The options to choose from; empty if there is a single price. */
export const optionsOf = ({ pay_status, pay_price_list }: FormButton) =>
  pay_status === 'much' ? pay_price_list : [];
/** The option at this position (`choice`); undefined if there is a single price. */
export const optionOf = (button: FormButton, choice: number) => optionsOf(button)[choice];

/** Whether the stock limits the quantity. */
export const isLimited = ({ has_stock, has_limit_stock_num }: FormButton) =>
  isOn(has_stock) && Number(has_limit_stock_num) === 0;

/**
 * The number of pieces that are available on all of these days; infinite if the quantity isn't limited. `choice` is the
 * position of the chosen option.
 */
export function stockOf(button: FormButton, choice: number, days: string[] = []) {
  if (!isLimited(button)) return Infinity;
  const { stock_num, left_on } = optionOf(button, choice) ?? button;
  return Math.max(0, Math.min(stock_num, ...days.map((day) => left_on?.[day] ?? stock_num)));
}

/**
 * Whether the quantity has a limit that is known. If the price is per day, the user has to choose the days first,
 * except if the server doesn't tell the stock of each day (`left_on`).
 */
export const isStockKnown = (button: FormButton, choice: number, days: string[]) =>
  stockOf(button, choice) < Infinity &&
  (days.length > 0 || !isOn(button.has_calendar) || !(optionOf(button, choice) ?? button).left_on);

/** Whether all options are booked out on a day. */
export const isFull = (button: FormButton, day: string) =>
  (button.pay_status === 'much' ? button.pay_price_list : [button]).every(
    (_, choice) => !stockOf(button, choice, [day]),
  );

/** The user's choices that decide the price. */
export interface PriceChoice {
  /** The position of the chosen option. */
  choice: number;
  pieces: number;
  /** The days to pay for; empty if the price isn't per day. */
  days: string[];
  /** The price that the user has entered; 0 if they haven't. */
  changed?: number;
}

/** The price of a form, in cents. */
export function formCents(button: FormButton, { choice, pieces, days, changed = 0 }: PriceChoice) {
  if (!isOn(button.is_pay)) return 0;
  const option = optionOf(button, choice);
  // If there are several options, each has its own price, which users can't change.
  const price =
    option?.user_member_price ?? ((isOn(button.pay_update) && changed) || button.user_member_price);
  return multiplyPrice(price, pieces * (days.length || 1));
}
