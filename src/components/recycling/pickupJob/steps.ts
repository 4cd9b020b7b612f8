import { cancelling } from '@/components/base/cancelling';
import { confirm } from '@/core/dialogs';
import { replacePage } from '@/core/pages';
import { ask } from '@/core/request';
import { changePickup } from '@/resources/recycling/pickup';
import { useAction } from '@/core/actions';

/** Takes a pickup; `renew` runs when somebody else was faster. */
export const useTake = (renew: () => unknown) =>
  useAction(async (id: number) => {
    try {
      await ask(changePickup, { id, orderStatus: 2 });
    } catch (error) {
      void renew();
      throw error;
    }
    const result = { title: '接单状态', resultTxt: '接单成功', backMethods: 'recycleOrder', orderId: id };
    await replacePage('pages/result/index/index', result);
  });

/** Gives a pickup back once the recycler is sure. */
export const useGiveBack = (renew: () => unknown) =>
  useAction(async (id: number) => {
    if (!(await confirm('是否取消订单？取消后由其他回收员接单', cancelling))) return;
    try {
      await ask(changePickup, { id, orderStatus: '0' });
    } finally {
      await renew();
    }
  }, '取消中');
