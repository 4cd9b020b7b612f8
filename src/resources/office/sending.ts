import { eitherCall, officeCall, shopCall, type OfficeCall } from './call';
import { currentDelivery, type OfficeOrder } from './order';
import { mall, type Call } from '../base/call';
import type { ShippingForm } from '../mall/people/address';
import { lineIdsIn } from '../mall/orders/order';
import { parcelsOf, type Trace } from '../mall/orders/parcel';
import { periodForOffice } from '../mall/orders/period';
import { lineForm } from '../mall/pages/submission';

/** The courier companies that an office can choose from. */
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

export const deliverers = mall<
  void,
  { list: Deliverer[]; city_service_list: (Deliverer & { service_type: string })[] }
>('app_admin.delivery', { method: 'GET' });

interface WaybillAsked {
  /** The name of the courier company. */
  express: string;
  code: string;
  order_id: number;
  /** The lines of the order that go into the parcel. */
  order_detail_ids: number[];
  /** The refund request that this parcel replaces goods for. */
  order_refund_id?: number;
}
/** Gets a waybill number from the courier company. */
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
  is_express: 1;
  /** The name of the courier company, and the waybill number. */
  express: string;
  express_no: string;
  /** The sender's customer number, if the company needs it. */
  customer_name: string;
  code: string;
}

/** A shipment of the mall's office: a parcel, or a delivery by a rider. */
export type Shipment = { order_detail_id: number[] } & (
  | (CourierShipment & {
      merchant_remark: string;
      /** Not used with a courier company. */
      express_content: string;
      /** The id of a waybill number that the company has given; 0 for a typed one. */
      express_single_id: number;
    })
  | (ShipmentOf & {
      is_express: 2;
      /** A description of the way that it is sent. */
      express_content: string;
    })
  | TownDelivery
);
/** A delivery within the town. */
interface TownDelivery extends ShipmentOf {
  /** 1: by a delivery service, 2: by a rider. */
  is_express: 1 | 2;
  /** The rider's or service's name, from `delivererText`. */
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
  preview_success: 1;
  fee: string;
  name: string;
  delivery_no: string;
}
export const sendForMall = mall<Shipment, { msg: string } & Partial<DeliveryPrice>>('app_admin.send', {
  once: true,
  worded: 'msg',
});

/** Sends all goods of an order that are left, by a courier company. */
export const sendForShop = shopCall<CourierShipment & { words: string }, string>('order_send', {
  once: true,
  worded: true,
});

/** The tracking events of a parcel. */
export const traceForOffice = eitherCall<
  { id: number | string; express: string; customer_name: string; express_no: string },
  { express: Trace }
>('app_admin.express_detail', { method: 'GET' });

/** Makes a buyer's call available in the offices: the mall's uses the same call, a shop's has a key of its own. */
const alsoForShops = <Asked, Told>(call: Call<Asked, Told>, key: string): OfficeCall<Asked, Told> => ({
  mall: call,
  shop: shopCall(key, { gone: call.gone, method: call.method }),
});
export const parcelsToRead = alsoForShops(parcelsOf, 'order_express_list');
export const formToRead = alsoForShops(lineForm, 'customization');
export const periodToRead = alsoForShops(periodForOffice, 'admin_express');

/** The parcel that contains this line. */
export const parcelWith = ({ detailExpress }: Pick<OfficeOrder, 'detailExpress'>, line: number) =>
  detailExpress.find((parcel) => lineIdsIn(parcel).includes(line));

/**
 * The lines that can be chosen for a parcel: not codes, and no line that was sent, unless it is delivered several
 * times.
 */
export const linesToSend = (order: OfficeOrder) =>
  order.detail.filter(
    ({ id, goods_type }) => goods_type !== 'ecard' && (currentDelivery(order) || !parcelWith(order, id)),
  );

/** The receiver and address of an order; they can be changed until something was sent. */
export const receiver = officeCall<{ order_no: string }, ShippingForm>('receiver', { method: 'GET' });
export const changeReceiver = officeCall<ShippingForm & { order_no: string }>('change_receiver');
