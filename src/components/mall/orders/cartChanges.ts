import { ref } from 'vue';
import { countCart } from './cart';
import { endAction, showRefusal } from '@/core/actions';
import { withLogin } from '@/core/login';
import { listen } from '@/core/events';
import { newKey } from '@/core/once';
import { ask, Busy, LOGIN_FIRST, refusalText, Unreachable } from '@/core/request';
import { getStorageSync, lastPerson, removeStorageSync, setStorageSync } from '@/core/storage';
import { editCart, type CartLine } from '@/resources/mall/orders/cart';
import { quickCart, type QuickCartLine } from '@/resources/mall/pages/quick';

/**
 * Counts of the mall's cart that somebody has tapped together. They are stored until the mall has answered, so that
 * nothing is lost when the page or the app closes.
 */
const STORED = 'cartChanges';

/** Somebody who taps on is still counting. */
const PAUSE_MS = 800;

/** `cart_id` names a line that lies there: once it is gone, nobody wants it back. */
export interface CartChange extends QuickCartLine {
  cart_id?: number;
  /** The mall has broken down over it: it goes out again with this key, alone and after all others. */
  key?: string;
}
type Place = Pick<CartChange, 'attr' | 'cart_id'>;
const isSame = (one: Place, other: Place) => one.attr === other.attr && one.cart_id === other.cart_id;
/** A count from the quick shop is meant for whichever line lies there. */
const meansSame = (one: Place, other: Place) =>
  isSame(one, other) || (one.attr === other.attr && !(one.cart_id && other.cart_id));

/** What travels together. Its key tells the mall that it comes a second time, after an answer that got lost. */
interface Parcel {
  key: string;
  list: CartChange[];
}
interface Changes {
  sent?: Parcel;
  tapped: CartChange[];
}
const changes = (): Changes => getStorageSync(STORED) || { tapped: [] };
function keep(now: Changes) {
  if (now.sent || now.tapped.length) setStorageSync(STORED, now);
  else removeStorageSync(STORED);
}

/** The count that somebody wants of a kind, as long as the mall hasn't answered. */
export function wantedNum(attr: number, cart_id?: number) {
  const { sent, tapped } = changes();
  return [...tapped, ...(sent?.list ?? [])].find((line) => isSame(line, { attr, cart_id }))?.num;
}

const isOf = (line: CartLine) => (change: CartChange) =>
  meansSame(change, { attr: line.goods_attr_id, cart_id: line.id });
/** Whether the mall hasn't taken the latest count of a line yet. */
export const isLate = (line: CartLine) => changes().tapped.some(isOf(line));
/** Nobody wants a count any more of what they have deleted. */
export function forgetCount(line: CartLine) {
  const { sent, tapped } = changes();
  keep({ sent, tapped: tapped.filter((change) => !isOf(line)(change)) });
}

let pause: ReturnType<typeof setTimeout>;
/** The latest count of a kind is the one that counts. A page that is left sends at once. */
export function changeLater(line: CartChange) {
  const { sent, tapped } = changes();
  keep({ sent, tapped: [...tapped.filter((one) => !meansSame(one, line)), line] });
  clearTimeout(pause);
  pause = setTimeout(sendChanges, PAUSE_MS);
}

/** Counts the times that the mall has answered: what is shown of the cart may be another now. */
export const answers = ref(0);

let sending: Promise<boolean> | undefined;
/**
 * Sends what has been changed; what is tapped meanwhile follows in one piece. Answers whether the mall took it all, but for
 * what `isLate`.
 */
export function sendChanges() {
  clearTimeout(pause);
  return (sending ??= sendAll().finally(() => (sending = undefined)));
}

let refusals = 0;

async function sendAll() {
  const of = lastPerson();
  const before = { answers: answers.value, refusals };
  const late = new Set(changes().tapped.map(({ key }) => key));
  for (;;) {
    const { sent, tapped } = changes();
    const fresh = tapped.filter(({ key }) => !key);
    const next = fresh.length ? fresh : tapped.filter(({ key }) => late.has(key));
    // A line that lies there travels alone.
    const alone = next.find(({ cart_id, key }) => cart_id || key);
    const parcel = sent ?? { key: alone?.key ?? newKey(), list: alone ? [alone] : next };
    if (!parcel.list.length) break;
    late.delete(parcel.key);
    if (!sent) keep({ sent: parcel, tapped: tapped.filter((line) => !parcel.list.includes(line)) });
    if (!(await arrives(parcel, of))) break;
    const left = changes().tapped;
    keep({ tapped: left });
    // Whoever hears of an answer sends what is left.
    if (!parcel.list.every((line) => left.some((one) => one.key && isSame(one, line)))) answers.value++;
  }
  if (answers.value > before.answers) void countCart();
  return !changes().sent && refusals === before.refusals;
}

/** The mall has broken down over a line, which waits for the next time, unless its person has counted on. */
function putOff(line: CartChange, key: string) {
  const { sent, tapped } = changes();
  // Nothing is left of it where somebody has logged out.
  if (sent && !tapped.some((one) => meansSame(one, line)))
    keep({ sent, tapped: [...tapped, { ...line, key }] });
}

/**
 * Whether the others can follow: the mall has answered, be it with a no, which is told, or has broken down over this alone.
 * One line that is refused keeps no other out.
 */
async function arrives({ key, list }: Parcel, of?: number): Promise<boolean> {
  // Somebody else has logged in meanwhile: these aren't theirs.
  if (of !== lastPerson()) return false;
  const [line] = list as [CartChange];
  const { cart_id: id, num } = line;
  try {
    await withLogin(
      async () => void (await (id ? ask(editCart, { id, num, key }) : ask(quickCart, { key, list }))),
    );
  } catch (error) {
    // Who comes too soon does so with any line.
    const isBroken = error instanceof Busy && error.mayBeDone;
    if (error instanceof Unreachable && !isBroken) {
      showRefusal(error);
      return false;
    }
    if (isBroken && list.length === 1) {
      // It has been told the first time.
      if (!line.key) showRefusal(error);
      putOff(line, key);
    } else if (list.length === 1 || refusalText(error) === LOGIN_FIRST) {
      refusals++;
      endAction(error);
    } else for (const line of list) if (!(await arrives({ key: newKey(), list: [line] }, of))) return false;
  }
  return true;
}

listen('retry', () => void sendChanges());
