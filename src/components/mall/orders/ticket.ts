import { ABANDONED, refuse } from '@/core/actions';
import { poll } from '@/core/poll';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';
import { askByTicket } from '@/core/lostSubmission';
import type { Call } from '@/resources/base/call';
import type { Queued, Ticket } from '@/resources/mall/ticket';

/** The mall is asked once a second. */
const MAX_POLLS = 60;

/**
 * Waits for the result of a request for which the mall first answers a ticket, for a minute at most. The action ends
 * without a message if the user opens another page.
 */
export async function awaitTicketResult<Told extends object>(
  call: Call<Ticket, Told | Queued>,
  ticket: Ticket,
  page: Page,
): Promise<Told> {
  const result = await poll(async () => {
    const answer = await askByTicket(call, ticket);
    if (page !== stack.top) refuse(ABANDONED);
    return 'retry' in answer && answer.retry ? undefined : (answer as Told);
  }, MAX_POLLS);
  return result ?? refuse('参与的人太多，请稍后再来看结果');
}
