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
import { reachedStops, type RouteStop, type Travel } from '../../town/travel';
import { clockText, minuteText, timeChange } from '@/resources/base/format';
import { parcelTrace, riderTrack, type Trace } from '@/resources/mall/orders/parcel';

/**
 * A parcel with goods of an order, or a rider's delivery. `Travel` has its times, in milliseconds: `sent`, `received`
 * (null until then) and `pace`, the unit in which the simulated journey is measured.
 */
export interface ParcelRow extends Travel {
  id: number;
  order_id: number;
  /**
   * The id of the refund application, if the buyer returns goods in this parcel, or the shop sends another piece in
   * exchange.
   */
  refund: number | null;
  /** The id of the delivery, if the order comes in several, such as one a week. */
  delivery: number | null;
  /**
   * Who brings the parcel; the `send_type` of an order is something else. 1: a courier company, or within the town a
   * delivery service: both can tell where the parcel is. 2: somebody else, as `content` describes; within the town one
   * of the shop's own riders.
   */
  send_type: 1 | 2;
  /** The name of the courier company, and the waybill number. */
  express: string;
  express_no: string;
  /** The shop's customer number at the courier company, if the company needs it. */
  customer_name: string;
  /** Sent by the office's form, and only stored. */
  code: string;
  /** The shop's remark. */
  remark: string;
  content: string;
  /** The rider's name and phone number; empty if no rider brings the parcel. */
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

/** The `send_type` of a parcel that goes in a way that the office describes; within the town, by a rider of the mall. */
export const OTHERWISE = 2;

/** The fields of a parcel that is about to be sent; missing ones get the defaults of the table. */
export type NewParcel = Partial<Omit<ParcelRow, 'id' | 'order_id'>>;

/** Makes up a new waybill number. */
export const newWaybillNumber = () => `YL${randomInt(1e11, 1e12)}`;

/** Adds a parcel with these lines of an order, sent now. Has to be called within the transaction of its cause. */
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
 * The lines of an order that the shop still has to send; if the order comes in several deliveries, those of the next
 * one. Left out are codes (`ecard`), which aren't sent, and lines whose pieces were all refunded (`gone`).
 */
export function linesToSend(order: number) {
  const next = nextDelivery(order);
  const areAllDeliveriesSent = !next && deliveriesOf(order).length > 0;
  if (areAllDeliveriesSent) return [];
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
 * The parcels in which the shop has sent an order, without returns and exchanges. Empty for an order with several
 * deliveries: see `parcelsOfDelivery`.
 */
export const parcelsOfOrder = (order: number) =>
  rows<ParcelRow>(
    'SELECT * FROM mall_parcels WHERE order_id = ? AND refund IS NULL AND delivery IS NULL ORDER BY id',
    order,
  );
/** Whether the shop has sent the buyer a parcel of this order with this waybill number. */
export const hasSentParcel = (order: number, express_no: string) =>
  Boolean(
    row('SELECT 1 FROM mall_parcels WHERE order_id = ? AND express_no = ? AND back = 0', order, express_no),
  );
export const parcelsOfDelivery = (delivery: number) =>
  rows<ParcelRow>('SELECT * FROM mall_parcels WHERE delivery = ? ORDER BY id', delivery);

/** The parcels of a refund application: goods sent back, and the piece sent in exchange. */
export const parcelsForRefund = (refund: number) =>
  rows<ParcelRow>('SELECT * FROM mall_parcels WHERE refund = ? ORDER BY id', refund);

/** The ids of the order's lines that are in a parcel. */
export const lineIdsIn = (parcel: number) =>
  rows<{ line: number }>('SELECT line FROM mall_parcel_lines WHERE parcel = ? ORDER BY line', parcel).map(
    ({ line }) => line,
  );

/** Marks the parcels that bring an order as received; with a `refund`, those of this refund application. */
export const receiveParcels = (order: number, refund: number | null = null, at = Date.now()) =>
  run(
    'UPDATE mall_parcels SET received = ? WHERE order_id = ? AND refund IS ? AND received IS NULL',
    at,
    order,
    refund,
  );

/** The courier company's branch in the buyer's district. */
const localBranch = `${DISTRICT}网点`;
/**
 * The stations of the simulated journey to the buyer; `stationsToShop` has those of a return. Each station begins with
 * the time at which the parcel reaches it, counted in `pace`s since the parcel was sent.
 */
const stationsToBuyer = (address: string): RouteStop[] => [
  [0, '待揽收', '商家已发货，等待快递员上门取件'],
  [1, '已揽收', '【临溪镇网点】已收件'],
  [2, '运输中', `快件已离开【临溪镇网点】，发往【城东转运中心】`],
  [4, '运输中', '快件已到达【城东转运中心】'],
  [6, '运输中', `快件已离开【城东转运中心】，发往【${localBranch}】`],
  [8, '运输中', `快件已到达【${localBranch}】`],
  [10, '派送中', `【${localBranch}】快递员已出发，正在送往${address}`],
];
const stationsToShop: RouteStop[] = [
  [0, '已揽收', `【${localBranch}】已收件`],
  [1, '运输中', `快件已离开【${localBranch}】，发往【城东转运中心】`],
  [2, '派送中', '【城东转运中心】快递员已出发，正在送往商家'],
];

/** The time that riders and couriers take to the buyer, in units of a parcel's `pace`. */
const RIDER_PACES = 20;
const COURIER_PACES = 14;

/** When a parcel is expected to arrive, in milliseconds since 1970. */
export const arrivalAt = ({ sent, pace, city_name }: Pick<ParcelRow, 'sent' | 'pace' | 'city_name'>) =>
  sent + (city_name ? RIDER_PACES : COURIER_PACES) * pace;

/**
 * When a parcel was received; null until then. Buyers don't confirm a piece sent in exchange: it counts as received
 * once it arrives.
 */
function receivedAt(parcel: ParcelRow) {
  const isExchange = parcel.refund && !parcel.back;
  const arrival = arrivalAt(parcel);
  return parcel.received ?? (isExchange && arrival < Date.now() ? arrival : null);
}

/** The tracking of a parcel, as the courier company would answer it. */
function traceOf(parcel: ParcelRow): Trace {
  const { address } = findOrder(parcel.order_id)!;
  // The tracking names the address without the building and the flat.
  const stations = parcel.back
    ? stationsToShop
    : stationsToBuyer(address.replace(/\d+(号楼|幢|栋|单元|室).*$/, '') || '您的小区');
  // The 0 isn't used: the parcel arrives at the time of its receipt.
  const lastStation: RouteStop = [0, '已签收', parcel.back ? '商家已签收' : '快件已签收，感谢您的购买'];
  /** The latest station comes first. */
  const list = reachedStops(stations, { ...parcel, received: receivedAt(parcel) }, lastStation);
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
  customer_name: text(40), // not used: the simulated tracking needs no customer number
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
  // Some pages read the tracking from the answer itself, others from its field `express`.
  return { ...trace, express: trace };
});

/** The place from which riders bring an order: the merchant's first store, or the mall. */
export const shopPlace = ({ mch }: OrderRow) => {
  const [store] = mch ? storesNear(undefined, mch) : [];
  return store ? { latitude: Number(store.latitude), longitude: Number(store.longitude) } : mallPlace;
};

// Where the rider of a parcel is now. The simulated rider moves in a straight line from the shop to the buyer.
answer(riderTrack, v.object({ express_id: id() }), ({ asked, user }) => {
  const parcel = findParcel(asked.express_id);
  // Refuses orders that this user may not see, and the order 0, which doesn't exist.
  const order = orderToRead(user, parcel?.order_id ?? 0);
  const { sent, pace, received, send_type, express, city_name, city_mobile } = parcel!;
  const [firstLine, ...otherLines] = linesOf(order.id).filter(({ id }) => lineIdsIn(parcel!.id).includes(id));
  // Only delivery companies know the position of their riders, not the shop.
  const isByCompanyRider = order.send_type === 'city' && send_type === 1;
  if (!isByCompanyRider || order.latitude === null || !firstLine) throw new Refusal('该包裹没有骑手位置');

  const [shop, home] = [shopPlace(order), { latitude: order.latitude, longitude: order.longitude! }];
  /** The share of the way that the rider has covered: 1 on arrival. */
  const covered = received ? 1 : Math.min(1, (Date.now() - sent) / (RIDER_PACES * pace));
  const riderAt = (axis: 'latitude' | 'longitude') => shop[axis] + (home[axis] - shop[axis]) * covered;
  const goods = orderedGoods(firstLine);
  return {
    express_data: {
      user_longitude: home.longitude,
      user_latitude: home.latitude,
      shop_longitude: shop.longitude,
      shop_latitude: shop.latitude,
      man_longitude: riderAt('longitude'),
      man_latitude: riderAt('latitude'),
      corporation_icon: '/images/mall/rider.png',
      corporation_name: express,
      goods_pic: goods.goods_attr.pic_url || goods.pic_url,
      goods_name: goods.name,
      goods_num: otherLines.reduce((sum, { num }) => sum + num, firstLine.num),
      // 301: the rider brings the goods. 302: they have arrived.
      ...(covered < 1
        ? { status: 301, status_text: '骑手正在送货' }
        : { status: 302, status_text: '已送达' }),
      estimate_time: `预计${clockText(new Date(sent + RIDER_PACES * pace))}送达`,
      city_name,
      city_mobile,
    },
  };
});
