import { mall } from '../../base/call';
import { MINUTE } from '../../base/time';

/** How long before some goods are on sale a text message reminds people of them. */
export const REMINDED_AHEAD = 5 * MINUTE;

/** Reminds the person before the sale of some goods starts. */
export const remindOf = mall<{ goods_id: number | string }>('goods.remind');
