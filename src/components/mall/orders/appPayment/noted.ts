import { notedPayments } from '@/components/base/notedPayments';
import { ask, refusalText, saysNo, saysNoToBoth } from '@/core/request';
import { paymentMethods, paymentState } from '@/resources/base/payment';

/** A lost answer is told once the mall has been asked what became of the payment. */
export const quiet = { quiet: true };

/** Whether a payment has gone through, as the mall knows it. */
export const isPaid = async (id: number | string, how?: typeof quiet) =>
  Boolean((await ask(paymentState, { id }, how)).is_pay);

/** What is paid in the mall. One that can't say whether it is paid takes no more money for it, and says why. */
export const mallPayments = notedPayments('mall', async (id) => {
  try {
    return await isPaid(id, quiet);
  } catch (error) {
    if (!saysNo(error)) throw error;
  }
  try {
    await ask(paymentMethods, { id }, quiet);
    return false;
  } catch (error) {
    if (saysNoToBoth(error)) return refusalText(error);
    throw error;
  }
});
