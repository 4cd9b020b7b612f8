import { showToast } from '@/core/dialogs';
import { ask } from '@/core/request';
import { receiveCoupon, receiveLevelCoupon, type CouponRecord } from '@/resources/mall/people/coupon';

/**
 * Answers a function that takes a coupon for the user, and reloads the page's data. Coupons for a member level
 * (`ofLevel`) have a call of their own.
 */
export const couponTaker =
  (pageData: { reload: () => Promise<void> }, ofLevel = false) =>
  async ({ id }: Pick<CouponRecord, 'id'>) => {
    // Reloads also after a failure: if only the answer was lost, the user has the coupon all the same.
    await ask(ofLevel ? receiveLevelCoupon : receiveCoupon, { coupon_id: id }).finally(pageData.reload);
    showToast({ title: '领取成功', icon: 'success', duration: 1000 });
  };
