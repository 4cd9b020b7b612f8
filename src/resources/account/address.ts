import { own } from '../base/call';

/** An entry of the address book on the own server. */
export interface Address {
  id: number;
  userName: string;
  phone: string;
  /** The name of the place chosen on the map. */
  address: string;
  /** The address of that place, and the door that the user has added: a text of `joinAddress`. */
  detailed: string;
  longitude: number;
  latitude: number;
  /** "2" for the default address, "1" for all others. */
  acquiescent: '1' | '2';
}

type AddressForm = Omit<Address, 'id' | 'acquiescent'>;

/** Joins the address of a place and the door in one text, which can be split at the first space. */
export const joinAddress = (place: string, door: string) => `${place.replaceAll(' ', '')} ${door.trim()}`;

/** Splits a text of `joinAddress`. Older addresses have no door, and stay whole. */
export function splitAddress(detailed: string) {
  const space = detailed.indexOf(' ');
  return space < 0
    ? { place: detailed }
    : { place: detailed.slice(0, space), door: detailed.slice(space + 1) };
}

/** The receiver's name, phone and address in one line. */
export const receiverText = ({
  userName,
  phone,
  detailed,
}: Pick<Address, 'userName' | 'phone' | 'detailed'>) => [userName, phone, detailed].join(' ');

export const addresses = own<void, Address[]>('/recycle/address', { changes: false });

/** The server's message once an address has been added; any other tells why it wasn't. */
export const ADDRESS_ADDED = '成功';

/**
 * Changes the address with this `id`; the default address stays the default. Without an `id` it adds an address, with
 * `acquiescent` 1: not the default.
 */
export const saveAddress = own<AddressForm & { id?: string; acquiescent?: 1 }, string>(
  '/recycle/addAddress',
  { once: true, worded: true },
);

export const setDefaultAddress = own<{ id: number }>('/recycle/tolerant');

export const deleteAddress = own<{ id: string }>('/recycle/deleteAddress');
