import { listen } from './events';
import { getStorageSync, lastUserId, removeStorageSync, setStorageSync } from './storage';

/**
 * Idempotency keys: a form that creates a record is sent with a random key, and the server creates one record per key,
 * however often the request arrives.
 *
 * - If an answer was lost and the page is still open, sending the same values again reuses the key. The server is asked
 *   first: if it doesn't know keys, the user may cancel the resend.
 * - If the values have changed by then, or the page was closed, the server is first asked whether it has processed the
 *   unanswered key. If so, the user is told, and nothing is sent.
 * - Some servers don't know keys. Then the user is asked before anything is sent again that may have arrived.
 *
 * A submission is settled once the user knows whether it has created a record. Each call has one latest submission. If
 * users may create several records at the same time, the call's `about` tells them apart; the call's path and that
 * value make the `scope`.
 */
interface Submission {
  key: string;
  /** The values as JSON, and the key of the page that has sent them. */
  values: string;
  page?: string;
  /** Counts all submissions, so that an action can tell its own from earlier ones. */
  number: number;
  state: 'pending' | 'unanswered' | 'answered';
  /**
   * Set if the user has left the page before the answer came. If it has closed, a user who comes back and sends the
   * same values means the same record. If it is a tab, which stays open, they mean a new one.
   */
  left?: 'closed' | 'open';
  response?: Promise<unknown>;
  answer?: unknown;
}

/** The latest submission of each scope. */
export const submissions = new Map<string, Submission>();

/**
 * Unanswered submissions before the latest one. Once that is settled, the server is asked about these, latest first.
 */
const replacedSubmissions = new Map<string, Submission[]>();

/** Answers that only handed out a ticket, where the server has refused that ticket later. */
export const refusedTickets = new WeakSet<object>();

let count = 0;
export const submissionCount = () => count;

let pageInFront: () => string | undefined = () => undefined;
export const providePageKey = (getKey: typeof pageInFront) => void (pageInFront = getKey);

const forgetAnswered = (matches: (one: Submission) => boolean) =>
  submissions.forEach((one, scope) => one.state === 'answered' && matches(one) && submissions.delete(scope));
/** Called when an action has succeeded: the same values sent again then mean a new record. */
export const forgetSubmissionsSince = (start: number) =>
  forgetAnswered(({ number, left }) => number > start && !left);
export function markPageLeft(page: string, isClosed = true) {
  forgetAnswered((one) => one.page === page);
  for (const one of submissions.values()) if (one.page === page) one.left ??= isClosed ? 'closed' : 'open';
}

/** Unanswered keys by scope. They are stored for the time after a reload; the values are personal, and aren't. */
const UNANSWERED = 'unanswered';
export const unansweredKeys = (): Record<string, string | undefined> => getStorageSync(UNANSWERED) || {};
export const storeKey = (scope: string, key: string) =>
  setStorageSync(UNANSWERED, { ...unansweredKeys(), [scope]: key });
/** Removes the key of an answered submission; the one that it has replaced is next. */
export function dropKey(scope: string) {
  const next = replacedSubmissions.get(scope)?.at(-1);
  if (next) return storeKey(scope, next.key);
  const { [scope]: _, ...others } = unansweredKeys();
  if (Object.keys(others).length) setStorageSync(UNANSWERED, others);
  else removeStorageSync(UNANSWERED);
}

// The next user must not hear of the last one's forms.
listen('loggedOut', () => {
  submissions.clear();
  replacedSubmissions.clear();
  removeStorageSync(UNANSWERED);
});

/** `crypto.randomUUID` is missing on pages without https. */
export const randomKey = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('');

interface Transport<Answer> {
  send: (key: string) => Promise<Answer>;
  /** Whether the server has processed an earlier submission; where it can't tell, the user is asked, and may cancel. */
  wasProcessed: (key: string) => Promise<boolean>;
  /** Ends the action with the news that an earlier submission has succeeded; `isOwn`: it came from the same page. */
  reportEarlier: (isOwn: boolean) => never;
  /**
   * Whether the error proves that no record was created, not even by an earlier request with the same key (`isResend`).
   */
  isSurelyUnprocessed: (error: unknown, isResend: boolean) => boolean;
}

