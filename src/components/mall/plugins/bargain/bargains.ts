import { openOrder } from '@/components/mall/orders/order';
import { confirm } from '@/core/dialogs';
import { Refused } from '@/core/request';
import type { BargainProgress } from '@/resources/mall/plugins/bargain';

/** Orders what somebody has bargained for, at the price that it has come to. */
export const buyBargain = ({
  bargain_order_id,
  goods_id,
  goods_attr_id,
}: Pick<BargainProgress, 'bargain_order_id' | 'goods_id' | 'goods_attr_id'>) =>
  openOrder(
    [
      {
        mch_id: 0,
        bargain_order_id,
        goods_list: [{ id: goods_id, attrs: [], num: 1, cat_id: 0, goods_attr_id }],
      },
    ],
    'bargain',
  );

/** Answers nothing where a limit of the mall is reached: that is told in full. */
export async function withinLimit<T>(act: () => Promise<T>) {
  try {
    return await act();
  } catch (error) {
    if (!(error instanceof Refused) || error.data.error_type !== 'limit') throw error;
    const { title, sub_title } = error.data as { title: string; sub_title?: string };
    await confirm(sub_title ?? title, {
      title: sub_title ? title : '提示',
      showCancel: false,
      confirmText: '我知道了',
    });
  }
}
