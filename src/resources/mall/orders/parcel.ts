import { mall } from '../../base/call';
import type { MallOrder } from './order';

/** The courier companies with which buyers can send goods back. The simulated office sends orders with the first. */
export const courierCompanies = ['风铃快递', '山雀速运', '四季物流', '青石快运', '顺水包裹'];

/** A tracking event of a parcel. */
export interface TraceEntry {
  id: number;
  /** The event in words. */
  desc: string;
  /** "2026-12-23 08:12" */
  datetime: string;
}

/** The tracking of a parcel, the newest event first. */
export interface Trace {
  /** "派送中"; may be empty. */
  status_text: string;
  list?: TraceEntry[];
}

/**
 * Tracks a parcel of the user's orders, or one that the user has sent back. `express` is the courier company,
 * `express_no` the waybill number, and `customer_name` the sender's customer number, if the company needs it.
 *
 * The answer has the tracking twice, in itself and in its field `express`: some pages read the one, some the other.
 */
export const parcelTrace = mall<
  { express: string; customer_name: string; express_no: string },
  Trace & { express: Trace }
>('order.express_detail', { method: 'GET', worded: 'status_text' });

/** An order with its parcels. */
export const parcelsOf = mall<
  { order_id: number | string },
  { order: Pick<MallOrder, 'id' | 'send_type' | 'detailExpress'> }
>('order.order_express_list', { gone: { order: '订单不存在' }, method: 'GET' });

/**
 * The way of a rider who brings an order: the positions of buyer (`user_…`), rider (`man_…`) and shop, and the delivery
 * company (`corporation_…`).
 */
export interface RiderTrack {
  user_longitude: number;
  user_latitude: number;
  man_longitude: number;
  man_latitude: number;
  shop_longitude: number;
  shop_latitude: number;
  corporation_icon: string;
  corporation_name: string;
  goods_pic: string;
  goods_name: string;
  goods_num: number;
  /** 301: the rider is on the way, 302: the rider has delivered the order. */
  status: number;
  status_text: string;
  /** The expected time of arrival; may be empty. */
  estimate_time: string;
  /** The rider's name and phone number. */
  city_name: string;
  city_mobile: string;
}
export const riderTrack = mall<{ express_id: number | string }, { express_data: RiderTrack }>(
  'order.city_map',
  { gone: { express_data: '该包裹没有骑手位置' } },
);

/** Whether an order has nothing to deliver or pick up: it has neither an address nor a store. */
export const isWithoutDelivery = ({ address, store }: Pick<MallOrder, 'address' | 'store'>) =>
  !address && !store?.name;
