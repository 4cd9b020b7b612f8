import type { Parcel } from '@/resources/mall/orders/order';
import type { DeliveryPrice } from '@/resources/office/sending';

/** How a parcel is sent, with the server's codes: by a courier company, or in another way. */
export const postWays = { courier: 1, other: 2 } as const;
/** Who delivers within the town, with the server's codes: a delivery service, or a rider of the shop. */
export const townWays = { service: 1, rider: 2 } as const;

/**
 * The form of a parcel that isn't delivered within the town. For a courier company it has the company's name
 * (`express`), the tracking number (`express_no`), the shop's customer number there (`customer_name`), and a remark for
 * the buyer (`merchant_remark`). For another way it only has a description (`express_content`). `code` is a value of
 * the server, which the app only sends back.
 */
export interface ByPost extends Pick<
  Parcel,
  'express' | 'express_no' | 'customer_name' | 'code' | 'merchant_remark' | 'express_content'
> {
  /** One of `postWays`. */
  way: 1 | 2;
  /** The electronic waybill that the courier company has issued: its id and its tracking number. */
  waybill: { id: number; no: string };
}

/** The form of a delivery within the town. */
export interface InTown {
  /** One of `townWays`. */
  way: 1 | 2;
  /** The id and name of the chosen rider: "(2)钱师傅" */
  man: string;
  /** The chosen delivery service, in the same form. */
  city_service: string;
  /** The service's price; undefined until the office has asked for it. */
  price?: DeliveryPrice;
}

/** Converts the form into the fields that the server gets; there `way` is called `is_express`. */
export function parcelFrom({ way: is_express, waybill, ...post }: ByPost) {
  const express_no = post.express_no.trim();
  // The id of the waybill, or 0 if the office has typed another number.
  const express_single_id = waybill.no === express_no ? waybill.id : 0;
  return is_express === postWays.courier
    ? { ...post, is_express, express_no, express_content: '', express_single_id }
    : { is_express, express_content: post.express_content.trim() || '商家配送' };
}
