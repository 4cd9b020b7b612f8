import { openPage } from '@/core/pages';
import type { SubmitMchEntry } from '@/resources/mall/orders/checkout';
import { store } from '@/store';

interface CheckoutOptions {
  /** The order holds personal data: then it isn't stored, and lost after a reload. `names` has no effect then. */
  secret?: boolean;
  /** The name of a sale's own colours. */
  theme?: string;
  /** The names of the shops by their ids, which the page shows until the mall has answered them. */
  names?: Record<number, string>;
}

/**
 * Opens the checkout page for these goods. `sale` decides which of the mall's calls the page uses: it is the name of
 * the goods' sale, or "form_order" for goods that are booked by the day. Answers the key of the page.
 */
export const openCheckout = (
  mch_list: SubmitMchEntry[],
  sale?: string,
  { secret, theme, names }: CheckoutOptions = {},
) =>
  openPage(
    'pages/order-submit/order-submit',
    { sale, theme },
    secret ? { secret: { mch_list } } : { record: { mch_list, names } },
  );

/** The picture for a successful payment: the mall's own, or else the app's. */
export const paidPicture = () =>
  store.mallConfig.__wxapp_img.mall?.order_pay_success ?? '/static/image/none/pay-success.png';
