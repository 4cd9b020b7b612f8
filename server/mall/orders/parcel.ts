import { randomInt } from 'node:crypto';
import * as v from 'valibot';
import { deliveriesOf, nextDelivery } from '../deliveries';
import { findOrder, linesOf, orderedGoods, type LineRow, type OrderRow } from '../orderRecords';
import { orderToRead } from './readers';
import { mallPlace } from '../goods/shops';
import { storesNear } from '../goods/store';
import { answer, Refusal } from '../../base/answer';
import { insert, row, rows, run, table } from '../../base/database';
import { settings } from '../../base/settings';
import { id, text } from '../../base/shapes';
import { DISTRICT } from '../../town/town';
import { reachedStations, type Station, type Travel } from '../../town/travel';
import { clockText, minuteText, timeChange } from '@/resources/base/format';
import { parcelTrace, riderTrack, type Trace } from '@/resources/mall/orders/parcel';

export interface ParcelRow extends Travel {
  id: number;
  order_id: number;
  /** The refund application that the parcel belongs to: it has goods sent back, or the piece sent in exchange. */
  refund: number | null;
  /** The id of the delivery, if the order has several. */
  delivery: number | null;
  /**
   * 1: a courier company with tracking. 2: another way, described by `content`; within the town, a rider of the shop's
   * own.
   */
  send_type: 1 | 2;
  express: string;
  express_no: string;
  /** The sender's name for companies that ask for it to show the tracking. */
  customer_name: string;
  code: string;
  remark: string;
  content: string;
  /** The rider. */
  city_name: string;
  city_mobile: string;
  /** 1: the parcel goes back to the shop. */
  back: 0 | 1;
}

table(
  `CREATE TABLE mall_parcels (
    id INTEGER PRIMARY KEY, order_id INTEGER NOT NULL REFERENCES mall_orders, refund INTEGER,
    delivery INTEGER REFERENCES mall_deliveries, send_type INTEGER NOT NULL DEFAULT 1,
    express TEXT NOT NULL DEFAULT '', express_no TEXT NOT NULL DEFAULT '', customer_name TEXT NOT NULL DEFAULT '',
    code TEXT NOT NULL DEFAULT '', remark TEXT NOT NULL DEFAULT '', content TEXT NOT NULL DEFAULT '',
    city_name TEXT NOT NULL DEFAULT '', city_mobile TEXT NOT NULL DEFAULT '', back INTEGER NOT NULL DEFAULT 0, sent INTEGER NOT NULL,
    pace INTEGER NOT NULL, received INTEGER
  );
  CREATE INDEX mall_parcels_of ON mall_parcels (order_id);
  CREATE INDEX mall_parcels_for ON mall_parcels (refund);
  CREATE INDEX mall_parcels_numbered ON mall_parcels (express_no);
  CREATE TABLE mall_parcel_lines (
    parcel INTEGER NOT NULL REFERENCES mall_parcels, line INTEGER NOT NULL REFERENCES mall_order_lines,
    PRIMARY KEY (parcel, line)
  );
  CREATE INDEX mall_parcels_with ON mall_parcel_lines (line);`,
);

export type NewParcel = Partial<Omit<ParcelRow, 'id' | 'order_id'>>;

export const waybill = () => `YL${randomInt(1e11, 1e12)}`;

/** Adds a parcel that is sent now. Has to be called within the transaction of its cause. */
export function addParcel(order: number, lines: number[], parcel: NewParcel) {
  const id = insert('mall_parcels', {
    order_id: order,
    sent: Date.now(),
    pace: settings.operatorDelay,
    ...parcel,
  });
  for (const line of lines) insert('mall_parcel_lines', { parcel: id, line });
  return id;
}

/**
 * The lines of an order that are still to be sent, or of its next delivery if there are several. Codes (`ecard`) aren't
 * sent.
 */
