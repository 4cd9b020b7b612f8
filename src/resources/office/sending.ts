import { eitherCall, officeCall, shopCall, type OfficeCall } from './call';
import { periodOf, type OfficeOrder } from './order';
import { mall, type Call } from '../base/call';
import type { ShippingForm } from '../mall/people/address';
import { linesIn } from '../mall/orders/order';
import { parcelsOf, type Trace } from '../mall/orders/parcel';
import { periodForOffice } from '../mall/orders/period';
import { lineForm } from '../mall/pages/submission';

/** The companies that an office can send with. */
export const carriers = officeCall<void, { list: { name: string }[] }>(
  'express',
  { method: 'GET' },
  'express_list',
);

/** Who brings orders within the town: a rider, or a service from outside. */
export interface Deliverer {
  id: number;
  name: string;
}
/** How the order that is sent names them: "(2)钱师傅" */
export const delivererText = ({ id, name }: Deliverer) => `(${id})${name}`;

export const deliverers = mall<
  void,
  { list: Deliverer[]; city_service_list: (Deliverer & { service_type: string })[] }
>('app_admin.delivery', { method: 'GET' });

interface WaybillAsked {
  express: string;
  code: string;
  order_id: number;
  /** The lines of the order that go into the parcel. */
  order_detail_ids: number[];
  /** The exchange for which another piece is sent. */
  order_refund_id?: number;
}
/** Has the company give a number for a parcel. */
export const drawWaybill = officeCall<
  WaybillAsked,
  { Order: { LogisticCode: string }; express_single: { id: number } }
>('print', { method: 'GET', changes: true }, 'order_print');

interface Leaving {
  order_id: number;
  /** The parcel that changes; without it, a new one leaves. */
  express_id?: number;
  /** Which one of several deliveries it is. */
  week_number?: number;
}
/** A parcel that a company takes. */
interface WithCompany extends Leaving {
  is_express: 1;
  express: string;
  express_no: string;
  /** By which the company knows the sender, where it asks for that. */
  customer_name: string;
  code: string;
}

/** What the mall's office sends, in one parcel or with one rider. */
export type Shipment = { order_detail_id: number[] } & (
  | (WithCompany & {
      merchant_remark: string;
      /** Says nothing here. */
      express_content: string;
      /** The number that was drawn for it; 0 for one that was typed. */
      express_single_id: number;
    })
  | (Leaving & {
      is_express: 2;
      /** How else it goes. */
      express_content: string;
    })
  | InTown
);
interface InTown extends Leaving {
  /** 1: by a service. 2: by a rider. */
  is_express: 1 | 2;
  /** Who brings it, as `delivererText` has them. */
  man: string;
  city_service: string;
  /** 1: only the price of the service is asked for. With 0 it sets out for that of `delivery_no`. */
  is_preview: 0 | 1;
  delivery_no: string;
  /** Always empty. */
  words: string;
}

/** What a service asks for bringing an order. */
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

/** A shop sends all that is left, by post. */
export const sendForShop = shopCall<WithCompany & { words: string }, string>('order_send', {
  once: true,
  worded: true,
});

/** Where a parcel of the office's orders is. */
export const traceForOffice = eitherCall<
  { id: number | string; express: string; customer_name: string; express_no: string },
  { express: Trace }
>('app_admin.express_detail', { method: 'GET' });

/** What a buyer reads of an order, the mall's office reads by the same call, and a shop by one of its own. */
const alsoForShops = <Asked, Told>(call: Call<Asked, Told>, key: string): OfficeCall<Asked, Told> => ({
  mall: call,
  shop: shopCall(key, { gone: call.gone, method: call.method }),
});
export const parcelsToRead = alsoForShops(parcelsOf, 'order_express_list');
export const formToRead = alsoForShops(lineForm, 'customization');
export const periodToRead = alsoForShops(periodForOffice, 'admin_express');

/** The parcel that a line has left in. */
export const parcelWith = ({ detailExpress }: Pick<OfficeOrder, 'detailExpress'>, line: number) =>
  detailExpress.find((parcel) => linesIn(parcel).includes(line));

/** The lines that can be ticked: codes need no parcel, and nothing has a second one, unless it comes several times. */
export const linesToSend = (order: OfficeOrder) =>
  order.detail.filter(
    ({ id, goods_type }) => goods_type !== 'ecard' && (periodOf(order) || !parcelWith(order, id)),
  );

/** Who gets an order, and where. It can be changed until something has been sent. */
export const receiver = officeCall<{ order_no: string }, ShippingForm>('receiver', { method: 'GET' });
export const changeReceiver = officeCall<ShippingForm & { order_no: string }>('change_receiver');
