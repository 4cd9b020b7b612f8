import { dropKey, submissions, refusedTickets, unansweredKeys } from './idempotency';
import { ask, ServerBusy, wasProcessed, reportNetworkFailure, isRefusal, Unreachable } from './request';
import type { Call } from '@/resources/base/call';

/**
 * For requests whose outcome isn't settled yet: the answer was lost, or is only a ticket, or the user hasn't been told
 * of the failure.
 */

/**
 * Asks the server whether the last form that was sent by this call has succeeded although its answer was lost. Returns
 * undefined if the server can't tell. After a true the app forgets the submission, and the caller has to tell the user.
 */
export async function resolveLostSubmission({ path }: Call<never, unknown>) {
  // This doesn't find submissions of calls with an `about`, which aren't stored by the path alone.
  const key = unansweredKeys()[path];
  // No answer was lost, or it may still come.
  if (!key || submissions.get(path)?.state === 'pending') return false;
  const isProcessed = await wasProcessed(key);
  // Not processed, or the server can't tell: keep the key. The server is asked again before the next form is sent.
  if (!isProcessed) return isProcessed;
  submissions.delete(path);
  dropKey(path);
  return true;
}

/**
 * Asks for the result of an earlier call that has only answered a ticket. If the server refuses the ticket, the earlier
 * call counts as refused, too: the next try sends it again, with a new idempotency key. `ticket` must be that call's
 * answer itself, not a copy: `refusedTickets` compares by identity.
 */
export async function askByTicket<Ticket extends object, Told>(call: Call<Ticket, Told>, ticket: Ticket) {
  try {
    return await ask(call, ticket);
  } catch (error) {
    if (isRefusal(error)) refusedTickets.add(ticket);
    throw error;
  }
}

/**
 * If a `quiet` request has failed because of the network, tells the user now. Returns the error, for the caller to
 * throw. Other errors, and `ServerBusy`, are returned as they are: the user's action shows their message.
 */
export const reportSuppressedFailure = (error: unknown) =>
  error instanceof Unreachable && !(error instanceof ServerBusy)
    ? // False: no longer quiet.
      reportNetworkFailure(error.cause, false, error.mayBeProcessed)
    : error;
