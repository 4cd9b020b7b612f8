import { officeCall, shopCall } from './call';

/** An office's sales in some period, counting paid orders, and its visitors. */
export interface OfficeFigures {
  /** The amount paid, in yuan. */
  day_order_pay_price_count: string;
  /** The numbers of paid orders, and of the pieces in them. */
  order_pay_count: number;
  order_goods_count: number;
  /** Counts each visitor once a day. */
  visit_count: number;
}

/** Tasks that wait for the mall's office: cash-outs, merchants' applications, and buyers' reviews without a reply. */
export type Waiting = 'cash' | 'mch' | 'comment';

export interface OfficeHome extends OfficeFigures {
  /** The shop's name and picture. Some servers send neither these nor `is_open`. */
  name?: string;
  cover_url?: string;
  /** 1: open. 2: closed by the shop itself, or outside of its opening hours. */
  is_open?: number;
  /** "0": closed by the mall, "1": not closed by it; `is_open` then tells whether the shop is open now. */
  status: '0' | '1';
  /** How many more text messages about new orders the shop can get. */
  form_id_count: number;
  /** The messages that the merchant is asked to allow. */
  template_message_list: string[] | null;
  /** The URL of the office for computers; empty for the mall's office. */
  page_url: string;
  /** The numbers of waiting tasks, only in the mall's office. */
  waiting?: Partial<Record<Waiting, number>>;
}

/** The home page of an office, with today's figures. */
export const officeHome = officeCall<unknown, { detail: OfficeHome }>('manage_index', { method: 'GET' });

/**
 * Sent when the merchant has agreed to one more text message about a new order. Raises the number of messages that the
 * shop can get by one, and answers the new number.
 */
export const addReminder = shopCall<unknown, { form_id_count: number }>('add_form_id');

/** Goods that have sold well. */
export interface BestSeller {
  id: number;
  name: string;
  cover_pic: string;
  /** The number of pieces sold, and the amount paid for them in yuan. */
  num: number;
  price: string;
}

/** The figures of the last `days` days, including today, and the ten best-selling goods. */
export const officeCount = officeCall<{ days: number }, { detail: OfficeFigures; list: BestSeller[] }>(
  'count',
  { method: 'GET' },
);

/** The poster for a shop's counter; `card_pic` is the URL of its picture. */
export const selfPoster = shopCall<
  unknown,
  { config: { card_pic: string }; mch: { id: number; name: string; cover_url: string } }
>('self_poster', { method: 'GET' });
/**
 * Called before the merchant's phone downloads the poster from `pic_url`. Answers the same URL; refused if the poster
 * has changed since it was loaded.
 */
export const saveSelfPoster = shopCall<{ pic_url: string }, { pic_url: string }>('self_save_poster', {
  method: 'GET',
});
