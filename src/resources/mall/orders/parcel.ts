import { mall } from '../../base/call';
import type { MallOrder } from './order';

/** The companies that bring parcels; the mall's own choice comes first. */
export const companies = ['风铃快递', '山雀速运', '四季物流', '青石快运', '顺水包裹'];

/** One place on a parcel's way. */
export interface TraceEntry {
  id: number;
  desc: string;
  /** "2026-12-23 08:12" */
  datetime: string;
}

/** Where a parcel is, the newest entry first. */
export interface Trace {
  /** "派送中"; may be empty. */
  status_text: string;
  list?: TraceEntry[];
}

/** Of a parcel that belongs to the caller's orders, or to what they have sent back. */
export const parcelTrace = mall<
  { express: string; customer_name: string; express_no: string },
  Trace & { express: Trace }
>('order.express_detail', { method: 'GET', worded: 'status_text' });

/** An order with its parcels. */
export const parcelsOf = mall<
  { order_id: number | string },
  { order: Pick<MallOrder, 'id' | 'send_type' | 'detailExpress'> }
>('order.order_express_list', { gone: { order: '订单不存在' }, method: 'GET' });

/** Where a rider is, between the shop and the buyer. */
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
  /** 302: it is there. */
  status: number;
  status_text: string;
  /** When it is expected; may be empty. */
  estimate_time: string;
  city_name: string;
  city_mobile: string;
}
export const riderTrack = mall<{ express_id: number | string }, { express_data: RiderTrack }>(
  'order.city_map',
  { gone: { express_data: '该包裹没有骑手位置' } },
);

/** Nobody brings it, and nobody comes for it. */
export const goesNowhere = ({ address, store }: Pick<MallOrder, 'address' | 'store'>) =>
  !address && !store?.name;
