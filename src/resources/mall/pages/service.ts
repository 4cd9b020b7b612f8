import { mall } from '../../base/call';

/** Where the mall's customer service is to be reached. */
export const customerService = mall<{ id: string | number }, { url: string }>('customer.url', {
  changes: false,
});