/** The earlier submission that has to be settled before this page sends another one in the same scope. */
function submissionToSettle(scope: string, page?: string) {
  const latest = submissions.get(scope);
  const isSettled =
    latest?.state === 'answered' && (latest.page !== page || refusedTickets.has(Object(latest.answer)));
  if (latest && !isSettled) return latest;
  const replaced = replacedSubmissions.get(scope)?.pop();
  if (replaced) submissions.set(scope, replaced);
  return replaced;
}

/**
 * Notes a submission without an answer, to be settled before the next one. If a later one has no answer yet either,
 * this one waits behind it.
 */
function settleLater(scope: string, submission: Submission) {
  const latest = submissions.get(scope);
  if (latest && latest !== submission && latest.state !== 'answered') {
    replacedSubmissions.set(scope, [...(replacedSubmissions.get(scope) ?? []), submission]);
    return;
  }
  submissions.set(scope, submission);
  storeKey(scope, submission.key);
}

/** Sends the values so that they create one record, whatever gets lost on the way. */
export async function sendOnce<Answer>(
  scope: string,
  input: unknown,
  transport: Transport<Answer>,
): Promise<Answer> {
  const [values, page, user] = [JSON.stringify(input), pageInFront(), lastUserId()];
  // After a reload the key still tells which page has sent it. Some servers only have room for short keys.
  const prefix = `${page}`.slice(0, 8);
  const last = submissionToSettle(scope, page);
  // The page is still open while the last one is pending: the user wants another record, even with the same values.
  const isSeparate = last?.state === 'pending' && last.left !== 'closed';
  const isResend = last && !isSeparate && last.values === values && last.page === page;
  // The same form again, whose answer is there or still expected: use that one.
  if (isResend && last.state !== 'unanswered') {
    Object.assign(last, { number: ++count, left: undefined });
    return last.response as Promise<Answer>;
  }
  // The user has closed the page, come back and changed the values: wait for the first answer, then start over.
  if (last?.state === 'pending' && !isSeparate && last.page === page) {
    await last.response?.catch(() => {});
    return sendOnce(scope, input, transport);
  }
  // The form was sent, but its page stayed open, and the user has changed the values: tell them about the success.
  if (last?.state === 'answered') {
    submissions.delete(scope);
    transport.reportEarlier(true);
  }
  // An answer was lost, in this page or before a reload: ask the server about it.
  const openKey = last ? last.state === 'unanswered' && last.key : unansweredKeys()[scope];
  const wasProcessed = openKey && (await transport.wasProcessed(openKey));
  if (openKey && !isResend) {
    submissions.delete(scope);
    dropKey(scope);
    if (wasProcessed) transport.reportEarlier(openKey.startsWith(prefix));
  }

  const key = isResend ? last.key : prefix + randomKey();
  const submission: Submission = { key, values, page, number: ++count, state: 'pending' };
  submissions.set(scope, submission);
  storeKey(scope, key);
  try {
    const response = transport.send(key);
    submission.response = response;
    const answer = await response;
    Object.assign(submission, { state: 'answered', answer });
    if (submission.left === 'open') forgetAnswered((one) => one === submission);
    return answer;
  } catch (error) {
    if (transport.isSurelyUnprocessed(error, Boolean(isResend))) {
      if (submissions.get(scope) === submission) submissions.delete(scope);
    } else {
      submission.state = 'unanswered';
      if (user === lastUserId()) settleLater(scope, submission);
    }
    throw error;
  } finally {
    // A later submission may have stored its own key by now.
    if (submission.state !== 'unanswered' && unansweredKeys()[scope] === key) dropKey(scope);
  }
}
