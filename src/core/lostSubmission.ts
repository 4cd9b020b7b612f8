import { dropKey, submissions, refusedTickets, unansweredKeys } from './idempotency';
import { ask, ServerBusy, wasProcessed, reportNetworkFailure, isRefusal, Unreachable } from './request';
import type { Call } from '@/resources/base/call';

/**
 * Asks the server whether the last submission of this call succeeded although its answer was lost. If so, its key is
 * dropped, and the caller tells the user. Answers undefined if the server can't tell.
 */
export async function resolveLostSubmission({ path }: Call<never, unknown>) {
  const key = unansweredKeys()[path];
  if (!key || submissions.get(path)?.state === 'pending') return false;
  const isProcessed = await wasProcessed(key);
  if (!isProcessed) return isProcessed;
  submissions.delete(path);
  dropKey(path);
  return true;
}

/**
 * Asks for the result of an earlier call that has only handed out a ticket. If the server refuses the ticket, that
 * earlier call counts as refused, too: the next try sends it again, with a new key.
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
 * Shows a network failure that a `quiet` request has suppressed, and answers the error to throw. The message of a busy
 * server is shown by whatever catches that error.
 */
export const reportSuppressedFailure = (error: unknown) =>
  error instanceof Unreachable && !(error instanceof ServerBusy)
    ? reportNetworkFailure(error.cause, false, error.mayBeProcessed)
    : error;
