import { notedPayments } from '@/components/base/notedPayments';
import { ask, isRefusal } from '@/core/request';
import { centsOf, monthText } from '@/resources/base/format';
import { recharges } from '@/resources/recycling/ecoFund';

/**
 * The paid recharges of the eco fund, in the month of the time `since` and in the current month. Undefined if the
 * server can't list them.
 */
export async function paidRecharges(since: number, quiet = false) {
  const months = new Set([since, Date.now()].map((at) => monthText(new Date(at))));
  try {
    const requests = [...months].map((searchTime) => ask(recharges, { searchTime }, { quiet }));
    // Some servers also list recharges that weren't paid: these have no `payTime`.
    return (await Promise.all(requests)).flat().filter(({ payTime }) => payTime);
  } catch (error) {
    if (isRefusal(error)) return undefined;
    throw error;
  }
}

/**
 * The payments for recharges of the eco fund (环保金), which are noted on the phone until their result is known.
 *
 * The function answers whether an attempt to pay has succeeded: the id of its record, or false. The server's records of
 * recharges don't name their payment. So each record is matched with an attempt of the same sum: first with one that
 * the payment app has reported as paid, else with the oldest. `known` are the records that belong to other payments.
 */
export const fundPayments = notedPayments('recycling', async (attempt) => {
  const records = attempt.known && (await paidRecharges(attempt.at, true));
  if (!records) return undefined;
  const isReportedPaid = ({ said }: typeof attempt) => said === 'yes';
  const unpaid = fundPayments
    .unpaidAttempts()
    .sort((one, other) => Number(isReportedPaid(other)) - Number(isReportedPaid(one)) || one.at - other.at);
  const record = records.find(({ orderId, money }) => {
    const matches = ({ sum, known }: typeof attempt) =>
      centsOf(sum) === centsOf(money) && !known?.includes(orderId);
    return unpaid.find(matches)?.key === attempt.key;
  });
  return record?.orderId ?? false;
});
