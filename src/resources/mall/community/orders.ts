import { mall } from '../../base/call';
import type { MallPage } from '../goods/goods';
import type { MallOrder, OrderSearch } from '../orders/order';

/** The filters of the list of orders in group buys; the `id` is sent as `status`. */
export const groupStates = [
  { id: 1, name: '未付款' },
  { id: 2, name: '待发货' },
  { id: 3, name: '待提货' },
  { id: 0, name: '全部' },
  { id: 4, name: '已完成' },
  { id: 6, name: '已关闭' },
];

interface GroupOrdersAsked extends OrderSearch {
  /** 1: orders by the user, 0: orders in the groups of which the user is the captain. */
  is_user: 0 | 1;
  /** For a user's own orders the captain's phone number; for a captain that of the buyer, or the group buy's title. */
  keyword?: string;
  /** The id of a group buy; 0 for all. */
  activity_id: number;
  /** The id of one of the `groupStates`. */
  status: number;
  page: number;
  size?: number;
}
/** Orders in group buys, newest first. */
export const groupOrders = mall<GroupOrdersAsked, MallPage<MallOrder>>('community.order_list', {
  method: 'GET',
});

/**
 * Whether the captain can hand over the order: it is paid, or will be paid in cash (`status`), it is not received yet,
 * and neither cancelled nor waiting for a cancellation, and the goods are at the pickup point.
 */
export function isReadyForPickup({ status, is_confirm, cancel_status, plugin_data }: MallOrder) {
  // Some servers don't tell whether the goods have arrived, and check it when the captain hands them over.
  const haveGoodsArrived = plugin_data.community?.is_arrived ?? true;
  return Boolean(status && !is_confirm && !cancel_status && haveGoodsArrived);
}

/**
 * The orders that a buyer can pick up from the captain (`status` 3, as in `groupStates`). `keyword` is the buyer's
 * phone number. A page with fewer than `pageSize` orders is the last one.
 */
export const ordersToPickUp = mall<
  { status: 3; keyword: string; page: number; size?: number },
  MallPage<MallOrder> & { pagination: { pageSize: number } }
>('community.middle_list', { method: 'GET' });
