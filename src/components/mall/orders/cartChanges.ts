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
 * The storage key of changes to the mall's cart that the mall hasn't answered yet. The app sends changes together once
 * the user pauses, and stores them until then, so that none is lost if the page or the app closes.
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
/** Whether two changes are for the same line of the cart; `attr` is the id of the kind. */
const isSameLine = (one: Partial<CartChange>, other: Partial<CartChange>) =>
  one.attr === other.attr && one.cart_id === other.cart_id;

/** Changes that are sent together. By the idempotency key the mall recognises a batch that is sent again. */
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
const hasChanges = ({ sent, tapped }: Changes) => Boolean(sent || tapped.length);
function storeChanges(changes: Changes) {
  if (hasChanges(changes)) setStorageSync(STORAGE_KEY, changes);
  else removeStorageSync(STORAGE_KEY);
}

/**
 * The number of pieces that the user wants of the kind `attr`, as long as the mall hasn't answered the change; after
 * that undefined.
 */
export function wantedNum(attr: number, cart_id?: number) {
  const { sent, tapped } = storedChanges();
  // The unsent changes come first: they are newer.
  return [...tapped, ...(sent?.list ?? [])].find((line) => isSameLine(line, { attr, cart_id }))?.num;
}

let sendTimer: ReturnType<typeof setTimeout>;
/**
 * Sends a change after a short delay, in place of an earlier change of the same line. Pages call `sendChanges` when the
 * user leaves them, so that no change waits longer.
 */
export function scheduleChange(change: CartChange) {
  const { sent, tapped } = storedChanges();
  storeChanges({ sent, tapped: [...tapped.filter((earlier) => !isSameLine(earlier, change)), change] });
  clearTimeout(sendTimer);
  sendTimer = setTimeout(sendChanges, SEND_DELAY_MS);
}

/** Counts the mall's answers: each time it grows, pages that show the cart reload it. */
export const answerCount = ref(0);

let sending: Promise<boolean> | undefined;
/** Sends all changes, also those that the user makes meanwhile. Answers whether the mall has accepted all of them. */
export function sendChanges() {
  clearTimeout(sendTimer);
  return (sending ??= sendAll().finally(() => (sending = undefined)));
}

/** Counts the changes that the mall has refused. */
let refusals = 0;

/** The changes to send next. A change of an existing line is sent alone, as it has a call of its own. */
function nextBatch(tapped: CartChange[]): Batch {
  const ofExistingLine = tapped.find(({ cart_id }) => cart_id);
  return { key: randomKey(), list: ofExistingLine ? [ofExistingLine] : tapped };
}

async function sendAll() {
  const user = lastUserId();
  const before = { answers: answerCount.value, refusals };
  for (let changes = storedChanges(); hasChanges(changes); changes = storedChanges()) {
    const { sent, tapped } = changes;
    // First repeat a batch whose answer was lost.
    const batch = sent ?? nextBatch(tapped);
    if (!sent) storeChanges({ sent: batch, tapped: tapped.filter((line) => !batch.list.includes(line)) });
    if (!(await sendBatch(batch, user))) break;
    // The batch is answered: forget it, and keep what the user has changed meanwhile.
    storeChanges({ tapped: storedChanges().tapped });
    answerCount.value++;
  }
  if (answerCount.value > before.answers) void updateCartBadge();
  return !storedChanges().sent && refusals === before.refusals;
}

/**
 * Sends a batch, and answers whether it is settled: the mall has carried it out or refused it. If the mall refuses a
 * batch of several changes, each of them is sent again alone: the valid ones are carried out, and the user is told why
 * the others are refused.
 */
async function sendBatch({ key, list, isBroken }: Batch, user?: number): Promise<boolean> {
  // Another user has logged in meanwhile: these changes aren't theirs, and were removed with the earlier login.
  if (user !== lastUserId()) return false;
  // With a `cart_id`, the batch has only this change.
  const [{ cart_id: id, num }] = list as [CartChange];
  try {
    await withLogin(
      async () => void (await (id ? ask(editCart, { id, num, key }) : ask(quickCart, { key, list }))),
    );
  } catch (error) {
    // The mall has answered with a server error, but may have carried out the batch before that.
    const hasCrashed = error instanceof ServerBusy && error.mayBeProcessed;
    const isCrashRepeated = hasCrashed && isBroken;
    // Without a usable answer (`ServerBusy` is `Unreachable`, too) the batch stays stored, and is sent again later.
    if (error instanceof Unreachable && !isCrashRepeated) {
      const { sent, tapped } = storedChanges();
      if (hasCrashed && sent) storeChanges({ sent: { ...sent, isBroken: true }, tapped });
      // `reportActionError` would also say that the change may have to be repeated, but the app does that itself.
      showRefusal(error);
      return false;
    }
    const isLoginDeclined = refusalText(error) === LOGIN_FIRST;
    // A single change can't be split any further, and without a login the mall would refuse each change.
    if (list.length === 1 || isLoginDeclined) {
      refusals++;
      reportActionError(error);
    } else
      // If the network fails meanwhile, all lines are sent again later: setting the same number twice does no harm.
      for (const line of list)
        if (!(await sendBatch({ key: randomKey(), list: [line], isBroken }, user))) return false;
  }
  return true;
}

// `retry`: the network is back, or the user wants to try again.
listen('retry', () => void sendChanges());
