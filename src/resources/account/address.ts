import { own } from '../base/call';

/** An entry of the address book on the own server. */
export interface Address {
  id: number;
  userName: string;
  phone: string;
  /** Name of the place picked on the map, and its address text. */
  address: string;
  detailed: string;
  longitude: string;
  latitude: string;
  /** "2" for the default entry, "1" for every other. */
  acquiescent: '1' | '2';
}

export type AddressForm = Omit<Address, 'id' | 'acquiescent'>;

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

export const addresses = own<void, Address[]>('/recycle/address');

/**
 * Adds an entry, which is none of the defaults, or changes the one with this `id`. Without a newly picked place
 * the server keeps the name of the old one.
 */
export const saveAddress = own<AddressForm & { id?: string }>('/recycle/addAddress', { once: true });

export const setDefaultAddress = own<{ id: number }>('/recycle/tolerant');

export const deleteAddress = own<{ id: string }>('/recycle/deleteAddress');
