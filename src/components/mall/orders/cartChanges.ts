import { ref } from 'vue';
import { updateCartBadge } from './cart';
import { reportActionError, showRefusal } from '@/core/actions';
import { withLogin } from '@/core/login';
import { listen } from '@/core/events';
import { randomKey } from '@/core/idempotency';
import { ask, ServerBusy, LOGIN_FIRST, refusalText, Unreachable } from '@/core/request';
import { getStorageSync, lastUserId, removeStorageSync, setStorageSync } from '@/core/storage';
import { editCart } from '@/resources/mall/orders/cart';
import { quickCart, type QuickCartLine } from '@/resources/mall/pages/quick';

/**
 * The storage key of the user's changes to the mall's cart. They are sent together once the user pauses, and stored
 * until the mall has answered, so that none is lost if the page or the app closes.
 */
const STORAGE_KEY = 'cartChanges';

/** Changes are sent after this time without a further one. */
const SEND_DELAY_MS = 800;

/**
 * The number of pieces that the user wants of a kind. With `cart_id` the change is for an existing line of the cart,
 * and doesn't add a new one if that was removed meanwhile.
 */
export interface CartChange extends QuickCartLine {
  cart_id?: number;
}
const isSame = (one: Partial<CartChange>, other: Partial<CartChange>) =>
  one.attr === other.attr && one.cart_id === other.cart_id;

/** Changes that are sent together. The key tells the mall if a batch is sent again after a lost answer. */
interface Batch {
  key: string;
  list: CartChange[];
  /**
   * The mall has crashed on this batch. A second crash counts as a refusal: otherwise no later change would ever be
   * sent.
   */
  isBroken?: true;
}
interface Changes {
  /** The batch that was sent, and isn't answered yet. */
  sent?: Batch;
  /** The changes that aren't sent yet. */
  tapped: CartChange[];
}
const storedChanges = (): Changes => getStorageSync(STORAGE_KEY) || { tapped: [] };
function storeChanges(now: Changes) {
  if (now.sent || now.tapped.length) setStorageSync(STORAGE_KEY, now);
  else removeStorageSync(STORAGE_KEY);
}

/** The number of pieces that the user wants of a kind; undefined once the mall has answered. */
export function wantedNum(attr: number, cart_id?: number) {
  const { sent, tapped } = storedChanges();
  return [...tapped, ...(sent?.list ?? [])].find((line) => isSame(line, { attr, cart_id }))?.num;
}

let sendTimer: ReturnType<typeof setTimeout>;
/**
 * Sends a change after a short delay. It replaces an earlier change of the same kind. When the user leaves a page, the
 * page calls `sendChanges`.
 */
export function scheduleChange(line: CartChange) {
  const { sent, tapped } = storedChanges();
  storeChanges({ sent, tapped: [...tapped.filter((one) => !isSame(one, line)), line] });
  clearTimeout(sendTimer);
  sendTimer = setTimeout(sendChanges, SEND_DELAY_MS);
}

/** Grows with each answer of the mall: a page that shows the cart should then reload it. */
export const answerCount = ref(0);

let sending: Promise<boolean> | undefined;
/** Sends all changes, also those that the user makes meanwhile. Answers whether the mall has accepted all of them. */
export function sendChanges() {
  clearTimeout(sendTimer);
  return (sending ??= sendAll().finally(() => (sending = undefined)));
}

let refusals = 0;

async function sendAll() {
  const user = lastUserId();
  const before = { answers: answerCount.value, refusals };
  for (let { sent, tapped } = storedChanges(); sent || tapped.length; { sent, tapped } = storedChanges()) {
    // A change of an existing line has a call of its own, and can't be sent with others.
    const existing = tapped.filter(({ cart_id }) => cart_id).slice(0, 1);
    const batch = sent ?? { key: randomKey(), list: existing.length ? existing : tapped };
    if (!sent) storeChanges({ sent: batch, tapped: tapped.filter((line) => !batch.list.includes(line)) });
    if (!(await sendBatch(batch, user))) break;
    storeChanges({ tapped: storedChanges().tapped });
    answerCount.value++;
  }
  if (answerCount.value > before.answers) void updateCartBadge();
  return !storedChanges().sent && refusals === before.refusals;
}

/**
 * Sends a batch, and answers whether the mall has processed it. Refusals count as processed, and are shown to the user.
 * If the mall refuses a batch, its changes are sent one by one, so that one can't block the others.
 */
async function sendBatch({ key, list, isBroken }: Batch, user?: number): Promise<boolean> {
  // Another user has logged in meanwhile: these changes aren't theirs.
  if (user !== lastUserId()) return false;
  const [{ cart_id: id, num }] = list as [CartChange];
  try {
    await withLogin(
      async () => void (await (id ? ask(editCart, { id, num, key }) : ask(quickCart, { key, list }))),
    );
  } catch (error) {
    const hasCrashed = error instanceof ServerBusy && error.mayBeProcessed;
    if (error instanceof Unreachable && !(hasCrashed && isBroken)) {
      const { sent, tapped } = storedChanges();
      if (hasCrashed && sent) storeChanges({ sent: { ...sent, isBroken: true }, tapped });
      showRefusal(error);
      return false;
    }
    if (list.length === 1 || refusalText(error) === LOGIN_FIRST) {
      refusals++;
      reportActionError(error);
    } else
      for (const line of list)
        if (!(await sendBatch({ key: randomKey(), list: [line], isBroken }, user))) return false;
  }
  return true;
}

listen('retry', () => void sendChanges());
