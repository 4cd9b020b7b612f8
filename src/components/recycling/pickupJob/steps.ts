import { cancelOrderLabels } from '@/components/base/cancelling';
import { confirm } from '@/core/dialogs';
import { usePage } from '@/core/ownPage';
import { openPage, replacePage } from '@/core/pages';
import { ask, mayBeProcessed } from '@/core/request';
import { prefetch } from '@/core/screens';
import { changePickup, pickupName, type Pickup } from '@/resources/recycling/pickup';
import { useAction } from '@/core/actions';

/**
 * The list in which a recycler sees a pickup. "1": the pickups that the recycler has taken or given back. "2": the
 * pickups that wait for any recycler ("the pool").
 */
export type PickupList = '1' | '2';

const DETAIL = 'pages/recycler-about/order-detail/order-detail';
const RESULT = 'pages/result/index/index';

export const openPickup = (id: Pickup['id'], type: PickupList) => openPage(DETAIL, { id, type });

/**
 * Lets a recycler take a pickup. `failed` is called if that fails, as when another recycler was faster. `fromPool`: the
 * recycler takes the pickup in the list, without having opened its page.
 */
export function useTakePickup(failed: (error: unknown, pickup: Pickup) => unknown, fromPool = false) {
  const page = usePage();
  // Loads the code of the next pages early: if the network fails while the answer is pending, they can still open.
  void prefetch(DETAIL, RESULT);
  return useAction(async (pickup: Pickup) => {
    const { id } = pickup;
    try {
      // 2: taken by a recycler. The call has this code as a number, and the others as texts.
      await ask(changePickup, { id, orderStatus: 2 });
    } catch (error) {
      void failed(error, pickup);
      // The answer was lost, so the recycler may have the pickup, which is then no longer in the pool: opens its page,
      // which shows that. With "2" the recycler can take the pickup there if it is still free.
      if (fromPool && mayBeProcessed(error) && page.shown) await openPickup(id, '2');
      throw error;
    }
    // The next page only shows the result; `backMethods` decides where its button leads.
    const result = { title: '接单状态', resultTxt: '接单成功', backMethods: 'recycleOrder', orderId: id };
    await replacePage(page, RESULT, result, { secret: { subject: pickupName(pickup) } });
  });
}

/** Lets a recycler give a pickup back to the pool, after a confirmation. */
export const useGiveBackPickup = (reload: () => unknown) =>
  useAction(async (pickup: Pickup) => {
    const question = '是否取消订单？取消后由其他回收员接单';
    if (!(await confirm(question, { ...cancelOrderLabels, subject: pickupName(pickup) }))) return;
    try {
      // "0": waits for a recycler.
      await ask(changePickup, { id: pickup.id, orderStatus: '0' });
    } finally {
      await reload();
    }
  }, '取消中');
