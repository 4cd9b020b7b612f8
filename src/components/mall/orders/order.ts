import { openPage } from '@/core/pages';
import type { SubmitMchEntry } from '@/resources/mall/orders/checkout';
import { store } from '@/store';

/**
 * Opens the checkout page. `sale` names the calls that the page uses, such as "form_order" for goods that are booked by
 * the day. Set `secret` if the order holds personal data. `theme` names a sale's own colours, and `names` the shops by
 * their ids, if they are known.
 */
export const openOrder = (
  mch_list: SubmitMchEntry[],
  sale?: string,
  { secret, theme, names }: { secret?: boolean; theme?: string; names?: Record<number, string> } = {},
) =>
  openPage(
    'pages/order-submit/order-submit',
    { sale, theme },
    secret ? { secret: { mch_list } } : { record: { mch_list, names } },
  );

/** The picture for a successful payment: the mall's own, or else the app's. */
export const paidPicture = () =>
  store.mallConfig.__wxapp_img.mall?.order_pay_success ?? '/static/image/none/pay-success.png';
