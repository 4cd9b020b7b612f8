import type { Parcel } from '@/resources/mall/orders/order';
import type { DeliveryPrice } from '@/resources/office/sending';

/** What is filled in for a parcel. */
export interface ByPost extends Pick<
  Parcel,
  'express' | 'express_no' | 'customer_name' | 'code' | 'merchant_remark' | 'express_content'
> {
  /** 1: by a company. 2: in another way. */
  way: 1 | 2;
  /** The number that the company has given, with its record. */
  drawn: { id: number; no: string };
}

/** Who brings an order within the town. */
export interface InTown {
  /** 1: a service, for its price. 2: a rider, at once. */
  way: 1 | 2;
  man: string;
  city_service: string;
  price?: DeliveryPrice;
}

/** As it is sent; `express_no` may have been typed with spaces. */
export function parcelFrom({ way: is_express, drawn, ...post }: ByPost) {
  const express_no = post.express_no.trim();
  const express_single_id = drawn.no === express_no ? drawn.id : 0;
  return is_express === 1
    ? { ...post, is_express, express_no, express_content: '', express_single_id }
    : { is_express, express_content: post.express_content.trim() || '商家配送' };
}
