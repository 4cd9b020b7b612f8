import { cancelLabels } from './cancelling';
import {
  isForSameBill,
  isFresh,
  describeAttempts,
  markPaid,
  attempts,
  type Bill,
  type PaymentAttempt,
} from './tries';
import { ABANDONED, refuse } from '@/core/actions';
import { confirm, showLoading, showToast } from '@/core/dialogs';
import { trigger } from '@/core/events';
import { poll } from '@/core/poll';
import { randomKey } from '@/core/idempotency';
import type { Page } from '@/core/ownPage';
import { openPage, stack, type Place } from '@/core/pages';
import { mayBeProcessed, needsLogin, isRefusal } from '@/core/request';
import { parseRoute, toAddress } from '@/core/routes';
import { lastUserId } from '@/core/storage';
import { withTimeout, NO_ANSWER } from '@/phone/patience';
import type { PaymentAnswer } from '@/phone/payment';
import { DAY, MINUTE } from '@/resources/base/time';

/**
 * Payments, and how users learn whether they have arrived. A payment app may lead back to a page that is loaded anew,
 * or to none, and money can arrive late: only the seller's server knows. So each attempt is stored on the phone, and
 * the server is asked about it until the user has read the result.
 */

/**
 * Asks the seller's server whether an attempt is paid: true, or the id of the record that says so. Undefined if the
 * server can't say.
 */
type CheckPaid = (attempt: PaymentAttempt) => Promise<boolean | string | undefined>;
const checks = new Map<string, CheckPaid>();

type PaymentResult = 'paid' | 'unpaid' | 'unsure';

/** Asks the seller's server about an attempt, and stores the result. Deletes an attempt that won't be paid any more. */
async function checkAttempt({ key }: PaymentAttempt): Promise<PaymentResult> {
  const before = attempts.find(key);
  if (!before || before.paid) return before ? 'paid' : 'unsure';
  const answer = await checks.get(before.seller)!(before).then(
    (paid) => ({ paid }),
    (error) => {
      if (needsLogin(error)) throw error;
      // A refused question says nothing about the money. If the network failed, there is no answer at all.
      return isRefusal(error) ? { paid: undefined } : undefined;
    },
  );
  const attempt = attempts.find(key);
  if (!attempt || !answer) return 'unsure';
  const { paid = attempt.said === 'yes' } = answer;
  if (!paid) {
    const result = attempt.said === 'no' ? 'unpaid' : 'unsure';
    if (result === 'unpaid' || Date.now() - attempt.at > DAY) attempts.forget(key);
    return result;
  }
  markPaid(attempt, typeof paid === 'string' ? [paid] : []);
  return 'paid';
}

/** Keys of the attempts to which a page or a question attends: it shows their result, so the app itself must not. */
const attendedKeys = new Set<string>();
/** The app's own dialogs about paid attempts, by the attempt's key, until the user closes them. */
const openDialogs = new Map<string, Promise<void>>();
const isUnattended = ({ key }: PaymentAttempt) => !attendedKeys.has(key) && !openDialogs.has(key);

/** Whether the page in front is this one; its address may have further parameters. */
function isInFront([page, values]: Place) {
  const { route, query } = parseRoute(toAddress(page, values));
  const front = stack.top;
  return front?.route === route && Object.keys(query).every((name) => front.query[name] === query[name]);
}

async function showPaidDialog(attempt: PaymentAttempt) {
  const options = { everywhere: true, cancelText: '知道了', confirmText: '查看' };
  const wantsDetails = await confirm(`${describeAttempts([attempt])}：已到账`, options);
  attempts.forget(attempt.key);
  openDialogs.delete(attempt.key);
  if (wantsDetails && !isInFront(attempt.result)) await openPage(...attempt.result);
}
function announcePaid() {
  const newlyPaid = attempts.all().filter((attempt) => attempt.paid && isUnattended(attempt));
  newlyPaid.forEach((attempt) => openDialogs.set(attempt.key, showPaidDialog(attempt)));
  // The page below the dialogs may still ask for the money: it reloads.
  if (newlyPaid.length) trigger('moneyCame');
}

