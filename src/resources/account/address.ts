import { own } from '../base/call';

/** An entry of the address book on the own server. */
export interface Address {
  id: number;
  userName: string;
  phone: string;
  /** Name of the place picked on the map, and its address text. */
  address: string;
  detailed: string;
  longitude: number;
  latitude: number;
  /** "2" for the default entry, "1" for every other. */
  acquiescent: '1' | '2';
}

type AddressForm = Omit<Address, 'id' | 'acquiescent'>;

/** A place from the map and the door, as one text: the first space parts them again. */
export const withDoor = (place: string, door: string) => `${place.replaceAll(' ', '')} ${door.trim()}`;

/** Entries from before there were doors can't be parted, and stay as they are. */
export function partAddress(detailed: string) {
  const at = detailed.indexOf(' ');
  return at < 0 ? { place: detailed } : { place: detailed.slice(0, at), door: detailed.slice(at + 1) };
}

/** Who gets it and where, as a page shows it. */
export const receiverText = ({
  userName,
  phone,
  detailed,
}: Pick<Address, 'userName' | 'phone' | 'detailed'>) => [userName, phone, detailed].join(' ');

export const addresses = own<void, Address[]>('/recycle/address', { changes: false });

/** What the server says of an entry that it has added; anything else is why it hasn't. */
export const ADDED = '成功';

/** Adds an entry, which begins as none of the defaults (`acquiescent` 1), or changes the one with this `id`. */
export const saveAddress = own<AddressForm & { id?: string; acquiescent?: 1 }, string>(
  '/recycle/addAddress',
  { once: true, worded: true },
);

export const setDefaultAddress = own<{ id: number }>('/recycle/tolerant');

export const deleteAddress = own<{ id: string }>('/recycle/deleteAddress');
