import type { OrderAddress } from '../orders/checkout';
import { mall } from '../../base/call';

/** An entry of the mall's address book, which is another one than that of the pickups. */
export interface ShippingAddress extends OrderAddress {
  /** The official codes. */
  province_id: number;
  city_id: number;
  district_id: number;
  /** Street and door; of a located address the door alone. */
  detail: string;
  /** Of a located address: the place on the map, as a text and as its position in wgs84. */
  location: string;
  latitude: number | null;
  longitude: number | null;
  is_default: 0 | 1;
}

/** "林国强 江南新城16号楼801室": what tells an entry from the rest; regions would be most of it. */
export const entryText = ({ name, location, detail }: ShippingAddress) => `${name} ${location}${detail}`;

export interface ShippingBook {
  list: ShippingAddress[];
  notInPointList: ShippingAddress[];
}

/** What the person fills in; the whole text follows from it. */
export type ShippingForm = Omit<ShippingAddress, 'id' | 'address' | 'is_default'>;

/** The whole book is on page 1. With `type` 1 it is what a rider finds, and apart from that what lies too far away. */
export const shippingAddresses = mall<{ type: 0 | 1; page: number }, ShippingBook>('user.address', {
  method: 'GET',
});

export const shippingAddress = mall<{ id: number | string }, ShippingAddress>('user.address_detail', {
  gone: '地址不存在',
  method: 'GET',
});

/** Adds an address, or changes the one with this `id`. */
export const saveShippingAddress = mall<ShippingForm & { id?: number | string }, { id: number }>(
  'user.address_save',
  { once: true },
);

export const setDefaultShippingAddress = mall<{ id: number }>('user.address_default');

export const destroyShippingAddress = mall<{ id: number }>('user.address_destroy');
