import { notedPayments } from '@/components/base/notedPayments';
import { ask, isRefusal } from '@/core/request';
import { centsOf, monthText } from '@/resources/base/format';
import { recharges } from '@/resources/recycling/ecoFund';

/**
 * The paid recharges of the eco fund in the month of `since` and in this one. Undefined if the server can't list them.
 * Some servers also list unpaid ones: they are left out.
 */
export async function recharged(since: number, quiet = false) {
  const months = new Set([since, Date.now()].map((at) => monthText(new Date(at))));
  try {
    const requests = [...months].map((searchTime) => ask(recharges, { searchTime }, { quiet }));
    return (await Promise.all(requests)).flat().filter(({ payTime }) => payTime);
  } catch (error) {
    if (isRefusal(error)) return undefined;
    throw error;
  }
}

/**
 * The payments for recharges of the eco fund (环保金). Records of recharges don't name their payment: each record is
 * matched with an attempt of the same sum, first one that the payment app has reported as paid, then the oldest.
 */
export const fundPayments = notedPayments('recycling', async (attempt) => {
  const records = attempt.known && (await recharged(attempt.at, true));
  if (!records) return undefined;
  const unpaid = fundPayments
    .unpaidAttempts()
    .sort((a, b) => Number(b.said === 'yes') - Number(a.said === 'yes') || a.at - b.at);
  const record = records.find(({ orderId, money }) => {
    const matches = ({ sum, known }: typeof attempt) =>
      centsOf(sum) === centsOf(money) && !known?.includes(orderId);
    return unpaid.find(matches)?.key === attempt.key;
  });
  return record?.orderId ?? false;
});
