import { listen } from './events';
import { getStorageSync, lastUserId, removeStorageSync, setStorageSync } from './storage';

/**
 * Idempotency keys: a form that creates a record is sent with a random key, and the server creates one record per key,
 * however often the request arrives.
 *
 * - As long as the page stays open, sending the same values again reuses the key, even after a lost answer.
 * - If the values have changed, or the page was closed, the server is first asked about the unanswered key. If that
 *   submission has succeeded, the user is told.
 * - Some servers don't know keys. Then the user is asked before anything is sent again that may have arrived.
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
   * Set if the user has left the page before the answer came. After a closed page the same values mean the same record;
   * a tab stays open, and the user goes on there.
   */
  left?: 'closed' | 'open';
  response?: Promise<unknown>;
  answer?: unknown;
}

/** The latest submission of each subject: a call, or the thing that it is about. */
export const submissions = new Map<string, Submission>();

/**
 * Unanswered submissions that a later one has replaced: the server is asked about them after that one, latest first.
 */
const replacedSubmissions = new Map<string, Submission[]>();

/** Answers that only handed out a ticket, where the server has refused that ticket later. */
export const refusedTickets = new WeakSet<object>();

let count = 0;
export const submissionCount = () => count;

let pageInFront: () => string | undefined = () => undefined;
export const providePageKey = (getKey: typeof pageInFront) => void (pageInFront = getKey);

const forgetAnswered = (matches: (one: Submission) => boolean) =>
  submissions.forEach(
    (one, subject) => one.state === 'answered' && matches(one) && submissions.delete(subject),
  );
/** Called when an action has succeeded: the same values sent again then mean a new record. */
export const forgetSubmissionsSince = (start: number) =>
  forgetAnswered(({ number, left }) => number > start && !left);
export function markPageLeft(page: string, isClosed = true) {
  forgetAnswered((one) => one.page === page);
  for (const one of submissions.values()) if (one.page === page) one.left ??= isClosed ? 'closed' : 'open';
}

/** Unanswered keys by subject. They are stored for the time after a reload; the values are personal, and aren't. */
const UNANSWERED = 'unanswered';
export const unansweredKeys = (): Record<string, string | undefined> => getStorageSync(UNANSWERED) || {};
export const storeKey = (subject: string, key: string) =>
  setStorageSync(UNANSWERED, { ...unansweredKeys(), [subject]: key });
/** Removes the key of an answered submission; the one that it has replaced is next. */
export function dropKey(subject: string) {
  const next = replacedSubmissions.get(subject)?.at(-1);
  if (next) return storeKey(subject, next.key);
  const { [subject]: _, ...others } = unansweredKeys();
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

/** The submission that has to be clarified before this page sends another one about the same subject. */
function openSubmission(subject: string, page?: string) {
  const latest = submissions.get(subject);
  const isSettled =
    latest?.state === 'answered' && (latest.page !== page || refusedTickets.has(Object(latest.answer)));
  if (latest && !isSettled) return latest;
  const replaced = replacedSubmissions.get(subject)?.pop();
  if (replaced) submissions.set(subject, replaced);
  return replaced;
}

/**
 * Notes a submission without an answer: it is clarified before the next one, or after a later one that is still open.
 */
function clarifyLater(subject: string, submission: Submission) {
  const latest = submissions.get(subject);
  if (latest && latest !== submission && latest.state !== 'answered') {
    replacedSubmissions.set(subject, [...(replacedSubmissions.get(subject) ?? []), submission]);
    return;
  }
  submissions.set(subject, submission);
  storeKey(subject, submission.key);
}

/** Sends the values so that they create one record, whatever gets lost on the way. */
export async function sendOnce<Answer>(
  subject: string,
  input: unknown,
  transport: Transport<Answer>,
): Promise<Answer> {
  const [values, page, user] = [JSON.stringify(input), pageInFront(), lastUserId()];
  // After a reload the key still tells which page has sent it. Some servers only have room for short keys.
  const prefix = `${page}`.slice(0, 8);
  const last = openSubmission(subject, page);
  const continues = last?.state === 'pending' && last.left !== 'closed';
  const isResend = last && !continues && last.values === values && last.page === page;
  if (isResend && last.state !== 'unanswered') {
    Object.assign(last, { number: ++count, left: undefined });
    return last.response as Promise<Answer>;
  }
  if (last?.state === 'pending' && !continues && last.page === page) {
    // The values have changed since: wait for the answer to the first ones.
    await last.response?.catch(() => {});
    return sendOnce(subject, input, transport);
  }
  if (last?.state === 'answered') {
    submissions.delete(subject);
    transport.reportEarlier(true);
  }
  const openKey = last ? last.state === 'unanswered' && last.key : unansweredKeys()[subject];
  const wasProcessed = openKey && (await transport.wasProcessed(openKey));
  if (openKey && !isResend) {
    submissions.delete(subject);
    dropKey(subject);
    if (wasProcessed) transport.reportEarlier(openKey.startsWith(prefix));
  }

  const key = isResend ? last.key : prefix + randomKey();
  const submission: Submission = { key, values, page, number: ++count, state: 'pending' };
  submissions.set(subject, submission);
  storeKey(subject, key);
  try {
    const response = transport.send(key);
    submission.response = response;
    const answer = await response;
    Object.assign(submission, { state: 'answered', answer });
    if (submission.left === 'open') forgetAnswered((one) => one === submission);
    return answer;
  } catch (error) {
    if (transport.isSurelyUnprocessed(error, Boolean(isResend))) {
      if (submissions.get(subject) === submission) submissions.delete(subject);
    } else {
      submission.state = 'unanswered';
      if (user === lastUserId()) clarifyLater(subject, submission);
    }
    throw error;
  } finally {
    // A later submission may have stored its own key by now.
    if (submission.state !== 'unanswered' && unansweredKeys()[subject] === key) dropKey(subject);
  }
}
