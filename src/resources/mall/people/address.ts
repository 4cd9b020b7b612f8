import type { OrderAddress } from '../orders/checkout';
import { mall } from '../../base/call';

/** An address of the user in the mall. The own server has an address book of its own, for pickups. */
export interface ShippingAddress extends OrderAddress {
  /** The official codes of the regions. */
  province_id: number;
  city_id: number;
  district_id: number;
  /** Street and door; if the address was chosen on the map, only the door. */
  detail: string;
  /** For addresses chosen on the map: the place as a text, and its position in wgs84. Others have "" and null. */
  location: string;
  latitude: number | null;
  longitude: number | null;
  /** 1: new orders go to this address, unless the user chooses another one. */
  is_default: 0 | 1;
}

/** An address in short, so that the user can tell it from others: "林国强 江南新城16号楼801室". The region is left out. */
export const addressInShort = ({ name, location, detail }: ShippingAddress) => `${name} ${location}${detail}`;

/** The user's addresses; `notInPointList` may have those that riders don't deliver to. */
export interface ShippingBook {
  list: ShippingAddress[];
  notInPointList: ShippingAddress[];
}

/** The fields of an address that the user fills in; the server puts `address` together from them. */
export type ShippingForm = Omit<ShippingAddress, 'id' | 'address' | 'is_default'>;

/**
 * Loads the user's addresses, all on page 1. `type` 1: those that riders don't deliver to are in `notInPointList`, 0:
 * all are in `list`.
 */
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
