import { showToast } from '@/core/dialogs';
import { ask } from '@/core/request';
import { receiveCoupon, receiveLevelCoupon, type CouponRecord } from '@/resources/mall/coupon';
import { useWithLogin } from '@/session/withLogin';

/** Takes coupons, also for who has to log in first, and renews what shows them. */
export function useTaking(shown: { reload: () => Promise<void> }) {
  const withLogin = useWithLogin();
  return async ({ id, level_name }: Pick<CouponRecord, 'id' | 'level_name'>) => {
    const call = level_name ? receiveLevelCoupon : receiveCoupon;
    const taken = await withLogin(() => ask(call, { coupon_id: id })).finally(shown.reload);
    if (taken) showToast({ title: '领取成功', icon: 'success', duration: 1000 });
  };
}
