import { mall } from '../../base/call';
import type { MallPage } from '../goods/goods';
import type { MallOrder, OrderSearch } from '../orders/order';

/** The states by which orders of groups are sifted, by the number that the server knows them by. */
export const groupStates = [
  { id: 1, name: '未付款' },
  { id: 2, name: '待发货' },
  { id: 3, name: '待提货' },
  { id: 0, name: '全部' },
  { id: 4, name: '已完成' },
  { id: 6, name: '已关闭' },
];

interface GroupOrdersAsked extends OrderSearch {
  /** 1: what the caller has bought; else what is ordered in the groups whose captain they are. */
  is_user: 0 | 1;
  /** 0 for all. */
  activity_id: number;
  status: number;
  page: number;
  size?: number;
}
/** The newest first. */
export const groupOrders = mall<GroupOrdersAsked, MallPage<MallOrder>>('community.order_list', {
  method: 'GET',
});

/** The captain has it, and can give it to its buyer; where nothing tells how far its group is, the mall knows. */
export const isToPickUp = ({ status, is_confirm, cancel_status, plugin_data }: MallOrder) =>
  Boolean(status && !is_confirm && !cancel_status && (plugin_data.community?.is_arrived ?? true));

/** What somebody can pick up at the caller's point; only their whole number finds it. */
export const ordersToPickUp = mall<
  { status: 3; keyword: string; page: number; size?: number },
  MallPage<MallOrder> & { pagination: { pageSize: number } }
>('community.middle_list', { method: 'GET' });
