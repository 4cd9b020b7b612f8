import { officeCall } from './call';
import type { ShippingBook, ShippingForm } from '../mall/people/address';

/** Where buyers send back what an office has agreed to; all of its addresses at once. */
export const returnAddresses = officeCall<void, ShippingBook>('refund_address', { method: 'GET' });

/** Adds one, or changes that with this `id`. */
export const saveReturnAddress = officeCall<ShippingForm & { id?: number | string }, { id: number }>(
  'refund_address_save',
  { once: true },
);

export const destroyReturnAddress = officeCall<{ id: number }>('refund_address_destroy');
