import type { Parcel } from '@/resources/mall/orders/order';
import type { DeliveryPrice } from '@/resources/office/sending';

/** The form of a parcel that is sent by express or in another way. */
export interface ByPost extends Pick<
  Parcel,
  'express' | 'express_no' | 'customer_name' | 'code' | 'merchant_remark' | 'express_content'
> {
  /** 1: by an express company. 2: in another way. */
  way: 1 | 2;
  /** The tracking number of the electronic waybill, and the waybill's id. */
  drawn: { id: number; no: string };
}

/** The form of a delivery within the town. */
export interface InTown {
  /** 1: by a service, which names its price first. 2: by a rider of the shop. */
  way: 1 | 2;
  man: string;
  city_service: string;
  price?: DeliveryPrice;
}

/** The form as it is sent; the tracking number may have been typed with spaces. */
export function parcelFrom({ way: is_express, drawn, ...post }: ByPost) {
  const express_no = post.express_no.trim();
  const express_single_id = drawn.no === express_no ? drawn.id : 0;
  return is_express === 1
    ? { ...post, is_express, express_no, express_content: '', express_single_id }
    : { is_express, express_content: post.express_content.trim() || '商家配送' };
}
