import { cancelOrderLabels } from '@/components/base/cancelling';
import { confirm } from '@/core/dialogs';
import { usePage } from '@/core/ownPage';
import { openPage, replacePage } from '@/core/pages';
import { ask, mayBeProcessed } from '@/core/request';
import { prefetch } from '@/core/screens';
import { changePickup, pickupName, type Pickup } from '@/resources/recycling/pickup';
import { useAction } from '@/core/actions';

/** The list of a pickup: "1" is the recycler's own, "2" the pool of open pickups for all recyclers. */
export type PickupList = '1' | '2';

const DETAIL = 'pages/recycler-about/order-detail/order-detail';
const RESULT = 'pages/result/index/index';

export const openPickup = (id: Pickup['id'], type: PickupList) => openPage(DETAIL, { id, type });

/** Lets a recycler take a pickup. `failed` is called if that fails, as when another recycler was faster. */
export function useTake(failed: (error: unknown, pickup: Pickup) => unknown, fromPool = false) {
  const page = usePage();
  // If the network fails while the answer is pending, the recycler may have the pickup, and needs these pages.
  void prefetch(DETAIL, RESULT);
  return useAction(async (pickup: Pickup) => {
    const { id } = pickup;
    try {
      await ask(changePickup, { id, orderStatus: 2 });
    } catch (error) {
      void failed(error, pickup);
      // The recycler may have got the pickup, which then is no longer in the pool: shows it.
      if (fromPool && mayBeProcessed(error) && page.shown) await openPickup(id, '2');
      throw error;
    }
    const result = { title: '接单状态', resultTxt: '接单成功', backMethods: 'recycleOrder', orderId: id };
    await replacePage(page, RESULT, result, { secret: { subject: pickupName(pickup) } });
  });
}

/** Lets a recycler give a pickup back to the pool, after a confirmation. */
export const useGiveBack = (renew: () => unknown) =>
  useAction(async (pickup: Pickup) => {
    const question = '是否取消订单？取消后由其他回收员接单';
    if (!(await confirm(question, { ...cancelOrderLabels, subject: pickupName(pickup) }))) return;
    try {
      await ask(changePickup, { id: pickup.id, orderStatus: '0' });
    } finally {
      await renew();
    }
  }, '取消中');
