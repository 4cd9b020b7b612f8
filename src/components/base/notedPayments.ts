import { thinkAgainOr } from './cancelling';
import { isForSame, isYoung, nameOf, settle, tries, type Bill, type Try } from './tries';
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
import { inTime, NO_ANSWER } from '@/phone/patience';
import type { Said } from '@/phone/payment';
import { DAY, MINUTE } from '@/resources/base/time';

/**
 * How people pay, and hear what has come of it. Payment apps may send them back to a page that is loaded anew, or to none,
 * and money can come late: only its seller knows that it has. So each try is noted on the phone, and the seller is asked
 * about it until its person has read how it has ended.
 */

/** Whether the money of a try has come, or the record that says so; nothing where the seller can't say. */
type HasCome = (one: Try) => Promise<boolean | string | undefined>;
const sellers = new Map<string, HasCome>();

type End = 'paid' | 'unpaid' | 'unsure';

/** Asks the seller how a try stands. One that no money will come for is forgotten. */
async function look({ key }: Try): Promise<End> {
  const before = tries.find(key);
  if (!before || before.paid) return before ? 'paid' : 'unsure';
  const answer = await sellers.get(before.seller)!(before).then(
    (come) => ({ come }),
    (error) => {
      if (needsLogin(error)) throw error;
      // A no to the question says nothing of the money, and a lost network nothing at all.
      return isRefusal(error) ? { come: undefined } : undefined;
    },
  );
  const one = tries.find(key);
  if (!one || !answer) return 'unsure';
  const { come = one.said === 'yes' } = answer;
  if (!come) {
    const end = one.said === 'no' ? 'unpaid' : 'unsure';
    if (end === 'unpaid' || Date.now() - one.at > DAY) tries.forget(key);
    return end;
  }
  settle(one, typeof come === 'string' ? [come] : []);
  return 'paid';
}

/** Of these a page tells, or a question: nobody reads of one twice. */
const inHand = new Set<string>();
/** What the app tells by itself, until its person has read it. */
const lines = new Map<string, Promise<void>>();
const isFree = ({ key }: Try) => !inHand.has(key) && !lines.has(key);

/** Whether a page is in front already; it may have been told more. */
function isInFront([page, values]: Place) {
  const { route, query } = parseRoute(toAddress(page, values));
  const front = stack.top;
  return front?.route === route && Object.keys(query).every((name) => front.query[name] === query[name]);
}

async function showLine(one: Try) {
  const words = { everywhere: true, cancelText: '知道了', confirmText: '查看' };
  const wantsMore = await confirm(`${nameOf([one])}：已到账`, words);
  tries.forget(one.key);
  lines.delete(one.key);
  if (wantsMore && !isInFront(one.result)) await openPage(...one.result);
}
function tellPaid() {
  const news = tries.all().filter((one) => one.paid && isFree(one));
  news.forEach((one) => lines.set(one.key, showLine(one)));
  // What lies below may still ask for the money.
  if (news.length) trigger('moneyCame');
}

let next: ReturnType<typeof setTimeout> | undefined;
let turn = 0;

/** Looks at what no page follows, and tells what comes of it: each second for a while, then each half minute. */
async function keepLooking(seconds: number) {
  clearTimeout(next);
  const mine = ++turn;
  // The phone's clock was ahead.
  tries.write(tries.all().map((one) => ({ ...one, at: Math.min(one.at, Date.now()) })));
  const held = tries.all().filter((one) => !isFree(one));
  const free = tries.all().filter((one) => !held.some((other) => isForSame(one, other)));
  await Promise.allSettled(free.map(look));
  if (mine !== turn) return;
  tellPaid();
  const open = tries.all().filter((one) => isYoung(one) && !one.paid);
  const untold = open.filter((one) => !one.told && isFree(one));
  if (seconds <= 1 && untold.length) {
    untold.forEach(({ key }) => tries.mark(key, { told: true }));
    showToast({ title: `${nameOf(untold)}：结果确认中，请稍后查看`, duration: 5000 });
  }
  if (open.length) next = setTimeout(keepLooking, seconds > 1 ? 1000 : MINUTE / 2, seconds - 1);
}
/** Somebody has come back, maybe from the payment app: they hear soon. */
export const follow = () => keepLooking(10);
/** They have just heard how it stands, or do something else. */
const followOn = () => void keepLooking(0);
document.addEventListener('visibilitychange', () => document.hidden || void follow());

/** Ends what somebody pays for where they have left its page before any money could go: no line tells them of it. */
export const leftBefore = { errMsg: ABANDONED };

/** How a payment goes by some way: as a payment app says it, also `later`; "paid" is the seller's own word. */
type Road = (later: (said: Said) => void) => Promise<Said | 'paid'>;

