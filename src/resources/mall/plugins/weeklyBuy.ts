import { mall } from '../../base/call';
import { moneyText } from '../../base/format';
import type { MallOrder } from '../orders/order';
import type { CurrentPeriod } from '../orders/period';
import type { SaleEntry } from '../sale';

declare module '../sale' {
  interface SaleMarks {
    /** "每周一次" */
    type_name: string;
    /** "免费" where there is nothing to pay. */
    price_content: string;
  }
}

declare module '../orders/order' {
  interface SaleOfOrder {
    extra?: { weekly_buy?: WeeklyBuy };
  }
}

declare module '../orders/checkout' {
  interface PreviewLine {
    /** How often it comes. */
    plugin?: { week_number?: number };
  }
}

/** One delivery of a periodic purchase. */
export interface Period {
  week_number: number;
  is_send: 0 | 1;
  /** 0: on time. 1: put off by the buyer, which can be undone until its day; then it is 2. 4: the shop has missed it. */
  is_delay: number;
  send_time: string;
  express?: {
    express: string;
    express_no: string;
    send_type: 1 | 2;
    city_name: string;
    city_mobile: string;
    created_at: string;
  };
}

/** Something that comes several times. */
export interface WeeklyBuy {
  /** How many periods it has, which is also the number of the last one. */
  week_number: number;
  /** How many of them were bought; the others come for those that were put off. */
  origin_week_number: number;
  /** 0: the freight is paid for each period. */
  freight_type: 0 | 1;
  /** Explains the cycle; may be empty. */
  week_content: string;
  send_week: string;
  send_time: string;
  express_list: Period[];
  /** The last one that has left; for the office, the one that it has to see to. */
  now_express?: Pick<CurrentPeriod, 'week_number' | 'is_send' | 'is_confirm'> & Partial<CurrentPeriod>;
}

export const weeklyOf = ({ sign, plugin_data }: Pick<MallOrder, 'sign' | 'plugin_data'>) =>
  sign === 'weekly_buy' ? plugin_data.extra?.weekly_buy : undefined;

/** Nothing has come yet, or all of it is on its way. */
export function isWhole({ plugin_data: { extra } = {} }: Pick<MallOrder, 'plugin_data'>) {
  const now = extra?.weekly_buy?.now_express;
  if (!now) return false;
  return now.is_send ? now.week_number === extra!.weekly_buy!.week_number : now.week_number === 1;
}

/** Receives one period; with the last one, all of it. */
export const confirmPeriod = mall<{ order_id: number; week_number: number }>('weekly_buy.confirm');

/** Something comes each week, or each month. */
export const weeklyBuy: SaleEntry = {
  tag: '周期购',
  calls: { poster: 'poster.goods' },
  says: ({ type_name }) => type_name,
  price: ({ price_content = '' }) => (price_content === '免费' ? price_content : ''),
  priceFrom: '/期起',
  linePrice: ({ plugin: { week_number } = {}, total_original_price }) =>
    week_number ? `¥${moneyText(Number(total_original_price) / week_number)} x ${week_number}期` : undefined,
  orders: {
    deliveries(order) {
      const weekly = weeklyOf(order);
      const now = weekly?.now_express;
      const coming = weekly?.express_list.find(({ is_send, is_delay }) => !is_send && !is_delay);
      return (
        weekly && {
          bought: weekly.origin_week_number,
          sent: now?.is_send ? now.week_number : 0,
          // The order's own may be the day of the first one.
          next: coming?.send_time || weekly.send_time,
          number: coming?.week_number ?? 0,
          isWhole: isWhole(order),
          hasArrived: Boolean(now?.is_send && !now.is_confirm && now.week_number === weekly.week_number),
          freights: weekly.freight_type ? undefined : weekly.origin_week_number,
          receipt: [confirmPeriod, { order_id: order.id, week_number: weekly.week_number }],
          last: weekly.week_number,
          toSee: now as CurrentPeriod | undefined,
          page: 'plugins/weekly_buy/send/send',
        }
      );
    },
  },
};
