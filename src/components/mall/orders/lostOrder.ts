import { refuse, useAction } from '@/core/actions';
import { drop, keep, refusedTickets, unanswered } from '@/core/once';
import { usePage, type Page } from '@/core/ownPage';
import { keepRecord } from '@/core/pages';
import { toAddress } from '@/core/routes';
import type { Submitted } from '@/resources/mall/orders/checkout';

/** Payment apps may send people back to the bare address of the page that has asked for the money. */
const aboutPage = ({ route, query }: Page) => `payment on ${toAddress(route, query)}`;

export function forgetOrder(page: Page, { token }: Submitted) {
  const about = aboutPage(page);
  if (unanswered()[about] === token) drop(about);
}

/** An order stays noted on the phone until its page has told what came of the payment, or the mall that there is none. */
export async function whileNoted(page: Page, submitted: Submitted, pay: () => Promise<unknown>) {
  keep(aboutPage(page), submitted.token);
  try {
    await pay();
    forgetOrder(page, submitted);
  } catch (error) {
    if (refusedTickets.has(submitted)) forgetOrder(page, submitted);
    throw error;
  }
}

/**
 * For each page that has something paid: what was ordered there before the page got lost is paid first, or told to be. The
 * answer belongs where the page loads, so that nobody can pay anew meanwhile; it says whether there was such an order.
 */
export function useLostOrder(pay: (lost: Submitted) => unknown) {
  const page = usePage();
  const isNoted = () => Boolean(token) && unanswered()[aboutPage(page)] === token;
  const token = unanswered()[aboutPage(page)] ?? '';
  const goOn = useAction(async () => {
    // Should the mall refuse to name its payment once more, it is paid or closed.
    keepRecord(page, { named: token }, true);
    await pay({ token });
  });
  let going: Promise<void> | undefined;
  return async () => {
    if (!isNoted()) return false;
    // The page loads again whenever the app comes to the front, as it does from a payment app.
    await (going ??= goOn.run());
    going = undefined;
    if (isNoted()) refuse('');
    return true;
  };
}