let nextPoll: ReturnType<typeof setTimeout> | undefined;
let latestPoll = 0;

/**
 * Checks the attempts whose result no page is waiting for, and shows results to the user: every second for `seconds`,
 * then every half minute.
 */
async function pollPayments(seconds: number) {
  clearTimeout(nextPoll);
  const thisPoll = ++latestPoll;
  // Corrects times in the future, from when the phone's clock was ahead.
  attempts.write(attempts.all().map((attempt) => ({ ...attempt, at: Math.min(attempt.at, Date.now()) })));
  const attended = attempts.all().filter((attempt) => !isUnattended(attempt));
  const toCheck = attempts
    .all()
    .filter((attempt) => !attended.some((other) => isForSameBill(attempt, other)));
  await Promise.allSettled(toCheck.map(checkAttempt));
  if (thisPoll !== latestPoll) return;
  announcePaid();
  const pending = attempts.all().filter((attempt) => isFresh(attempt) && !attempt.paid);
  const unannounced = pending.filter((attempt) => !attempt.told && isUnattended(attempt));
  if (seconds <= 1 && unannounced.length) {
    unannounced.forEach(({ key }) => attempts.mark(key, { told: true }));
    showToast({ title: `${describeAttempts(unannounced)}：结果确认中，请稍后查看`, duration: 5000 });
  }
  if (pending.length) nextPoll = setTimeout(pollPayments, seconds > 1 ? 1000 : MINUTE / 2, seconds - 1);
}
/** Polls quickly at first: the user has come back to the app, maybe from the payment app. */
export const followPayments = () => pollPayments(10);
/** Polls slowly: the user has just read how the payment stands, or does something else. */
const pollSlowly = () => void pollPayments(0);
document.addEventListener('visibilitychange', () => document.hidden || void followPayments());

/** Ends a payment without a message: the user has left its page before any money could be sent. */
export const LEFT_BEFORE_PAYMENT = { errMsg: ABANDONED };

/**
 * Pays through a payment app, and returns what that has said; `reportLater` takes what it says after that. "paid" comes
 * from the seller's server itself.
 */
type PaymentChannel = (reportLater: (said: PaymentAnswer) => void) => Promise<PaymentAnswer | 'paid'>;

/** Waits at most ten seconds for an answer that isn't necessary to go on: after that it is undefined. */
export const waitBriefly = <T>(answer: Promise<T>) =>
  withTimeout(answer, 10_000).catch((error) => (error === NO_ANSWER ? undefined : Promise.reject(error)));

