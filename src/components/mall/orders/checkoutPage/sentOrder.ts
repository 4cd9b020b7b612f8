import { dropKey, storeKey, randomKey, refusedTickets, unansweredKeys } from '@/core/idempotency';
import type { Page } from '@/core/ownPage';
import { keepRecord } from '@/core/pages';
import { checkBeforeResend, isSurelyUnprocessed, wasProcessed, AlreadySubmitted } from '@/core/request';
import type { Submitted } from '@/resources/mall/orders/checkout';

/** The part of the checkout page's record that lets the page find its order again after a reload. */
interface SentOrder {
  /** The idempotency key of the form as it is now. */
  key?: string;
  /** The idempotency key of the form that was sent last. Deleted if the mall has refused that form. */
  sent?: string;
  /** The mall's answer to the form that was sent last. */
  made?: Submitted;
  /** The token of the order whose payment the mall has prepared; `payOrder` sets it. */
  named?: string;
}

/** The name under which the app stores the key of the last order without an answer, for checkout pages opened later. */
const SCOPE = 'order';
/** Deletes the stored key, if it is this one. */
const forgetUnanswered = (key?: string) => unansweredKeys()[SCOPE] === key && dropKey(SCOPE);

/**
 * Sends the order of a checkout page, and notes in the page's record how far it has come. So the order is created and
 * paid only once, even if an answer is lost or the page is reloaded.
 *
 * When the user submits the order, the page calls these functions:
 *
 * 1. `isPaymentPrepared`, `wasMadeBefore` and `reportLostOrder`: does an order exist already? Then no other is sent.
 * 2. `send`, and then `pay`.
 *
 * Each time that the page loads prices, as after a reload, it first calls `isMade`: an order that exists already only
 * has to be paid.
 */
export function useSentOrder(page: Page) {
  const record = () => Object(page.record) as SentOrder;
  /** Stores changes at once, so that no crash can lead to a second order. */
  const storeNow = (changes: SentOrder) => keepRecord(page, changes, true);
  /** The idempotency key: the mall creates one order for each key. It changes when the user changes the form. */
  let key = record().key ?? randomKey();
  const isSent = () => record().sent === key;

  return {
    key: () => key,
    /** Whether the form was sent, and hasn't been changed since. */
    isSent,
    /** The user has changed the form: that is a new order. */
    renewKey() {
      key = randomKey();
      keepRecord(page, { key });
    },

    /**
     * Whether the mall has created an order from the form as it is now. If its answer was lost, the server is asked;
     * false if the server can't tell.
     */
    isMade: async () => isSent() && Boolean(record().made || (await wasProcessed(key))),

    /**
     * Whether the mall has created an order from this page before the user changed the form. If the server can't tell,
     * the user decides whether to order again.
     */
    async wasMadeBefore() {
      const { sent, made } = record();
      // Also checks an unchanged form: some malls ignore the key, and would create a second order.
      const hasOrder = sent && (made || (await checkBeforeResend(sent)));
      // If the form is unchanged, the user can go on with this order.
      if (!hasOrder || isSent()) return false;
      forgetUnanswered(sent);
      return true;
    },

    /** Whether the mall has prepared the payment: then its result can be seen in the list of orders. */
    isPaymentPrepared() {
      const { made, named: preparedToken } = record();
      return Boolean(made) && made?.token === preparedToken;
    },

    /**
     * If the answer to an order of an earlier page was lost, but the order exists: tells the user, and ends the action.
     */
    async reportLostOrder() {
      const lostKey = unansweredKeys()[SCOPE];
      // If this page has sent an order itself, `wasMadeBefore` checks that one.
      if (record().sent || !lostKey) return;
      const hasOrder = await checkBeforeResend(lostKey);
      forgetUnanswered(lostKey);
      if (hasOrder) throw new AlreadySubmitted();
    },

    /** Sends the order. If the mall has already created it, only answers what the mall has said then. */
    async send(submit: () => Promise<Submitted>) {
      const { made } = record();
      // The user may change the form while it is being sent: that renews `key`.
      const [sentKey, isResend] = [key, isSent()];
      if (made && isResend) return made;
      storeNow({ key, sent: key, made: undefined });
      storeKey(SCOPE, sentKey);
      try {
        const submitted = await submit();
        storeNow({ made: submitted });
        forgetUnanswered(sentKey);
        return submitted;
      } catch (error) {
        // The error proves that there is no order. After a resend only a refusal proves it, as the first request may
        // have arrived.
        if (isSurelyUnprocessed(error, isResend)) {
          storeNow({ sent: undefined });
          forgetUnanswered(sentKey);
        }
        throw error;
      }
    },

    /**
     * Lets the user pay. `submitted` is only a ticket, with which `pay` asks the mall for the payment. If the mall
     * refuses the ticket, there is no order, and the next tap sends a new one.
     */
    async pay(submitted: Submitted, pay: () => unknown) {
      try {
        await pay();
      } catch (error) {
        if (refusedTickets.has(submitted)) {
          key = randomKey();
          storeNow({ key, sent: undefined, made: undefined });
        }
        throw error;
      }
    },
  };
}
