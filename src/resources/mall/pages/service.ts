import { mall } from '../../base/call';

/** The URL of a shop's customer service; `id` is the shop's, 0 for the mall itself. */
export const customerService = mall<{ id: string | number }, { url: string }>('customer.url', {
  changes: false,
});
