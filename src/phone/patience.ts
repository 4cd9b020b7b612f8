/** In milliseconds: how long people have for a question of the browser's. Some never tell that it was left unanswered. */
export const LONGEST_QUESTION = 15_000;

/** What was asked has stayed silent: it may still answer. */
export const NO_ANSWER = new Error('No answer');

/** Hosts of web pages may leave a call unanswered for ever: after so many milliseconds that is a no. */
export const inTime = <T>(answer: Promise<T>, patience: number) =>
  Promise.race([answer, new Promise<never>((_, reject) => setTimeout(reject, patience, NO_ANSWER))]);
