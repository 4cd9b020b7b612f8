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
import { openPage, stack, type PageToOpen } from '@/core/pages';
import { mayBeProcessed, needsLogin, isRefusal } from '@/core/request';
import { parseRoute, toAddress } from '@/core/routes';
import { lastUserId } from '@/core/storage';
import { withTimeout, NO_ANSWER } from '@/phone/patience';
import type { PaymentAnswer } from '@/phone/payment';
import { DAY, MINUTE } from '@/resources/base/time';

/**
 * Payments, and how users learn whether their money has arrived. Only the seller's server knows this: the money can
 * arrive late, and the app may have been reloaded while the user was in the payment app. So each attempt to pay is
 * stored on the phone, and the server is asked about it until the user has read the result.
 *
 * These fields of an attempt tell what is known about it:
 *
 * - `said`: the payment app's answer, "yes", "no" or "unsure".
 * - `paid`: the seller's server has received the money.
 * - `told`: the user has read that the result isn't known yet.
 * - `agreed`: the user was asked about this attempt, and wants to pay once more all the same.
 */

/**
 * Asks the seller's server whether an attempt is paid. Returns true or false, or the id of the server's record of the
 * payment; undefined if the server can't say.
 */
type CheckPaid = (attempt: PaymentAttempt) => Promise<boolean | string | undefined>;
/** The check of each seller. */
const checks = new Map<string, CheckPaid>();

type PaymentResult = 'paid' | 'unpaid' | 'unsure';

/**
 * Asks the seller's server about an attempt, and stores the result. Deletes the attempt if it won't be paid any more:
 * the payment app has said so, or a day has passed.
 */
async function checkAttempt({ key }: PaymentAttempt): Promise<PaymentResult> {
  const stored = attempts.find(key);
  // The attempt has been deleted meanwhile.
  if (!stored) return 'unsure';
  if (stored.paid) return 'paid';
  const answer = await checks.get(stored.seller)!(stored).then(
    (paid) => ({ paid }),
    (error) => {
      if (needsLogin(error)) throw error;
      // `paid: undefined`: the server has refused to say. Without an answer the network has failed.
      return isRefusal(error) ? { paid: undefined } : undefined;
    },
  );
  const attempt = attempts.find(key);
  if (!attempt || !answer) return 'unsure';
  // If the server can't say, the payment app's answer counts.
  const { paid = attempt.said === 'yes' } = answer;
  if (!paid) {
    const result = attempt.said === 'no' ? 'unpaid' : 'unsure';
    if (result === 'unpaid' || Date.now() - attempt.at > DAY) attempts.forget(key);
    return result;
  }
  // Also deletes the other attempts for the same bill. `paid` may be the id of the server's record, which then can't
  // belong to any other attempt.
  markPaid(attempt, typeof paid === 'string' ? [paid] : []);
  return 'paid';
}

/** Keys of the attempts whose result a page or a question is going to show, so that no dialog has to. */
const attendedKeys = new Set<string>();
/** The open dialogs that tell the user of paid attempts, by the attempts' keys. */
const openDialogs = new Map<string, Promise<void>>();
const isUnattended = ({ key }: PaymentAttempt) => !attendedKeys.has(key) && !openDialogs.has(key);

/** Whether this page is in front. The address of the page in front may have further parameters. */
function isInFront([page, values]: PageToOpen) {
  const { route, query } = parseRoute(toAddress(page, values));
  const front = stack.top;
  return front?.route === route && Object.keys(query).every((name) => front.query[name] === query[name]);
}

async function showPaidDialog(attempt: PaymentAttempt) {
  // `everywhere`: the dialog stays open when another page opens.
  const options = { everywhere: true, cancelText: '知道了', confirmText: '查看' };
  const wantsDetails = await confirm(`${describeAttempts([attempt])}：已到账`, options);
  attempts.forget(attempt.key);
  openDialogs.delete(attempt.key);
  if (wantsDetails && !isInFront(attempt.result)) await openPage(...attempt.result);
}

