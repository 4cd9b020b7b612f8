import type { MallOrder } from '../mall/order';

/** What an office can do with an order now. */
export type OfficeStep =
  | ('is_express_send' | 'is_store_send' | 'is_city_send')
  | ('is_edit_address' | 'is_coerce_cancel' | 'is_confirm_order');

/** An order as the office reads it that has to see to it. */
export interface OfficeOrder extends Omit<MallOrder, 'action_status'> {
  /** The shop's note; the buyer never reads it. */
  seller_remark: string;
  /** The buyer's, where nobody is named who gets it. */
  nickname: string;
  /** Who has handed it over. */
  clerk: { id: number; name: string } | null;
  is_recycle: 0 | 1;
  /** 1: something of it has been asked back. */
  have_refund: 0 | 1;
  action_status: Record<OfficeStep, 0 | 1>;
  total_goods_price: string;
  is_show_express: 0 | 1;
  /** The company that the office has sent with last. */
  last_express: string;
}
