import type { Place } from '@/core/pages';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import type { Said } from '@/phone/payment';
import { centsOf, centsText, dayText, minuteText, timeChange } from '@/resources/base/format';
import { MINUTE } from '@/resources/base/time';

export interface Bill {
  /** In yuan. */
  sum: number | string;
  /** Where its result stands. */
  result: Place;
  /** The seller's number of the payment, if there is one. */
  id?: number | string;
  /** The orders that it pays for, where they are known. */
  orders?: number[];
  /** Where the seller's records name no payment: those that are about others. */
  known?: string[];
}

/** One try to pay a bill. It is noted before money can go, and stays until its person has read how it has ended. */
export interface Try extends Bill {
  key: string;
  seller: string;
  at: number;
  /** The payment app's word. */
  said?: Said;
  /** The seller has the money. */
  paid?: true;
  /** Its person has read that nobody can say yet whether it is paid. */
  told?: true;
  /** They have been asked about it, and pay all the same. */
  agreed?: boolean;
}

/** They wait for their person where the login has run out, and go when that person logs out. */
const STORED = 'payments';
export const tries = {
  all: (): Try[] => getStorageSync(STORED) || [],
  write: (all: Try[]) => (all.length ? setStorageSync(STORED, all) : removeStorageSync(STORED)),
  find: (key: string) => tries.all().find((one) => one.key === key),
  forget: (key: string) => tries.write(tries.all().filter((one) => one.key !== key)),
  mark: (key: string, more: Partial<Try>) =>
    tries.write(tries.all().map((one) => (one.key === key ? { ...one, ...more } : one))),
};

/** After half an hour nobody waits for the money any more. It may still come, and is told then. */
export const isYoung = ({ at }: Try) => Date.now() - at < 30 * MINUTE;

/** What one of them has paid, the other needn't. */
export const isForSame = (one: Try, { seller, id, orders }: Try) =>
  one.seller === seller && (one.id === id || one.orders?.some((order) => orders?.includes(order)));

/** The seller has its money. Other tries for the same end with it, and the `record` that says so is about none of the rest. */
export function settle(paid: Try, record: string[] = []) {
  if (!tries.find(paid.key)) return;
  const others = tries.all().filter((one) => !isForSame(one, paid));
  const knowing = others.map((one) => ({ ...one, known: one.known?.concat(record) }));
  tries.write([...knowing, { ...paid, paid: true }]);
}

/** "今天21:35的付款 ¥12.00", "2笔付款，共¥43.90" */
export function nameOf(some: Try[]) {
  const sum = some.reduce((all, one) => all + centsOf(one.sum), 0);
  if (some.length > 1) return `${some.length}笔付款，共¥${centsText(sum)}`;
  const [day = '', minute] = minuteText(timeChange(some[0]!.at)).split(' ');
  const isToday = timeChange(Date.now()).startsWith(day);
  return `${isToday ? '今天' : dayText(day)}${minute}的付款 ¥${centsText(sum)}`;
}
