import { mall } from '../../base/call';
import { MINUTE } from '../../base/time';

/** How long before the start of a sale a text message reminds users of it. */
export const REMINDER_LEAD_TIME = 5 * MINUTE;

/** Asks for a reminder before these goods are on sale. */
export const remindOf = mall<{ goods_id: number | string }>('goods.remind');
