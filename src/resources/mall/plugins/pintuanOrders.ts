import { mall } from '../../base/call';
import type { MallPage } from '../goods/goods';
import type { MallOrder } from '../orders/order';

/** The tabs of the user's group purchases; each one's position is the `pintuan_status` that is sent. */
export const groupTabs = ['全部', '拼团中', '已成团', '拼团失败'];

/** The user's group purchases, newest first. */
export const groupOrders = mall<{ pintuan_status: number; page: number; size?: number }, MallPage<MallOrder>>(
  'pt.order',
  { method: 'GET' },
);
