import { mall } from '../../base/call';

/** The URL of the mall's customer service. */
export const customerService = mall<{ id: string | number }, { url: string }>('customer.url', {
  changes: false,
});
