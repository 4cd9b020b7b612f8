import { showToast } from '@/core/dialogs';
import { ask } from '@/core/request';
import { receiveCoupon, receiveLevelCoupon, type CouponRecord } from '@/resources/mall/people/coupon';

/** Takes coupons, and renews what shows them. */
export const useTaking =
  (shown: { reload: () => Promise<void> }) =>
  async ({ id, level_name }: Pick<CouponRecord, 'id' | 'level_name'>) => {
    const call = level_name ? receiveLevelCoupon : receiveCoupon;
    await ask(call, { coupon_id: id }).finally(shown.reload);
    showToast({ title: '领取成功', icon: 'success', duration: 1000 });
  };
