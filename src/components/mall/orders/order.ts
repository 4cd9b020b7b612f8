import { openPage } from '@/core/pages';
import type { SubmitMchEntry } from '@/resources/mall/orders/checkout';
import { store } from '@/store';

/**
 * Leads to where things are ordered. The checkout page knows the calls that belong to a sale by its name, such as
 * "form_order" for goods that are booked by the day. A `secret` one holds personal data; `theme` names colours
 * of the sale's own; `names` are those of the shops, by their ids, where the page before knows them.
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

/** Stands for what has been paid; not every mall has a picture of its own. */
export const paidPicture = () =>
  store.mallConfig.__wxapp_img.mall?.order_pay_success ?? '/static/image/none/pay-success.png';
