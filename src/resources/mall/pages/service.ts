import { mall } from '../../base/call';

/** Where the mall's customer service is to be reached. */
export const customerService = mall<{ id?: string | number }, { url: string }>('customer.url');

/** Reminds the person before the sale of some goods starts. */
export const remindOf = mall<{ goods_id: number | string }>('goods.remind');
