import { officeCall, shopCall } from './call';

/** What an office has sold in some time, of the orders that are paid, and how many people have looked around. */
export interface OfficeFigures {
  /** In yuan. */
  day_order_pay_price_count: string;
  order_pay_count: number;
  order_goods_count: number;
  /** One for each person and day. */
  visit_count: number;
}

/** What waits for somebody of the mall's office. */
export type Waiting = 'cash' | 'mch' | 'comment';

export interface OfficeHome extends OfficeFigures {
  name?: string;
  cover_url?: string;
  /** 2: closed by its own hand, or at this hour. */
  is_open?: number;
  /** "0": the mall has closed it. */
  status: '0' | '1';
  /** So many text messages about new orders are left. */
  form_id_count: number;
  template_message_list: string[] | null;
  /** The office on a computer; empty for the mall's. */
  page_url: string;
  /** Of the mall's office alone. */
  waiting?: Partial<Record<Waiting, number>>;
}

/** The home of an office, with the figures of today. */
export const officeHome = officeCall<unknown, { detail: OfficeHome }>('manage_index', { method: 'GET' });

/** One more text message about a new order; answers how many there are. */
export const addReminder = shopCall<unknown, { form_id_count: number }>('add_form_id');

/** Goods that have sold well. */
export interface BestSeller {
  id: number;
  name: string;
  cover_pic: string;
  /** Pieces, and what was paid for them in yuan. */
  num: number;
  price: string;
}

/** The figures of the last days, today's among them, and the ten best-selling goods. */
export const officeCount = officeCall<{ days: number }, { detail: OfficeFigures; list: BestSeller[] }>(
  'count',
  { method: 'GET' },
);

/** The poster that a shop puts on its counter; `card_pic` is its picture, which is saved by naming it. */
export const selfPoster = shopCall<
  unknown,
  { config: { card_pic: string }; mch: { id: number; name: string; cover_url: string } }
>('self_poster', { method: 'GET' });
export const saveSelfPoster = shopCall<{ pic_url: string }, { pic_url: string }>('self_save_poster', {
  method: 'GET',
});
