import { eitherCall, officeCall, shopCall, type OfficeCall } from './call';
import { currentDelivery, type OfficeOrder } from './order';
import { mall, type Call } from '../base/call';
import type { ShippingForm } from '../mall/people/address';
import { lineIdsIn } from '../mall/orders/order';
import { parcelsOf, type Trace } from '../mall/orders/parcel';
import { periodForOffice } from '../mall/orders/period';
import { lineForm } from '../mall/pages/submission';

// An `officeCall` has a path of its own in each office, the mall's and merchants'. An `eitherCall` has the same path in
// both, and a `shopCall` only exists in merchants' offices.

/** The courier companies that an office can choose from. In merchants' offices this call is named "express_list". */
export const carriers = officeCall<void, { list: { name: string }[] }>(
  'express',
  { method: 'GET' },
  'express_list',
);

/** A rider or a delivery service, for deliveries within the town. */
export interface Deliverer {
  id: number;
  name: string;
}
/** A rider's name in the sent order: "(2)钱师傅" */
export const delivererText = ({ id, name }: Deliverer) => `(${id})${name}`;

/**
 * The mall's own riders (`list`), and the delivery services. A service whose `service_type` is "微信" only delivers
 * orders from the WeChat app; all others are "第三方".
 */
export const deliverers = mall<
  void,
  { list: Deliverer[]; city_service_list: (Deliverer & { service_type: string })[] }
>('app_admin.delivery', { method: 'GET' });

interface WaybillAsked {
  /** The name of the courier company. */
  express: string;
  /** The parcel's `code`, see `CourierShipment`. */
  code: string;
  order_id: number;
  /** The lines of the order that go into the parcel. */
  order_detail_ids: number[];
  /** Set if the parcel replaces returned goods: the id of the request to exchange them. */
  order_refund_id?: number;
}
/** Gets a waybill from the courier company: its number (`LogisticCode`), and its id (`express_single`). */
export const drawWaybill = officeCall<
  WaybillAsked,
  { Order: { LogisticCode: string }; express_single: { id: number } }
>('print', { method: 'GET', changes: true }, 'order_print');

/** Identifies the order, and the parcel or delivery of it. */
interface ShipmentOf {
  order_id: number;
  /** The id of the parcel to change; without it a new one is sent. */
  express_id?: number;
  /** The number of the delivery, for goods that are delivered several times. */
  week_number?: number;
}
/** A parcel that is sent with a courier company. */
interface CourierShipment extends ShipmentOf {
  /** 1: with a courier company. */
  is_express: 1;
  /** The name of the courier company, and the waybill number. */
  express: string;
  express_no: string;
  /** The sender's customer number, if the company needs it. */
  customer_name: string;
  /** Empty, or the code that the server has stored for this parcel; the app only sends it back. */
  code: string;
}

/**
 * A shipment of the mall's office: sent with a courier company or in another way, or a `TownDelivery` if the buyer has
 * chosen delivery by a rider. `order_detail_id` lists the lines of the order in it.
 */
export type Shipment = { order_detail_id: number[] } & (
  | (CourierShipment & {
      merchant_remark: string;
      /** Not used with a courier company. */
      express_content: string;
      /** The id of a waybill number that the company has given; 0 for a typed one. */
      express_single_id: number;
    })
  | (ShipmentOf & {
      /** 2: in another way. */
      is_express: 2;
      /** A description of the way that it is sent. */
      express_content: string;
    })
  | TownDelivery
);
/** A delivery within the town. */
interface TownDelivery extends ShipmentOf {
  /** Other codes than in a `CourierShipment`. 1: by a delivery service, 2: by a rider. */
  is_express: 1 | 2;
  /** The chosen rider and the chosen service, as `delivererText`. Only the one that `is_express` names delivers. */
  man: string;
  city_service: string;
  /** 1: only asks for the service's price, 0: sends the order at the price with this `delivery_no`. */
  is_preview: 0 | 1;
  delivery_no: string;
  /** Always empty. */
  words: string;
}

/** The price of a delivery service for an order. */
export interface DeliveryPrice {
  /** 1: the answer is a price, and the order isn't sent yet. */
  preview_success: 1;
  /** In yuan. */
  fee: string;
  /** The name of the service. */
  name: string;
  /** Sent back with the order, to accept this price. */
  delivery_no: string;
}
/** Sends a shipment, or asks for a delivery service's price; `msg` is the server's message for the office. */
export const sendForMall = mall<Shipment, { msg: string } & Partial<DeliveryPrice>>('app_admin.send', {
  once: true,
  worded: 'msg',
});

/** Sends those goods of an order that weren't sent yet, with a courier company; `words` is the shop's remark. */
export const sendForShop = shopCall<CourierShipment & { words: string }, string>('order_send', {
  once: true,
  worded: true,
});

/** The tracking events of a parcel; `id` is the order's. */
export const traceForOffice = eitherCall<
  { id: number | string; express: string; customer_name: string; express_no: string },
  { express: Trace }
>('app_admin.express_detail', { method: 'GET' });

/**
 * Declares a call of the mall for both offices: the mall's office uses `call` itself, merchants' offices have a call of
 * their own with this `key`.
 */
const alsoForShops = <Asked, Told>(call: Call<Asked, Told>, key: string): OfficeCall<Asked, Told> => ({
  mall: call,
  shop: shopCall(key, { gone: call.gone, method: call.method }),
});
/** An order with its parcels. */
export const parcelsForOffice = alsoForShops(parcelsOf, 'order_express_list');
/** The form that the buyer has filled in for a line of an order. */
export const lineFormForOffice = alsoForShops(lineForm, 'customization');
/** One delivery of an order whose goods are delivered several times. */
export const deliveryForOffice = alsoForShops(periodForOffice, 'admin_express');

/** The parcel that contains this line of the order. */
export const parcelWith = ({ detailExpress }: Pick<OfficeOrder, 'detailExpress'>, lineId: number) =>
  detailExpress.find((parcel) => lineIdsIn(parcel).includes(lineId));

/**
 * The lines that can be put into a parcel: those that weren't sent yet, or all lines if the goods are delivered several
 * times. Only such orders have a `currentDelivery`. Codes (`ecard`) are never sent.
 */
export const linesToSend = (order: OfficeOrder) =>
  order.detail.filter(
    ({ id, goods_type }) => goods_type !== 'ecard' && (currentDelivery(order) || !parcelWith(order, id)),
  );

/** The receiver and address of an order; they can be changed until something was sent. */
export const receiver = officeCall<{ order_no: string }, ShippingForm>('receiver', { method: 'GET' });
export const changeReceiver = officeCall<ShippingForm & { order_no: string }>('change_receiver');