/** The payments to one seller: the mall, the storefront, or the recycling fund. */
export function notedPayments(seller: string, checkPaid: CheckPaid) {
  checks.set(seller, checkPaid);
  const ofSeller = () => attempts.all().filter((attempt) => attempt.seller === seller);

  return {
    /** The attempts whose money hasn't arrived yet. */
    unpaidAttempts: () => ofSeller().filter(({ paid }) => !paid),

    /**
     * Before a payment, or before the order with the id `cancelled` is cancelled: if the user may have paid already,
     * asks whether to go on all the same.
     */
    async confirmDespiteEarlierPayment(cancelled?: number): Promise<boolean> {
      if (!ofSeller().length) return true;
      const page = stack.top;
      const endIfLeft = () => {
        if (page !== stack.top) throw LEFT_BEFORE_PAYMENT;
      };
      const isInDoubt = ({ paid, said, agreed, orders }: PaymentAttempt) =>
        (paid || said !== 'no') && (cancelled ? (orders?.includes(cancelled) ?? true) : !agreed);
      const inDoubt = ofSeller().filter((attempt) => isFresh(attempt) && isInDoubt(attempt));
      const attendedHere = inDoubt.filter(isUnattended);
      attendedHere.forEach(({ key }) => attendedKeys.add(key));
      const uncover = showLoading({ mask: true });
      try {
        await waitBriefly(Promise.all(ofSeller().map(checkAttempt)));
        uncover();
        announcePaid();
        await Promise.all(openDialogs.values());
        endIfLeft();
        const checked = inDoubt.flatMap(({ key }) => attempts.find(key) ?? []);
        const isForCancelled = ({ orders }: PaymentAttempt) =>
          Boolean(cancelled && orders?.includes(cancelled));
        // The order is paid, and can't be cancelled any more: the app's dialog says so.
        if (checked.some((attempt) => attempt.paid && isForCancelled(attempt))) return false;
        // Paid attempts for other orders have their own dialog.
        const doubtful = checked.filter(({ paid }) => !paid || !cancelled);
        if (!doubtful.length) return true;
        const isPaid = doubtful.every(({ paid }) => paid);
        const state = isPaid ? '已到账' : '结果确认中，可能已经付过';
        const step = cancelled ? '仍要取消' : '仍要付款';
        const question = `${describeAttempts(doubtful)}：${state}。${step}吗？`;
        const agrees = await confirm(question, cancelLabels(step));
        endIfLeft();
        // If money has arrived while the user was thinking, asks again.
        const isPaidMeanwhile = doubtful.some(({ key, paid }) => !paid && attempts.find(key)?.paid);
        if (agrees && isPaidMeanwhile) return await this.confirmDespiteEarlierPayment(cancelled);
        // Agreeing to cancel an order isn't agreeing to pay for something else twice.
        const isAgreed = (attempt: PaymentAttempt) => agrees && (!cancelled || isForCancelled(attempt));
        for (const attempt of doubtful)
          if (isPaid) attempts.forget(attempt.key);
          else attempts.mark(attempt.key, { told: true, agreed: attempt.agreed || isAgreed(attempt) });
        return agrees;
      } finally {
        uncover();
        attendedHere.forEach(({ key }) => attendedKeys.delete(key));
        pollSlowly();
      }
    },

    /**
     * Pays a bill, and returns the result, which the page shows. If the user has left the page, or `isAwaited` turns
     * false, the action ends, and the app itself shows the result.
     */
    async pay(
      page: Page,
      bill: Bill,
      channel: PaymentChannel,
      isAwaited = () => true,
    ): Promise<PaymentResult> {
      const userId = lastUserId();
      const isHere = () => page === stack.top && userId === lastUserId() && isAwaited();
      // If the user has left the page, the payment app must not open over another.
      if (page !== stack.top) throw LEFT_BEFORE_PAYMENT;
      const key = randomKey();
      const attempt: PaymentAttempt = { id: key, ...bill, seller, key, at: Date.now() };
      attempts.write([...attempts.all(), attempt]);
      attendedKeys.add(key);
      let refusal: unknown;
      const reportLater = (said: PaymentAnswer) => {
        attempts.mark(key, { said });
        pollSlowly();
      };
      const said = await channel(reportLater).catch((error: unknown) => {
        refusal = error;
        return mayBeProcessed(error) ? 'unsure' : 'no';
      });
      if (said === 'paid') markPaid(attempt);
      else attempts.mark(key, { said });
      const uncover = isHere() ? showLoading({ title: '确认支付结果...', mask: true }) : () => {};
      const checkResult = async () => {
        const result = await checkAttempt(attempt);
        return (result !== 'unsure' || !attempts.find(key)) && result;
      };
      const isNo = said === 'no';
      // If the payment app says that nothing was paid, fewer checks are enough.
      const checkedResult = await waitBriefly(poll(checkResult, isNo ? 3 : 10)).catch(() => undefined);
      const result = checkedResult || (isNo ? 'unpaid' : 'unsure');
      uncover();
      attendedKeys.delete(key);
      const isTold = isHere();
      if (isTold && result === 'paid') attempts.forget(key);
      else if (isTold) attempts.mark(key, { told: true });
      pollSlowly();
      if (!isTold) refuse(ABANDONED);
      if (result === 'unpaid' && refusal) throw refusal;
      return result;
    },
  };
}
