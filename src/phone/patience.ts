/**
 * The time for the user to answer a permission prompt of the browser, in ms. Some browsers never report an ignored
 * prompt.
 */
export const PERMISSION_TIMEOUT_MS = 15_000;

/** Thrown by `withTimeout` after its time limit; the answer may still come. */
export const NO_ANSWER = new Error('No answer');

/** Rejects with `NO_ANSWER` if there is no answer within `patience` ms: some browser functions never respond. */
export const withTimeout = <T>(answer: Promise<T>, patience: number) =>
  Promise.race([answer, new Promise<never>((_, reject) => setTimeout(reject, patience, NO_ANSWER))]);
