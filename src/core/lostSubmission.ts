import { dropKey, submissions, refusedTickets, unansweredKeys } from './idempotency';
import { ask, ServerBusy, wasProcessed, reportNetworkFailure, isRefusal, Unreachable } from './request';
import type { Call } from '@/resources/base/call';

/**
 * Whether the last form that was sent by this call has succeeded although its answer was lost. Asks the server, which
 * may know it by its idempotency key; undefined if the server can't tell. After a true, the form is forgotten, and the
 * caller has to tell the user.
 */
export async function resolveLostSubmission({ path }: Call<never, unknown>) {
  const key = unansweredKeys()[path];
  // No answer was lost, or it may still come.
  if (!key || submissions.get(path)?.state === 'pending') return false;
  const isProcessed = await wasProcessed(key);
  // False or undefined: the next submission asks again.
  if (!isProcessed) return isProcessed;
  submissions.delete(path);
  dropKey(path);
  return true;
}

/**
 * Asks for the result of an earlier call that has only answered a ticket. `ticket` must be that answer itself, not a
 * copy. If the server refuses the ticket, the earlier call counts as refused, too: the next try sends it again, with a
 * new idempotency key.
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
 * For the error of a `quiet` request, which doesn't tell the user about a network failure: tells the user now, and
 * returns the error to throw. Other errors, also that of a busy server, are returned as they are: they have a message,
 * which the user's action shows.
 */
export const reportSuppressedFailure = (error: unknown) =>
  error instanceof Unreachable && !(error instanceof ServerBusy)
    ? // False: no longer quiet.
      reportNetworkFailure(error.cause, false, error.mayBeProcessed)
    : error;
