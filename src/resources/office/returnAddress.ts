import { officeCall } from './call';
import type { ShippingBook, ShippingForm } from '../mall/people/address';

/** The office's addresses for returned goods, in a single page. */
export const returnAddresses = officeCall<void, ShippingBook>('refund_address', { method: 'GET' });

/** Adds an address, or changes the one with this `id`. */
export const saveReturnAddress = officeCall<ShippingForm & { id?: number | string }, { id: number }>(
  'refund_address_save',
  { once: true },
);

export const destroyReturnAddress = officeCall<{ id: number }>('refund_address_destroy');
