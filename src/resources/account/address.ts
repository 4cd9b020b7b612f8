import { api } from '@/core/api';
import { JSON_BODY, accepted, request, type Answer } from '@/core/request';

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

async function post<T>(url: string, data: object) {
  const answer = await request<Answer<T>>({ url, data, header: JSON_BODY });
  accepted(answer);
  return answer;
}

export const listAddresses = async () => (await post<Address[]>(api.web.addressGet, {})).data;

/** A new entry is none of the defaults. The answer says in its `message` whether it was taken. */
export const addAddress = (form: AddressForm) =>
  request({ url: api.web.addressInsert, data: { ...form, acquiescent: 1 }, header: JSON_BODY });

/** Without a newly picked place the server keeps the name of the old one. */
export const changeAddress = (id: string, { address, ...form }: AddressForm) =>
  post(api.web.addressInsert, { id, ...form, address: address || undefined });

export const setDefaultAddress = (id: number) => post(api.web.defalutAddress, { id });

export const deleteAddress = (id: string) => post(api.web.addressDel, { id });
