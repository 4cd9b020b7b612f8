import { mall } from '../../base/call';
import type { MallPage } from '../goods/goods';
import type { MallOrder } from '../orders/order';

/** The tabs of what somebody has ordered in groups; their places are what the mall is asked for. */
export const groupTabs = ['全部', '拼团中', '已成团', '拼团失败'];

/** The caller's, newest first. */
export const groupOrders = mall<{ pintuan_status: number; page: number; size?: number }, MallPage<MallOrder>>(
  'pt.order',
  { method: 'GET' },
);
