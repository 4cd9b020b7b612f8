import { ABANDONED, refuse } from '@/core/actions';
import { poll } from '@/core/poll';
import type { Page } from '@/core/ownPage';
import { stack } from '@/core/pages';
import { askByTicket } from '@/core/lostSubmission';
import type { Call } from '@/resources/base/call';
import type { Queued, Ticket } from '@/resources/mall/ticket';

/** Waits for what comes of a ticket. Whoever goes on to another page hears no more of it; after a minute they learn why. */
export async function resultOf<Told extends object>(
  call: Call<Ticket, Told | Queued>,
  ticket: Ticket,
  page: Page,
): Promise<Told> {
  const told = await poll(async () => {
    const answer = await askByTicket(call, ticket);
    if (page !== stack.top) refuse(ABANDONED);
    return 'retry' in answer && answer.retry ? undefined : (answer as Told);
  }, 60);
  return told ?? refuse('参与的人太多，请稍后再来看结果');
}