export function linesToSend(order: number) {
  const next = nextDelivery(order);
  if (!next && deliveriesOf(order).length) return [];
  return rows<LineRow>(
    `SELECT * FROM mall_order_lines
     WHERE order_id = ? AND gone < num AND NOT EXISTS (
       SELECT 1 FROM mall_parcel_lines JOIN mall_parcels ON mall_parcels.id = parcel
       WHERE line = mall_order_lines.id AND delivery IS ?
     )
     AND goods NOT IN (SELECT id FROM mall_goods WHERE type = 'ecard') ORDER BY id`,
    order,
    next?.id ?? null,
  );
}

export const findParcel = (id: number) => row<ParcelRow>('SELECT * FROM mall_parcels WHERE id = ?', id);

/**
 * The parcels that bring an order, without returns and exchanges. An order with several deliveries has none: see
 * `parcelsOfDelivery`.
 */
export const parcelsIn = (order: number) =>
  rows<ParcelRow>(
    'SELECT * FROM mall_parcels WHERE order_id = ? AND refund IS NULL AND delivery IS NULL ORDER BY id',
    order,
  );
/** Whether a parcel with this number was sent to the buyer. */
export const hasBrought = (order: number, express_no: string) =>
  Boolean(
    row('SELECT 1 FROM mall_parcels WHERE order_id = ? AND express_no = ? AND back = 0', order, express_no),
  );
export const parcelsOfDelivery = (delivery: number) =>
  rows<ParcelRow>('SELECT * FROM mall_parcels WHERE delivery = ? ORDER BY id', delivery);

/** The parcels of a refund application: goods sent back, and the piece sent in exchange. */
export const parcelsForRefund = (refund: number) =>
  rows<ParcelRow>('SELECT * FROM mall_parcels WHERE refund = ? ORDER BY id', refund);

export const linesIn = (parcel: number) =>
  rows<{ line: number }>('SELECT line FROM mall_parcel_lines WHERE parcel = ? ORDER BY line', parcel).map(
    ({ line }) => line,
  );

export const receiveParcels = (order: number, refund: number | null = null, at = Date.now()) =>
  run(
    'UPDATE mall_parcels SET received = ? WHERE order_id = ? AND refund IS ? AND received IS NULL',
    at,
    order,
    refund,
  );

/**
 * The stations of a simulated parcel on its way to the buyer and back to the shop. Each number counts `pace`s since the
 * parcel was sent.
 */
const localOffice = `${DISTRICT}网点`;
const stationsToBuyer = (place: string): Station[] => [
  [0, '待揽收', '商家已发货，等待快递员上门取件'],
  [1, '已揽收', '【临溪镇网点】已收件'],
  [2, '运输中', `快件已离开【临溪镇网点】，发往【城东转运中心】`],
  [4, '运输中', '快件已到达【城东转运中心】'],
  [6, '运输中', `快件已离开【城东转运中心】，发往【${localOffice}】`],
  [8, '运输中', `快件已到达【${localOffice}】`],
  [10, '派送中', `【${localOffice}】快递员已出发，正在送往${place}`],
];
const stationsToShop: Station[] = [
  [0, '已揽收', `【${localOffice}】已收件`],
  [1, '运输中', `快件已离开【${localOffice}】，发往【城东转运中心】`],
  [2, '派送中', '【城东转运中心】快递员已出发，正在送往商家'],
];

/** The time that riders and couriers take to the buyer, in units of a parcel's `pace`. */
const RIDER_PACES = 20;
const COURIER_PACES = 14;

/** When a parcel arrives, in milliseconds since 1970. */
export const arrivalAt = ({ sent, pace, city_name }: Pick<ParcelRow, 'sent' | 'pace' | 'city_name'>) =>
  sent + (city_name ? RIDER_PACES : COURIER_PACES) * pace;

/**
 * When a parcel was received; null until then. Buyers don't confirm a piece sent in exchange: it counts as received
 * once it arrives.
 */
