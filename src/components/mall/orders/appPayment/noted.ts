import { notedPayments } from '@/components/base/notedPayments';
import { ask, refusalText, saysNo, saysNoToBoth } from '@/core/request';
import { paymentMethods, paymentState } from '@/resources/base/payment';

const quiet = { quiet: true };

/** What is paid in the mall. One that can't say whether it is paid takes no more money for it, and says why. */
export const mallPayments = notedPayments('mall', async (id) => {
  try {
    return Boolean((await ask(paymentState, { id }, quiet)).is_pay);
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
