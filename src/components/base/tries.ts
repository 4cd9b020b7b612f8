import type { PageToOpen } from '@/core/pages';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import type { PaymentAnswer } from '@/phone/payment';
import { centsOf, centsText, dayText, minuteText, timeChange } from '@/resources/base/format';
import { MINUTE } from '@/resources/base/time';

// Stores each attempt to pay on the phone, so that the app can tell the user its result even after a restart.

/** The amount that is paid, and what it is for. The "seller" is the server that takes the money. */
export interface Bill {
  /** In yuan. */
  sum: number | string;
  /** The page that shows the result. */
  result: PageToOpen;
  /** The seller's id of the payment. If there is none, an attempt has its own `key` here. */
  id?: number | string;
  /** The ids of the paid orders, if they are known. */
  orders?: number[];
  /**
   * Ids of the seller's records that belong to other payments. Only set for sellers whose records don't tell which
   * payment they belong to.
   */
  known?: string[];
}

/** One attempt to pay a bill. It is stored before any money can be sent, until the user has read the result. */
export interface PaymentAttempt extends Bill {
  /** A random id of the attempt. */
  key: string;
  /** The server that takes the money, such as "mall": see `notedPayments`. */
  seller: string;
  /** When the attempt began, in ms. */
  at: number;
  /** The payment app's answer to whether the user has paid: "yes", "no" or "unsure". */
  said?: PaymentAnswer;
  /** The seller's server says that it has received the money. */
  paid?: true;
  /** The user has read that the result isn't known yet. */
  told?: true;
  /** The user has been asked about this attempt, and pays again all the same. */
  agreed?: boolean;
}

/** The key under which the phone stores the attempts. */
const STORED = 'payments';
/** The attempts on this phone. They survive an expired login, and are deleted when the user logs out. */
export const attempts = {
  all: (): PaymentAttempt[] => getStorageSync(STORED) || [],
  write: (all: PaymentAttempt[]) => (all.length ? setStorageSync(STORED, all) : removeStorageSync(STORED)),
  find: (key: string) => attempts.all().find((attempt) => attempt.key === key),
  forget: (key: string) => attempts.write(attempts.all().filter((attempt) => attempt.key !== key)),
  mark: (key: string, changes: Partial<PaymentAttempt>) =>
    attempts.write(
      attempts.all().map((attempt) => (attempt.key === key ? { ...attempt, ...changes } : attempt)),
    ),
};

/** False after half an hour: the app no longer waits for the money, but still shows a message if it arrives. */
export const isFresh = ({ at }: PaymentAttempt) => Date.now() - at < 30 * MINUTE;

/** Whether two attempts pay the same bill: then only one of them is needed. */
export const isForSameBill = (attempt: PaymentAttempt, { seller, id, orders }: PaymentAttempt) =>
  attempt.seller === seller &&
  (attempt.id === id || attempt.orders?.some((order) => orders?.includes(order)));

/**
 * Marks an attempt as paid, and deletes all other attempts for the same bill. `recordIds` has the id of the seller's
 * record of this payment, if it is known: the attempts for other bills note that this record isn't theirs.
 */
export function markPaid(paid: PaymentAttempt, recordIds: string[] = []) {
  // The attempt was deleted meanwhile, such as by a logout: then there is nothing to tell the user.
  if (!attempts.find(paid.key)) return;
  const forOtherBills = attempts.all().filter((attempt) => !isForSameBill(attempt, paid));
  const remaining = forOtherBills.map((attempt) => ({ ...attempt, known: attempt.known?.concat(recordIds) }));
  attempts.write([...remaining, { ...paid, paid: true }]);
}

/** "今天21:35的付款 ¥12.00", "2笔付款，共¥43.90" */
export function describeAttempts(payments: PaymentAttempt[]) {
  const sum = payments.reduce((total, attempt) => total + centsOf(attempt.sum), 0);
  if (payments.length > 1) return `${payments.length}笔付款，共¥${centsText(sum)}`;
  const [day = '', minute] = minuteText(timeChange(payments[0]!.at)).split(' ');
  const isToday = timeChange(Date.now()).startsWith(day);
  return `${isToday ? '今天' : dayText(day)}${minute}的付款 ¥${centsText(sum)}`;
}
