import { cancelling } from '@/components/base/cancelling';
import { confirm } from '@/core/dialogs';
import { usePage } from '@/core/ownPage';
import { openPage, replacePage } from '@/core/pages';
import { ask, mayBeProcessed } from '@/core/request';
import { prefetch } from '@/core/screens';
import { changePickup, pickupName, type Pickup } from '@/resources/recycling/pickup';
import { useAction } from '@/core/actions';

/** Which list a pickup stands in: "1" is the recycler's own, "2" the pool of what waits for anybody. */
export type PickupList = '1' | '2';

const DETAIL = 'pages/recycler-about/order-detail/order-detail';
const RESULT = 'pages/result/index/index';

export const openPickup = (id: Pickup['id'], type: PickupList) => openPage(DETAIL, { id, type });

/** Takes a pickup; `failed` runs when that didn't work, as where another recycler was faster. */
export function useTake(failed: (error: unknown, pickup: Pickup) => unknown, fromPool = false) {
  const page = usePage();
  // Where the network goes with the answer, the pickup is theirs, and its page has to be here.
  void prefetch(DETAIL, RESULT);
  return useAction(async (pickup: Pickup) => {
    const { id } = pickup;
    try {
      await ask(changePickup, { id, orderStatus: 2 });
    } catch (error) {
      void failed(error, pickup);
      // It may be theirs by now, and then the pool has it no more.
      if (fromPool && mayBeProcessed(error) && page.shown) await openPickup(id, '2');
      throw error;
    }
    const result = { title: '接单状态', resultTxt: '接单成功', backMethods: 'recycleOrder', orderId: id };
    await replacePage(page, RESULT, result, { secret: { subject: pickupName(pickup) } });
  });
}

/** Gives a pickup back once the recycler is sure. */
export const useGiveBack = (renew: () => unknown) =>
  useAction(async (pickup: Pickup) => {
    const question = '是否取消订单？取消后由其他回收员接单';
    if (!(await confirm(question, { ...cancelling, subject: pickupName(pickup) }))) return;
    try {
      await ask(changePickup, { id: pickup.id, orderStatus: '0' });
    } finally {
      await renew();
    }
  }, '取消中');
