import { confirm, showToast } from '@/core/dialogs';
import { on } from '@/core/events';
import { keepAsking } from '@/core/keepAsking';
import { openPage, type Place } from '@/core/pages';
import { Unreachable } from '@/core/request';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { dayText, minuteText, moneyText, timeChange } from '@/resources/base/format';

/** A payment for which money may have gone, until its person has read what came of it. */
interface Noted {
  seller: string;
  id: string;
  /** In yuan. */
  sum: number | string;
  at: number;
  /** Where its result stands. */
  result: Place;
  /** The payment app has said no: only the seller's yes still counts. */
  declined?: true;
  /** The person has been asked about it, and has paid for something else all the same. */
  agreed?: true;
}

/** They wait for their person where the login has run out, and go when that person logs out. */
const STORED = 'payments';
const all = (): Noted[] => getStorageSync(STORED) || [];
function write(payments: Noted[]) {
  if (payments.length) setStorageSync(STORED, payments);
  else removeStorageSync(STORED);
}

/** After this time nobody waits any more for the money of a payment that the seller hasn't heard of. */
const HALF_AN_HOUR = 30 * 60_000;
const isLate = ({ at }: Noted) => Date.now() - at > HALF_AN_HOUR;

const ARRIVED = '已到账';

/** "今天21:35的付款 ¥12.00" */
function nameOf({ at, sum }: Noted) {
  const [day = '', minute] = minuteText(timeChange(at)).split(' ');
  const isToday = timeChange(Date.now()).startsWith(day);
  return `${isToday ? '今天' : dayText(day)}${minute}的付款 ¥${moneyText(sum)}`;
}

/**
 * What somebody pays to a seller, noted on the phone: payment apps may send them back to a page that is loaded anew, or
 * to none. `endOf` asks the seller how a payment has ended: `true` when it is paid, or the seller's own words; nothing as
 * long as no money has come.
 */
export function notedPayments(seller: string, endOf: (id: string) => Promise<string | boolean>) {
  /** Those that a page waits for, or that are being told. */
  const awaited = new Set<string>();
  /** The lines that are open, and the payments about which a question is: nobody reads of one twice. */
  const lines = new Map<string, Promise<unknown>>();
  const asked = new Set<string>();
  const mine = () => all().filter((one) => one.seller === seller);
  const find = (id: string) => mine().find((one) => one.id === id);
  const forget = (id: string) => write(all().filter((one) => one.seller !== seller || one.id !== id));
  const mark = (id: string, more: Partial<Noted>) =>
    write(all().map((one) => (one.seller === seller && one.id === id ? { ...one, ...more } : one)));

  /** How a payment has ended. One that no money will come for any more is forgotten. */
  async function look(payment: Noted, times = 1) {
    const isOver = () => Boolean(payment.declined) || isLate(payment);
    const end = await keepAsking(() => endOf(payment.id), isOver() ? 1 : times);
    if (!end && isOver()) forget(payment.id);
    return end === true ? ARRIVED : end || undefined;
  }

  async function tellOf(payment: Noted) {
    const { id, result } = payment;
    if (awaited.has(id)) return;
    awaited.add(id);
    try {
      const end = await look(payment, 10);
      const now = find(id);
      // Nothing has come of it, or its person has heard meanwhile, or tries once more.
      if (now?.at !== payment.at || asked.has(id)) return;
      if (!end) {
        if (now.agreed) return;
        const title = `${nameOf(payment)}：结果确认中，请稍后查看订单`;
        return showToast({ title, icon: 'none', duration: 5000 });
      }
      const words = { everywhere: true, cancelText: '知道了', confirmText: '查看' };
      const line = confirm(`${nameOf(payment)}：${end}`, words);
      lines.set(id, line);
      const wantsMore = await line;
      forget(id);
      const [page, values, luggage] = result;
      // What rides along says that it is paid; the seller's own words may say something else.
      if (wantsMore) await openPage(page, values, end === ARRIVED ? luggage : undefined);
    } finally {
      awaited.delete(id);
      lines.delete(id);
    }
  }

  /** Without a network it is asked once there is one. */
  async function tell(id: string): Promise<void> {
    const payment = find(id);
    if (!payment) return;
    try {
      await tellOf(payment);
    } catch (error) {
      if (!(error instanceof Unreachable)) return;
      await on('retry');
      return tell(id);
    }
  }

  return {
    /** Money may go from now on. Answers whether that was so before: then a no to this try says nothing of the earlier one. */
    note(id: string, sum: number | string, result: Place) {
      const before = find(id);
      const again = Boolean(before && !before.declined);
      forget(id);
      awaited.add(id);
      write([...all(), { seller, id, sum, at: Date.now(), result }]);
      return again;
    },

    /** Its page has told how it ended, or no money has gone; `isOver` names others that are over with it. */
    forget(id: string, isOver: (other: string) => boolean = () => false) {
      awaited.delete(id);
      for (const one of mine()) if (one.id === id || isOver(one.id)) forget(one.id);
    },

    /** The payment app has said no. */
    decline: (id: string) => mark(id, { declined: true }),

    /** No page waits for it any more. */
    leave: (id: string) => void awaited.delete(id),

    /** Tells what has come of those whose page got lost. Nobody waits for this, and nobody is asked to log in for it. */
    tell: () => mine().forEach(({ id }) => void tell(id)),

    /** Before something is paid: what puts the question whether to pay all the same, where earlier money may have gone. */
    async doubts() {
      const open = mine().filter(({ agreed }) => !agreed);
      const ends = await Promise.all(open.map((payment) => look(payment).catch(() => undefined)));
      const questions = open.flatMap((payment, at) => {
        const end = ends[at];
        const isOpen = find(payment.id) && (end || !(payment.declined || isLate(payment)));
        return isOpen ? { payment, end } : [];
      });
      if (!questions.length) return undefined;
      return async () => {
        for (const { payment, end } of questions) {
          const { id } = payment;
          await lines.get(id);
          if (!find(id)) continue;
          asked.add(id);
          const known = end ?? '结果确认中，可能已经付过';
          const words = { cancelText: '再想想', confirmText: '仍要付款' };
          const agrees = await confirm(`${nameOf(payment)}：${known}。仍要付款吗？`, words);
          asked.delete(id);
          if (!agrees) return false;
          if (end) forget(id);
          else mark(id, { agreed: true });
        }
        return true;
      };
    },
  };
}
