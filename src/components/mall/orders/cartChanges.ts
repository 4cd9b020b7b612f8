import { ref } from 'vue';
import { countCart } from './cart';
import { reportActionError, showRefusal } from '@/core/actions';
import { withLogin } from '@/core/login';
import { listen } from '@/core/events';
import { randomKey } from '@/core/idempotency';
import { ask, ServerBusy, LOGIN_FIRST, refusalText, Unreachable } from '@/core/request';
import { getStorageSync, lastUserId, removeStorageSync, setStorageSync } from '@/core/storage';
import { editCart } from '@/resources/mall/orders/cart';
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
}
const isSame = (one: Partial<CartChange>, other: Partial<CartChange>) =>
  one.attr === other.attr && one.cart_id === other.cart_id;

/** What travels together. Its key tells the mall that it comes a second time, after an answer that got lost. */
interface Parcel {
  key: string;
  list: CartChange[];
  /** The mall has broken down over it. Where it does so twice, that is a no: nothing else would ever get through. */
  isBroken?: true;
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

let pause: ReturnType<typeof setTimeout>;
/** The latest count of a kind is the one that counts. A page that is left sends at once. */
export function changeLater(line: CartChange) {
  const { sent, tapped } = changes();
  keep({ sent, tapped: [...tapped.filter((one) => !isSame(one, line)), line] });
  clearTimeout(pause);
  pause = setTimeout(sendChanges, PAUSE_MS);
}

/** Counts the times that the mall has answered: what is shown of the cart may be another now. */
export const answers = ref(0);

let sending: Promise<boolean> | undefined;
/** Sends what has been changed; what is tapped meanwhile follows in one piece. Answers whether the mall took it all. */
export function sendChanges() {
  clearTimeout(pause);
  return (sending ??= sendAll().finally(() => (sending = undefined)));
}

let refusals = 0;

async function sendAll() {
  const of = lastUserId();
  const before = { answers: answers.value, refusals };
  for (let { sent, tapped } = changes(); sent || tapped.length; { sent, tapped } = changes()) {
    // A line that lies there travels alone.
    const there = tapped.filter(({ cart_id }) => cart_id).slice(0, 1);
    const parcel = sent ?? { key: randomKey(), list: there.length ? there : tapped };
    if (!sent) keep({ sent: parcel, tapped: tapped.filter((line) => !parcel.list.includes(line)) });
    if (!(await arrives(parcel, of))) break;
    keep({ tapped: changes().tapped });
    answers.value++;
  }
  if (answers.value > before.answers) void countCart();
  return !changes().sent && refusals === before.refusals;
}

/** Whether the mall has answered, be it with a no, which is told. One line that is refused keeps no other out. */
async function arrives({ key, list, isBroken }: Parcel, of?: number): Promise<boolean> {
  // Somebody else has logged in meanwhile: these aren't theirs.
  if (of !== lastUserId()) return false;
  const [{ cart_id: id, num }] = list as [CartChange];
  try {
    await withLogin(
      async () => void (await (id ? ask(editCart, { id, num, key }) : ask(quickCart, { key, list }))),
    );
  } catch (error) {
    const breaks = error instanceof ServerBusy && error.mayBeProcessed;
    if (error instanceof Unreachable && !(breaks && isBroken)) {
      const { sent, tapped } = changes();
      if (breaks && sent) keep({ sent: { ...sent, isBroken: true }, tapped });
      showRefusal(error);
      return false;
    }
    if (list.length === 1 || refusalText(error) === LOGIN_FIRST) {
      refusals++;
      reportActionError(error);
    } else
      for (const line of list)
        if (!(await arrives({ key: randomKey(), list: [line], isBroken }, of))) return false;
  }
  return true;
}

listen('retry', () => void sendChanges());