/** Opens a dialog for each paid attempt whose result nothing else shows. */
function announcePaid() {
  const newlyPaid = attempts.all().filter((attempt) => attempt.paid && isUnattended(attempt));
  newlyPaid.forEach((attempt) => openDialogs.set(attempt.key, showPaidDialog(attempt)));
  // Reloads the page below the dialogs, which may still ask for the money.
  if (newlyPaid.length) trigger('moneyCame');
}

let nextPoll: ReturnType<typeof setTimeout> | undefined;
/** The number of the latest call of `pollPayments`. Earlier calls that still wait for an answer then end. */
let latestPoll = 0;

/**
 * Checks the attempts whose result no page is waiting for, and tells the user of payments that have arrived. Repeats
 * this every second for `seconds`, and then every half minute.
 */
async function pollPayments(seconds: number) {
  clearTimeout(nextPoll);
  const thisPoll = ++latestPoll;
  // Corrects times in the future, from when the phone's clock was ahead.
  attempts.write(attempts.all().map((attempt) => ({ ...attempt, at: Math.min(attempt.at, Date.now()) })));
  // A page or a dialog already shows the result of these attempts, and so of others for the same bills.
  const attended = attempts.all().filter((attempt) => !isUnattended(attempt));
  const toCheck = attempts
    .all()
    .filter((attempt) => !attended.some((other) => isForSameBill(attempt, other)));
  await Promise.allSettled(toCheck.map(checkAttempt));
  if (thisPoll !== latestPoll) return;
  announcePaid();
  // After half an hour an attempt isn't fresh any more: the app no longer waits for its money.
  const pending = attempts.all().filter((attempt) => isFresh(attempt) && !attempt.paid);
  const unannounced = pending.filter((attempt) => !attempt.told && isUnattended(attempt));
  // The quick checks are over: tells the user once that the result isn't known yet.
  if (seconds <= 1 && unannounced.length) {
    unannounced.forEach(({ key }) => attempts.mark(key, { told: true }));
    showToast({ title: `${describeAttempts(unannounced)}：结果确认中，请稍后查看`, duration: 5000 });
  }
  if (pending.length) nextPoll = setTimeout(pollPayments, seconds > 1 ? 1000 : MINUTE / 2, seconds - 1);
}
/** Checks every second at first: the user has come back to the app, maybe from the payment app. */
export const followPayments = () => pollPayments(10);
/** Checks once now, and then every half minute: the user isn't waiting for a result. */
const pollSlowly = () => void pollPayments(0);
document.addEventListener('visibilitychange', () => document.hidden || void followPayments());

/** Thrown to end a payment without a message: the user has left its page before any money could be sent. */
export const LEFT_BEFORE_PAYMENT = { errMsg: ABANDONED };

/**
 * Lets the user pay, and returns the payment app's answer; a later answer goes to `reportLater`. "paid" means that the
 * seller's server itself has confirmed the payment, as for one from the balance.
 */
type PaymentChannel = (reportLater: (said: PaymentAnswer) => void) => Promise<PaymentAnswer | 'paid'>;

