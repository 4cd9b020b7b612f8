import { showToast } from '@/core/dialogs';
import { ask } from '@/core/request';
import { receiveCoupon, receiveLevelCoupon, type CouponRecord } from '@/resources/mall/people/coupon';

/** Takes coupons, and renews what shows them; those of the mall's levels are asked for by a call of their own. */
export const useTaking =
  (shown: { reload: () => Promise<void> }, ofLevel = false) =>
  async ({ id }: Pick<CouponRecord, 'id'>) => {
    await ask(ofLevel ? receiveLevelCoupon : receiveCoupon, { coupon_id: id }).finally(shown.reload);
    showToast({ title: '领取成功', icon: 'success', duration: 1000 });
  };
