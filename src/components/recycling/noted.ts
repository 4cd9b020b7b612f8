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
 * The function tells whether an attempt to pay has succeeded: it answers the id of the server's record of the recharge,
 * or false if there is none, or undefined if the server can't say. The server's records don't name their payment. So
 * each record is matched with an attempt of the same sum: first with one that the payment app has reported as paid,
 * else with the oldest.
 */
export const fundPayments = notedPayments('recycling', async (attempt) => {
  // `known` has the ids of records that can't belong to this payment, such as those from before it. If the server
  // couldn't list its records then, `known` is missing, and a new record can't be told from an old one.
  if (!attempt.known) return undefined;
  // True: the user isn't told if the network fails.
  const records = await paidRecharges(attempt.at, true);
  if (!records) return undefined;
  const isReportedPaid = ({ said }: typeof attempt) => said === 'yes';
  const unpaid = fundPayments
    .unpaidAttempts()
    .sort((one, other) => Number(isReportedPaid(other)) - Number(isReportedPaid(one)) || one.at - other.at);
  // The record whose first matching attempt is this one.
  const record = records.find(({ orderId, money }) => {
    const matches = ({ sum, known }: typeof attempt) =>
      centsOf(sum) === centsOf(money) && !known?.includes(orderId);
    return unpaid.find(matches)?.key === attempt.key;
  });
  return record?.orderId ?? false;
});
