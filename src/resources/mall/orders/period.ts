import { mall } from '../../base/call';

/** The period that an order's office has to see to. */
export interface CurrentPeriod {
  week_number: number;
  is_send: 0 | 1;
  is_confirm: 0 | 1;
  /** 1: its day has come. */
  is_can_send: 0 | 1;
  /** As in the order's own list. */
  is_delay: number;
  /** "2026-12-24" */
  send_time: string;
}

/** How one delivery of an order is brought, or was handed over. */
export interface PeriodExpress {
  id: number;
  /** By post, 1: a parcel that tells where it is, 2: what `express_content` describes. In town, 1: a rider from outside. */
  send_type: 1 | 2;
  express: string;
  express_no: string;
  customer_name: string;
  created_at: string;
  express_content: string;
  merchant_remark: string;
  clerk_name: string;
  store_name: string;
  clerk_mark: string;
}

/** One delivery of an order, as it stands now. */
export interface PeriodInFull {
  /** How many the order has. */
  count: number;
  is_send: 0 | 1;
  is_confirm: 0 | 1;
  /** As in the order's own list. */
  is_delay: number;
  send_time: string;
  /** When it was received or handed over; empty until then. */
  confirm_time: string;
  /** 0: by post. 1: handed over at a store. 2: by a rider. */
  send_type: 0 | 1 | 2;
  goods_info: {
    /** `number` comes each time, `week_number` times in all. */
    goods_attr: { cover_pic: string; name: string; number: number; week_number: number };
    attr_list: { attr_group_name: string; attr_name: string }[];
  };
  order: {
    is_sale: 0 | 1;
    new_status: number;
    is_confirm: 0 | 1;
    /** 1: nobody has paid yet, or the shop is asked to call it off. */
    waits?: 0 | 1;
  };
  express?: PeriodExpress;
}

export interface PeriodAsked {
  order_id: number | string;
  week_number: number | string;
}
/** One delivery, for whoever does the office's work. */
export const periodForOffice = mall<PeriodAsked, PeriodInFull>('weekly_buy.admin_express');
