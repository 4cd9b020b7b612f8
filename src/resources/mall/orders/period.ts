import { mall } from '../../base/call';

// Orders with several deliveries ("periods"), such as a box of vegetables each week, as offices and buyers see them.

/** The delivery that an order's office has to handle next; once all are sent, the last one. */
export interface CurrentPeriod {
  /** The number of the delivery, counted from 1. */
  week_number: number;
  /** 1: it is sent, or handed over. */
  is_send: 0 | 1;
  /** 1: the buyer has received it. */
  is_confirm: 0 | 1;
  /** 1: the delivery can be sent now, as its day has come. */
  is_can_send: 0 | 1;
  /** 0: on time, any other: postponed; the codes are those of `Period` in `weeklyBuy.ts`. */
  is_delay: number;
  /** The day for which the delivery is planned: "2026-12-24" */
  send_time: string;
}

/** The parcel of a delivery, or the record of its pickup. */
export interface PeriodExpress {
  id: number;
  /**
   * The meaning depends on the delivery method, the `send_type` of `PeriodInFull`:
   *
   * - By a courier company: 1 is a parcel with tracking, 2 is another way, which `express_content` describes.
   * - By a rider: 1 is the rider of a delivery service, 2 is the shop's own.
   * - Picked up at a store: always 1.
   */
  send_type: 1 | 2;
  /** The name of the courier company, and the waybill number. */
  express: string;
  express_no: string;
  /** The shop's customer number at the courier company. */
  customer_name: string;
  created_at: string;
  express_content: string;
  merchant_remark: string;
  /** For a pickup: the clerk who has handed the goods over, the store, and the clerk's remark. */
  clerk_name: string;
  store_name: string;
  clerk_mark: string;
}

/** One of an order's deliveries, in its current state. */
export interface PeriodInFull {
  /** The number of deliveries of the order. */
  count: number;
  /** 1: it is sent, or handed over. */
  is_send: 0 | 1;
  /** 1: the buyer has received it. */
  is_confirm: 0 | 1;
  /** 0: on time, any other: postponed; the codes are those of `Period` in `weeklyBuy.ts`. */
  is_delay: number;
  /** The day for which the delivery is planned: "2026-12-24" */
  send_time: string;
  /** The time at which it was received or handed over; empty until then. */
  confirm_time: string;
  /** 0: by a courier company, 1: picked up at a store, 2: by a rider. */
  send_type: 0 | 1 | 2;
  goods_info: {
    /** `number` pieces in each delivery. Only here, `week_number` is how many deliveries the order has. */
    goods_attr: { cover_pic: string; name: string; number: number; week_number: number };
    attr_list: { attr_group_name: string; attr_name: string }[];
  };
  order: {
    /** 1: the order is completed. */
    is_sale: 0 | 1;
    /** Above 1: the order is closed. */
    new_status: number;
    /** 1: the buyer has received all deliveries. */
    is_confirm: 0 | 1;
    /** 1: the order isn't paid, or the shop has to answer a request to cancel it. */
    waits?: 0 | 1;
  };
  /** Missing until the delivery is sent or handed over. */
  express?: PeriodExpress;
}

export interface PeriodAsked {
  order_id: number | string;
  /** The number of the delivery, counted from 1. */
  week_number: number | string;
}
/** One delivery, for the order's office. */
export const periodForOffice = mall<PeriodAsked, PeriodInFull>('weekly_buy.admin_express');
