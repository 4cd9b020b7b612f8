import { ABANDONED, refuse } from '@/core/actions';
import { poll } from '@/core/poll';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';
import { askByTicket } from '@/core/lostSubmission';
import type { Call } from '@/resources/base/call';
import type { Queued, Ticket } from '@/resources/mall/ticket';

/** For a minute: `poll` asks once a second. */
const MAX_POLLS = 60;

/**
 * Waits for the result of a request that the mall has put into a queue: at first it has only answered a ticket. The
 * action ends without a message if the user opens another page, and with one if there is no result after a minute.
 */
export async function awaitTicketResult<Told extends object>(
  call: Call<Ticket, Told | Queued>,
  ticket: Ticket,
  page: Page,
): Promise<Told> {
  const result = await poll(async () => {
    const answer = await askByTicket(call, ticket);
    if (page !== stack.top) refuse(ABANDONED);
    // `retry`: the request is still in the queue.
    return 'retry' in answer && answer.retry ? undefined : (answer as Told);
  }, MAX_POLLS);
  return result ?? refuse('参与的人太多，请稍后再来看结果');
}
