import { notedPayments } from '@/components/base/notedPayments';
import { ask, isRefusal } from '@/core/request';
import { centsOf, monthText } from '@/resources/base/format';
import { recharges } from '@/resources/recycling/ecoFund';

/** The recharges that are paid, since the month of such a time. Not every server tells them, and some also tell others. */
export async function recharged(since: number, quiet = false) {
  const months = new Set([since, Date.now()].map((at) => monthText(new Date(at))));
  try {
    const found = [...months].map((searchTime) => ask(recharges, { searchTime }, { quiet }));
    return (await Promise.all(found)).flat().filter(({ payTime }) => payTime);
  } catch (error) {
    if (isRefusal(error)) return undefined;
    throw error;
  }
}

/**
 * 环保金 that is bought. No record names its payment: each counts for one of its sum, first of all for one that the payment
 * app calls paid, then for the oldest.
 */
export const fundPayments = notedPayments('recycling', async (one) => {
  const records = one.known && (await recharged(one.at, true));
  if (!records) return undefined;
  const open = fundPayments
    .open()
    .sort((a, b) => Number(b.said === 'yes') - Number(a.said === 'yes') || a.at - b.at);
  const record = records.find(({ orderId, money }) => {
    const isFor = ({ sum, known }: typeof one) =>
      centsOf(sum) === centsOf(money) && !known?.includes(orderId);
    return open.find(isFor)?.key === one.key;
  });
  return record?.orderId ?? false;
});
