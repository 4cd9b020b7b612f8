import { own } from './call';

/** Whether the submission with this idempotency key has been processed; null if the server can't tell. */
export const checkSubmission = own<{ key: string }, boolean | null>('/sent', {
  // Servers that don't know this call may answer anything. An answer without the usual `code` mustn't count as a
  // refusal. It is accepted, and as it has no `data`, the result is empty: the server can't tell.
  accepts: (answer) => Object(answer).code === undefined,
});
