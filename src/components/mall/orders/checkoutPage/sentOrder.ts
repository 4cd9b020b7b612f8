import { dropKey, storeKey, randomKey, refusedTickets, unansweredKeys } from '@/core/idempotency';
import type { Page } from '@/core/ownPage';
import { keepRecord } from '@/core/pages';
import { checkBeforeResend, isSurelyUnprocessed, wasProcessed, AlreadySubmitted } from '@/core/request';
import type { Submitted } from '@/resources/mall/orders/checkout';

/** What a reload finds again. */
interface Kept {
  key?: string;
  /** The key of the form that was sent last, as long as nobody has refused it. */
  sent?: string;
  /** What has come of that. */
  made?: Submitted;
  /** The token of the order for which the mall has named a payment: `payOrder` says so. */
  named?: string;
}

/** By which the last order without an answer is known to the pages after this one. */
const LAST = 'order';
const forget = (key?: string) => unansweredKeys()[LAST] === key && dropKey(LAST);

/** What a checkout page remembers of the order that it has sent: whatever gets lost, it is made and paid once. */
export function useSentOrder(page: Page) {
  const kept = () => Object(page.record) as Kept;
  /** One order is made for each key: another one needs a change by the person. */
  let key = kept().key ?? randomKey();
  const isSent = () => kept().sent === key;

  return {
    key: () => key,
    /** The form has been sent as it stands. */
    isSent,
    /** The person has changed it. */
    change() {
      key = randomKey();
      keepRecord(page, { key });
    },

    /** It has been ordered as it stands, and the page was loaded anew or never heard of it. */
    isMade: async () => isSent() && Boolean(kept().made || (await wasProcessed(key))),

    /** It was changed after it had been ordered. Where no server can say, the person decides whether it goes out again. */
    async wasMadeBefore() {
      const { sent, made } = kept();
      const isMade = sent && (made || (await checkBeforeResend(sent)));
      if (!isMade || isSent()) return false;
      forget(sent);
      return true;
    },

    /** The mall has asked for its money: whatever has come of that, the order tells. */
    isNamed() {
      const { made, named } = kept();
      return Boolean(made) && made?.token === named;
    },

    /** Whoever orders anew on another page hears first of the order that got lost on the last one. */
    async askOfLast() {
      const last = unansweredKeys()[LAST];
      if (kept().sent || !last) return;
      const isMade = await checkBeforeResend(last);
      forget(last);
      if (isMade) throw new AlreadySubmitted();
    },

    /** Sends it, unless it has been made. */
    async send(submit: () => Promise<Submitted>) {
      const { made } = kept();
      const [mine, again] = [key, isSent()];
      if (made && again) return made;
      keepRecord(page, { key, sent: key, made: undefined }, true);
      storeKey(LAST, mine);
      try {
        const submitted = await submit();
        keepRecord(page, { made: submitted }, true);
        forget(mine);
        return submitted;
      } catch (error) {
        if (isSurelyUnprocessed(error, again)) {
          keepRecord(page, { sent: undefined }, true);
          forget(mine);
        }
        throw error;
      }
    },

    /** Has it paid. Where the mall refuses to name a payment there is no order, and the next tap makes one. */
    async pay(submitted: Submitted, pay: () => unknown) {
      try {
        await pay();
      } catch (error) {
        if (refusedTickets.has(submitted)) {
          key = randomKey();
          keepRecord(page, { key, sent: undefined, made: undefined }, true);
        }
        throw error;
      }
    },
  };
}
