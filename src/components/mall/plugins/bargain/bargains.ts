import { openCheckout } from '@/components/mall/orders/order';
import { confirm } from '@/core/dialogs';
import { Refused } from '@/core/request';
import type { BargainProgress } from '@/resources/mall/plugins/bargain';

/** Opens the checkout for the goods of a bargain, at the price that it has reached. */
export const buyBargain = ({
  bargain_order_id,
  goods_id,
  goods_attr_id,
}: Pick<BargainProgress, 'bargain_order_id' | 'goods_id' | 'goods_attr_id'>) =>
  openCheckout(
    [
      {
        mch_id: 0,
        bargain_order_id,
        // `attrs` is empty, as there are no options to choose: only one kind is sold. `cat_id` is 0 in all orders.
        goods_list: [{ id: goods_id, attrs: [], num: 1, cat_id: 0, goods_attr_id }],
      },
    ],
    'bargain',
  );

/**
 * Runs `act`. If the mall refuses because a limit is reached, a dialog explains the limit, and the answer is undefined.
 */
export async function runOrExplainLimit<T>(act: () => Promise<T>) {
  try {
    return await act();
  } catch (error) {
    if (!(error instanceof Refused) || error.data.error_type !== 'limit') throw error;
    const { title, sub_title } = error.data as { title: string; sub_title?: string };
    await confirm(sub_title || title, {
      title: sub_title ? title : '提示',
      showCancel: false,
      confirmText: '我知道了',
    });
  }
}
