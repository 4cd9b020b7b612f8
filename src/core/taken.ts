import { drop, forms, refusedTickets, unanswered } from './once';
import { ask, Busy, hasArrived, reportFailure, saysNo, Unreachable } from './request';
import type { Call } from '@/resources/base/call';

/**
 * Whether the form that this call has sent last was taken after all, though its answer got lost. Then it is settled, and
 * whoever asks tells the person what came of it. Where the server can't say, that is undefined.
 */
export async function wasTaken({ path }: Call<never, unknown>) {
  const key = unanswered()[path];
  if (!key || forms.get(path)?.state === 'on its way') return false;
  const arrived = await hasArrived(key);
  if (!arrived) return arrived;
  forms.delete(path);
  drop(path);
  return true;
}

/**
 * Asks what has come of a call that has only handed out a ticket. A server's no is a no to both: the next try begins with
 * the first one.
 */
export async function askByTicket<Ticket extends object, Told>(call: Call<Ticket, Told>, ticket: Ticket) {
  try {
    return await ask(call, ticket);
  } catch (error) {
    if (saysNo(error)) refusedTickets.add(ticket);
    throw error;
  }
}

/** Tells of a failure that a quiet question has kept to itself. A busy server's words are told by whoever hears them. */
export const reportLate = (error: unknown) =>
  error instanceof Unreachable && !(error instanceof Busy)
    ? reportFailure(error.cause, false, error.mayBeDone)
    : error;
