import { openPage, type Luggage, type Values } from '@/core/pages';
import type { SubmitMchEntry } from '@/resources/mall/order';

/**
 * Leads to where things are ordered. The order page knows the calls that belong to a sale by its name, such as
 * "form_order" for goods that are booked by the day.
 */
export const openOrder = (
  mch_list: SubmitMchEntry[],
  sale?: string,
  { secret, ...values }: Values & Pick<Luggage, 'secret'> = {},
) => openPage('pages/order-submit/order-submit', { sale, ...values }, { record: { mch_list }, secret });
