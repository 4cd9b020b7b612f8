import { own } from './call';

/** Whether the submission with this idempotency key has been processed; null if the server can't tell. */
export const checkSubmission = own<{ key: string }, boolean | null>('/sent', {
  // Servers that don't know this call may answer anything. An answer without the usual `code` is no refusal: it only
  // means that the server can't tell.
  accepts: (answer) => Object(answer).code === undefined,
});