function arrivalOf({ received, refund, back, ...way }: ParcelRow) {
  const arrival = arrivalAt(way);
  return received ?? (refund && !back && arrival < Date.now() ? arrival : null);
}

function traceOf(parcel: ParcelRow): Trace {
  const { address } = findOrder(parcel.order_id)!;
  // The tracking names the address without the flat.
  const way = parcel.back
    ? stationsToShop
    : stationsToBuyer(address.replace(/\d+(号楼|幢|栋|单元|室).*$/, '') || '您的小区');
  const arrival: Station = [0, '已签收', parcel.back ? '商家已签收' : '快件已签收，感谢您的购买'];
  const list = reachedStations(way, { ...parcel, received: arrivalOf(parcel) }, arrival);
  return {
    status_text: list[0]?.status ?? '',
    list: list.map(({ at, text: desc }, index) => ({
      id: list.length - index,
      desc,
      datetime: minuteText(timeChange(at)),
    })),
  };
}

const trackingQuery = v.object({
  express: text(40),
  customer_name: text(40),
  express_no: text(40, '请填写快递单号'),
});
/** The tracking of a parcel by its number; `mayRead` decides whether the caller may read the order. */
export function findTrace(
  { express, express_no }: Pick<ParcelRow, 'express' | 'express_no'>,
  mayRead: (order: OrderRow) => boolean,
) {
  const parcel = rows<ParcelRow>(
    'SELECT * FROM mall_parcels WHERE express_no = ? AND express = ? ORDER BY id DESC',
    express_no,
    express,
  ).find(({ order_id }) => mayRead(findOrder(order_id)!));
  if (!parcel) throw new Refusal('运单不存在', 404);
  return traceOf(parcel);
}
answer(parcelTrace, trackingQuery, ({ asked, user }) => {
  const trace = findTrace(asked, ({ account }) => account === user.id);
  return { ...trace, express: trace };
});

/** The place from which riders bring an order. */
export const shopPlace = ({ mch }: OrderRow) => {
  const [store] = mch ? storesNear(undefined, mch) : [];
  return store ? { latitude: Number(store.latitude), longitude: Number(store.longitude) } : mallPlace;
};

answer(riderTrack, v.object({ express_id: id() }), ({ asked, user }) => {
  const parcel = findParcel(asked.express_id);
  const order = orderToRead(user, parcel?.order_id ?? 0);
  const { sent, pace, received, send_type, express, city_name, city_mobile } = parcel!;
  const [line, ...others] = linesOf(order.id).filter(({ id }) => linesIn(parcel!.id).includes(id));
  // Only courier companies know the position of their riders.
  if (order.send_type !== 'city' || send_type !== 1 || order.latitude === null || !line)
    throw new Refusal('该包裹没有骑手位置');

  const [shop, home] = [shopPlace(order), { latitude: order.latitude, longitude: order.longitude! }];
  /** The part of the way that the rider has covered, up to 1. */
  const part = received ? 1 : Math.min(1, (Date.now() - sent) / (RIDER_PACES * pace));
  const between = (of: 'latitude' | 'longitude') => shop[of] + (home[of] - shop[of]) * part;
  const goods = orderedGoods(line);
  return {
    express_data: {
      user_longitude: home.longitude,
      user_latitude: home.latitude,
      shop_longitude: shop.longitude,
      shop_latitude: shop.latitude,
      man_longitude: between('longitude'),
      man_latitude: between('latitude'),
      corporation_icon: '/images/mall/rider.png',
      corporation_name: express,
      goods_pic: goods.goods_attr.pic_url || goods.pic_url,
      goods_name: goods.name,
      goods_num: others.reduce((sum, { num }) => sum + num, line.num),
      // 301: the rider brings the goods. 302: they have arrived.
      ...(part < 1 ? { status: 301, status_text: '骑手正在送货' } : { status: 302, status_text: '已送达' }),
      estimate_time: `预计${clockText(new Date(sent + RIDER_PACES * pace))}送达`,
      city_name,
      city_mobile,
    },
  };
});
