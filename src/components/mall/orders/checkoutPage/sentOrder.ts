import { dropKey, storeKey, randomKey, refusedTickets, unansweredKeys } from '@/core/idempotency';
import type { Page } from '@/core/ownPage';
import { keepRecord } from '@/core/pages';
import { checkBeforeResend, isSurelyUnprocessed, wasProcessed, AlreadySubmitted } from '@/core/request';
import type { Submitted } from '@/resources/mall/orders/checkout';

/** The part of the page's record that lets a reloaded page find its order again. */
interface SentOrder {
  /** The idempotency key of the form as it is now. */
  key?: string;
  /** The idempotency key of the form that was sent last, unless the mall has refused that. */
  sent?: string;
  /** The mall's answer to the form that was sent last. */
  made?: Submitted;
  /** The token of the order whose payment the mall has prepared; `payOrder` sets it. */
  named?: string;
}

/** The name under which the key of the last unanswered order is stored for later pages. */
const SUBJECT = 'order';
const forgetUnanswered = (key?: string) => unansweredKeys()[SUBJECT] === key && dropKey(SUBJECT);

/**
 * The notes of a checkout page about the order that it has sent, so that the order is made and paid only once, even if
 * an answer is lost or the page is reloaded.
 */
export function useSentOrder(page: Page) {
  const record = () => Object(page.record) as SentOrder;
  /** Stores changes at once, so that no crash can lead to a second order. */
  const storeNow = (changes: SentOrder) => keepRecord(page, changes, true);
  /** The idempotency key: the mall makes one order for each. A new order needs a change by the user. */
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

    /** Whether the order was made with the form as it is now. Asked after a reload, or if the answer was lost. */
    isMade: async () => isSent() && Boolean(record().made || (await wasProcessed(key))),

    /**
     * Whether an order was made before the user changed the form. If no server can tell, the user decides whether to
     * order again.
     */
    async wasMadeBefore() {
      const { sent, made } = record();
      const isMade = sent && (made || (await checkBeforeResend(sent)));
      // If the form is unchanged, the user can go on with this order.
      if (!isMade || isSent()) return false;
      forgetUnanswered(sent);
      return true;
    },

    /** Whether the mall has prepared the payment: then its result can be seen in the list of orders. */
    isPaymentPrepared() {
      const { made, named: preparedToken } = record();
      return Boolean(made) && made?.token === preparedToken;
    },

    /** Ends the action with a message if an order of an earlier page was made although its answer was lost. */
    async reportLostOrder() {
      const lostKey = unansweredKeys()[SUBJECT];
      if (record().sent || !lostKey) return;
      const isMade = await checkBeforeResend(lostKey);
      forgetUnanswered(lostKey);
      if (isMade) throw new AlreadySubmitted();
    },

    /** Sends the order, unless it was already made. */
    async send(submit: () => Promise<Submitted>) {
      const { made } = record();
      const [sentKey, isResend] = [key, isSent()];
      if (made && isResend) return made;
      storeNow({ key, sent: key, made: undefined });
      storeKey(SUBJECT, sentKey);
      try {
        const submitted = await submit();
        storeNow({ made: submitted });
        forgetUnanswered(sentKey);
        return submitted;
      } catch (error) {
        if (isSurelyUnprocessed(error, isResend)) {
          storeNow({ sent: undefined });
          forgetUnanswered(sentKey);
        }
        throw error;
      }
    },

    /**
     * Lets the user pay. The answer to a submitted order is a ticket, with which the mall is asked for the payment. If
     * the mall refuses the ticket, there is no order, and the next tap creates a new one.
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