/** Whoever pays waits ten seconds for what helps to know, on a dead line, too; then they go on without it. */
export const soon = <T>(answer: Promise<T>) =>
  inTime(answer, 10_000).catch((error) => (error === NO_ANSWER ? undefined : Promise.reject(error)));

export function notedPayments(seller: string, hasCome: HasCome) {
  sellers.set(seller, hasCome);
  const ofSeller = () => tries.all().filter((one) => one.seller === seller);

  return {
    /** Those whose money hasn't come yet. */
    open: () => ofSeller().filter(({ paid }) => !paid),

    /** Who may have paid already is asked before they pay again, or cancel that order: whether they want it all the same. */
    async mayGoOn(cancelled?: number): Promise<boolean> {
      if (!ofSeller().length) return true;
      const page = stack.top;
      const stay = () => {
        if (page !== stack.top) throw leftBefore;
      };
      const isInDoubt = ({ paid, said, agreed, orders }: Try) =>
        (paid || said !== 'no') && (cancelled ? (orders?.includes(cancelled) ?? true) : !agreed);
      const doubts = ofSeller().filter((one) => isYoung(one) && isInDoubt(one));
      const free = doubts.filter(isFree);
      free.forEach(({ key }) => inHand.add(key));
      const uncover = showLoading({ mask: true });
      try {
        await soon(Promise.all(ofSeller().map(look)));
        uncover();
        tellPaid();
        await Promise.all(lines.values());
        stay();
        const found = doubts.flatMap(({ key }) => tries.find(key) ?? []);
        const isFor = ({ orders }: Try) => Boolean(cancelled && orders?.includes(cancelled));
        // There is nothing to cancel any more, as its line says.
        if (found.some((one) => one.paid && isFor(one))) return false;
        // What has come for something else is told by itself.
        const left = found.filter(({ paid }) => !paid || !cancelled);
        if (!left.length) return true;
        const isPaid = left.every(({ paid }) => paid);
        const known = isPaid ? '已到账' : '结果确认中，可能已经付过';
        const step = cancelled ? '仍要取消' : '仍要付款';
        const agrees = await confirm(`${nameOf(left)}：${known}。${step}吗？`, thinkAgainOr(step));
        stay();
        // It may have come while they were thinking.
        const isLate = left.some(({ key, paid }) => !paid && tries.find(key)?.paid);
        if (agrees && isLate) return await this.mayGoOn(cancelled);
        // Whoever cancels an order hasn't said that they would pay for something else twice.
        const isAgreed = (one: Try) => agrees && (!cancelled || isFor(one));
        for (const one of left)
          if (isPaid) tries.forget(one.key);
          else tries.mark(one.key, { told: true, agreed: one.agreed || isAgreed(one) });
        return agrees;
      } finally {
        uncover();
        free.forEach(({ key }) => inHand.delete(key));
        followOn();
      }
    },

    /**
     * Pays a bill. The page tells its person what this answers; where they have left it, or it waits for the answer no more,
     * they hear it all the same.
     */
    async pay(page: Page, bill: Bill, road: Road, isAwaited = () => true): Promise<End> {
      const person = lastUserId();
      const isHere = () => page === stack.top && person === lastUserId() && isAwaited();
      // Whoever has left the page that wants the money isn't asked for it on another.
      if (page !== stack.top) throw leftBefore;
      const key = randomKey();
      const one: Try = { id: key, ...bill, seller, key, at: Date.now() };
      tries.write([...tries.all(), one]);
      inHand.add(key);
      let refusal: unknown;
      const later = (said: Said) => {
        tries.mark(key, { said });
        followOn();
      };
      const said = await road(later).catch((error: unknown) => {
        refusal = error;
        return mayBeProcessed(error) ? 'unsure' : 'no';
      });
      if (said === 'paid') settle(one);
      else tries.mark(key, { said });
      const uncover = isHere() ? showLoading({ title: '确认支付结果...', mask: true }) : () => {};
      const isOver = async () => {
        const end = await look(one);
        return (end !== 'unsure' || !tries.find(key)) && end;
      };
      const isNo = said === 'no';
      // Whoever has paid nothing, as the payment app says, waits less for a seller who doesn't answer.
      const told = await soon(poll(isOver, isNo ? 3 : 10)).catch(() => undefined);
      const end = told || (isNo ? 'unpaid' : 'unsure');
      uncover();
      inHand.delete(key);
      const isTold = isHere();
      if (isTold && end === 'paid') tries.forget(key);
      else if (isTold) tries.mark(key, { told: true });
      followOn();
      if (!isTold) refuse(ABANDONED);
      if (end === 'unpaid' && refusal) throw refusal;
      return end;
    },
  };
}