/** Waits at most ten seconds for an answer, and returns undefined if it hasn't come by then. */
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
     * Call this before a payment, or before cancelling an order, whose id is then `orderToCancel`. If the user may have
     * paid already, asks whether to go on all the same. Returns whether to go on.
     */
    async confirmDespiteEarlierPayment(orderToCancel?: number): Promise<boolean> {
      if (!ofSeller().length) return true;
      const page = stack.top;
      const endIfLeft = () => {
        if (page !== stack.top) throw LEFT_BEFORE_PAYMENT;
      };
      // The attempt may have succeeded. Before a cancellation it also has to be for that order, or for unknown orders;
      // before a payment the user must not have agreed yet to pay once more.
      const isInDoubt = ({ paid, said, agreed, orders }: PaymentAttempt) =>
        (paid || said !== 'no') && (orderToCancel ? (orders?.includes(orderToCancel) ?? true) : !agreed);
      const inDoubt = ofSeller().filter((attempt) => isFresh(attempt) && isInDoubt(attempt));
      // The question below shows the result of these attempts.
      const attendedHere = inDoubt.filter(isUnattended);
      attendedHere.forEach(({ key }) => attendedKeys.add(key));
      const hideLoading = showLoading({ mask: true });
      try {
        await waitBriefly(Promise.all(ofSeller().map(checkAttempt)));
        hideLoading();
        // The user first reads which other payments have arrived.
        announcePaid();
        await Promise.all(openDialogs.values());
        endIfLeft();
        const checked = inDoubt.flatMap(({ key }) => attempts.find(key) ?? []);
        const isForOrderToCancel = ({ orders }: PaymentAttempt) =>
          Boolean(orderToCancel && orders?.includes(orderToCancel));
        // The order is paid, and so can't be cancelled any more. `pollSlowly` below opens the dialog that says so.
        if (checked.some((attempt) => attempt.paid && isForOrderToCancel(attempt))) return false;
        // Paid attempts for other orders don't matter for a cancellation: the same dialog reports them.
        const doubtful = checked.filter(({ paid }) => !paid || !orderToCancel);
        if (!doubtful.length) return true;
        const isPaid = doubtful.every(({ paid }) => paid);
        const state = isPaid ? '已到账' : '结果确认中，可能已经付过';
        const step = orderToCancel ? '仍要取消' : '仍要付款';
        const question = `${describeAttempts(doubtful)}：${state}。${step}吗？`;
        const wantsToGoOn = await confirm(question, cancelLabels(step));
        endIfLeft();
        // If money has arrived while the user was thinking, asks again.
        const isPaidMeanwhile = doubtful.some(({ key, paid }) => !paid && attempts.find(key)?.paid);
        if (wantsToGoOn && isPaidMeanwhile) return await this.confirmDespiteEarlierPayment(orderToCancel);
        // Agreeing to cancel an order isn't agreeing to pay for something else twice.
        const isAgreed = (attempt: PaymentAttempt) =>
          wantsToGoOn && (!orderToCancel || isForOrderToCancel(attempt));
        for (const attempt of doubtful)
          if (isPaid) attempts.forget(attempt.key);
          else attempts.mark(attempt.key, { told: true, agreed: attempt.agreed || isAgreed(attempt) });
        return wantsToGoOn;
      } finally {
        hideLoading();
        attendedHere.forEach(({ key }) => attendedKeys.delete(key));
        pollSlowly();
      }
    },

    /**
     * Pays a bill, and returns the result, which the page has to show. If the user has left the page meanwhile, or
     * `isAwaited` returns false, as another payment has replaced this one, the action ends. A dialog then tells the
     * user when the money has arrived.
     */
    async pay(
      page: Page,
      bill: Bill,
      channel: PaymentChannel,
      isAwaited = () => true,
    ): Promise<PaymentResult> {
      const userId = lastUserId();
      /** Whether the page can still show the result to the user who pays. */
      const isHere = () => page === stack.top && userId === lastUserId() && isAwaited();
      // If the user has left the page, the payment app must not open over another one.
      if (page !== stack.top) throw LEFT_BEFORE_PAYMENT;
      const key = randomKey();
      // A bill without an id gets one that no other bill has.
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
      const hideLoading = isHere() ? showLoading({ title: '确认支付结果...', mask: true }) : () => {};
      /**
       * Returns false to be called again, as long as the result isn't known. If the attempt was deleted meanwhile, the
       * result stays "unsure".
       */
      const checkResult = async () => {
        const result = await checkAttempt(attempt);
        return (result !== 'unsure' || !attempts.find(key)) && result;
      };
      const saidNo = said === 'no';
      // Checks once a second. If the payment app says that nothing was paid, the server's first answer settles it, and
      // only a failed network needs further checks: three are enough.
      const checkedResult = await waitBriefly(poll(checkResult, saidNo ? 3 : 10)).catch(() => undefined);
      const result = checkedResult || (saidNo ? 'unpaid' : 'unsure');
      hideLoading();
      attendedKeys.delete(key);
      const isShownHere = isHere();
      if (isShownHere && result === 'paid') attempts.forget(key);
      else if (isShownHere) attempts.mark(key, { told: true });
      pollSlowly();
      if (!isShownHere) refuse(ABANDONED);
      if (result === 'unpaid' && refusal) throw refusal;
      return result;
    },
  };
}
