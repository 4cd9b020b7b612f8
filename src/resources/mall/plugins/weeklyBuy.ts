import { mall } from '../../base/call';
import { moneyText } from '../../base/format';
import type { MallOrder } from '../orders/order';
import type { CurrentPeriod } from '../orders/period';
import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** "每周一次" */
    type_name: string;
    /** "免费" if the goods are free of charge. */
    price_content: string;
  }
}

declare module '../orders/order' {
  interface SaleOfOrder {
    /** The deliveries of the order. */
    extra?: { weekly_buy?: WeeklyBuy };
  }
}

declare module '../orders/checkout' {
  interface PreviewLine {
    /** The number of deliveries. */
    plugin?: { week_number?: number };
  }
}

/** One delivery ("period") of goods that are delivered several times. */
export interface Period {
  /** The number of the delivery, counted from 1. */
  week_number: number;
  /** 1: it is sent, or handed over. */
  is_send: 0 | 1;
  /**
   * 0: on time, 1: postponed by the buyer, who can undo that until its day, 2: postponed for good, 4: postponed
   * because the shop has missed its day.
   */
  is_delay: number;
  /** The day of the delivery: "2026-12-24" */
  send_time: string;
  /** How the delivery was sent; the `city_` fields are the rider's. */
  express?: {
    express: string;
    express_no: string;
    /** 1: a parcel with tracking, or a delivery service; 2: sent in another way, or by the shop's own rider. */
    send_type: 1 | 2;
    city_name: string;
    city_mobile: string;
    created_at: string;
  };
}

/** The deliveries of an order. */
export interface WeeklyBuy {
  /** The number of deliveries, including those that replace postponed ones. */
  week_number: number;
  /** The number of deliveries that were bought. */
  origin_week_number: number;
  /** 0: freight is charged for each delivery, 1: once for all. */
  freight_type: 0 | 1;
  /** A text about the days of delivery; may be empty. */
  week_content: string;
  /** The chosen weekday or day of the month, and the date of the first delivery. */
  send_week: string;
  send_time: string;
  express_list: Period[];
  /**
   * For buyers: the latest delivery that was sent, or the first one if none was sent yet. For offices: the delivery
   * that they have to handle next, or the last one if all are sent.
   */
  now_express?: Pick<CurrentPeriod, 'week_number' | 'is_send' | 'is_confirm'> & Partial<CurrentPeriod>;
}

/** The deliveries of an order; undefined for orders of other sales. */
export const weeklyOf = ({ sign, plugin_data }: Pick<MallOrder, 'sign' | 'plugin_data'>) =>
  sign === 'weekly_buy' ? plugin_data.extra?.weekly_buy : undefined;

/** Whether no delivery was sent yet, or all were: only then can the whole order be refunded or returned. */
export function isWhole({ plugin_data: { extra } = {} }: Pick<MallOrder, 'plugin_data'>) {
  const current = extra?.weekly_buy?.now_express;
  if (!current) return false;
  const isLast = current.week_number === extra!.weekly_buy!.week_number;
  return current.is_send ? isLast : current.week_number === 1;
}

/** Confirms the receipt of a delivery; after the last one, the whole order is received. */
export const confirmPeriod = mall<{ order_id: number; week_number: number }>('weekly_buy.confirm');

/** Goods that are delivered each week or month. */
export const weeklyBuy: SaleEntry = {
  tag: '周期购',
  // The poster is drawn by the call for ordinary goods.
  calls: { poster: 'poster.goods' },
  listText: ({ type_name }) => type_name,
  // Empty for all other goods: the list then shows their price in yuan.
  price: ({ price_content = '' }) => (price_content === '免费' ? price_content : ''),
  priceFrom: '/期起',
  linePrice: ({ plugin: { week_number } = {}, total_original_price }) =>
    week_number ? `¥${moneyText(Number(total_original_price) / week_number)} x ${week_number}期` : undefined,
  orders: {
    deliveries(order) {
      const weekly = weeklyOf(order);
      const current = weekly?.now_express;
      // Not a postponed delivery: another one at the end of the order replaces it.
      const next = weekly?.express_list.find(({ is_send, is_delay }) => !is_send && !is_delay);
      return (
        weekly && {
          bought: weekly.origin_week_number,
          // The number of the latest delivery that was sent; 0 before the first.
          sent: current?.is_send ? current.week_number : 0,
          // The day of the next delivery. For the first one, the day may only be in the order.
          next: next?.send_time || weekly.send_time,
          // The number of the next delivery.
          nextNumber: next?.week_number ?? 0,
          isWhole: isWhole(order),
          // The last delivery was sent, and the buyer hasn't confirmed its receipt yet.
          awaitsReceipt: Boolean(
            current?.is_send && !current.is_confirm && current.week_number === weekly.week_number,
          ),
          // The number of deliveries that cost freight; undefined if it is charged once for all (`freight_type` 1).
          freights: weekly.freight_type ? undefined : weekly.origin_week_number,
          // Confirms the receipt of the last delivery.
          receipt: [confirmPeriod, { order_id: order.id, week_number: weekly.week_number }],
          // The number of the last delivery.
          last: weekly.week_number,
          // Only offices get all fields of a `CurrentPeriod`.
          forOffice: current as CurrentPeriod | undefined,
          page: 'plugins/weekly_buy/send/send',
        }
      );
    },
  },
};
