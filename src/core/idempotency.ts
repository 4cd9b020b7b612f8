import { listen } from './events';
import { getStorageSync, lastUserId, removeStorageSync, setStorageSync } from './storage';

/**
 * Idempotency keys: a form that creates a record is sent with a random key, and the server creates one record per key,
 * however often the request arrives. If an answer was lost, the app asks the server whether it has processed that key,
 * before it sends the user's next submission:
 *
 * - If the same page sends the same values again, it reuses the key. The server then answers with the first record, or
 *   creates it now.
 * - If the values or the page are others, and the server has processed the lost submission, the user is told so, and
 *   nothing is sent. If the server hasn't, the new form is sent with a new key.
 * - Some servers don't know keys, and can't tell. Then the user decides whether to send again.
 *
 * A submission is settled once the user knows whether it has created a record. Submissions are compared within a
 * `scope`, usually a call's path. If users may create several records by one call at the same time, the scope also has
 * the value of the call's `about`, such as the goods' id.
 */

/** A form that was sent. */
interface Submission {
  /** The idempotency key. */
  key: string;
  /** The values as JSON. */
  values: string;
  /** The key of the page that has sent the form. */
  page?: string;
  /** The number of this submission among all, by which an action tells its own submissions from earlier ones. */
  number: number;
  /**
   * "unanswered": the request has failed, but the server may have processed it. "answered": it has succeeded; such a
   * submission is kept until the user's whole action has succeeded. Refused ones are deleted at once.
   */
  state: 'pending' | 'unanswered' | 'answered';
  /**
   * Set if the user has left the page before the answer came.
   *
   * - "closed": the page has closed. A user who opens it again by the browser's "forward", and sends the same values,
   *   means the same record.
   * - "open": the page is a tab, which stays open. The same values then mean a new record.
   */
  left?: 'closed' | 'open';
  /** The request, which resolves with the `answer`. */
  response?: Promise<unknown>;
  answer?: unknown;
}

/** The latest submission of each scope. */
export const submissions = new Map<string, Submission>();

/**
 * Unanswered submissions before the latest one, by scope. Once the latest is settled, the server is asked about these,
 * beginning with the last.
 */
const replacedSubmissions = new Map<string, Submission[]>();

/**
 * Some calls only answer a ticket, with which the app then asks for the result (`askByTicket`). This set has the
 * tickets that the server has refused: their submissions have created no record.
 */
export const refusedTickets = new WeakSet<object>();

let count = 0;
/** The number of forms sent since the app's start. */
export const submissionCount = () => count;

let keyOfPageInFront: () => string | undefined = () => undefined;
/** Set at the start by the page stack, which can't be imported here. */
export const providePageKey = (getKey: typeof keyOfPageInFront) => void (keyOfPageInFront = getKey);

/** Deletes the answered submissions that match: the same values sent again then mean a new record. */
const forgetAnswered = (matches: (submission: Submission) => boolean) =>
  submissions.forEach(
    (submission, scope) =>
      submission.state === 'answered' && matches(submission) && submissions.delete(scope),
  );
/**
 * Called when an action has succeeded, with the `submissionCount` from before it: the same values sent again then mean
 * a new record. If the user has left the page meanwhile, `left` tells what they mean.
 */
export const forgetSubmissionsSince = (countBefore: number) =>
  forgetAnswered(({ number, left }) => number > countBefore && !left);
/** Called when the user leaves a page, by its key. `isClosed` is false for a tab, which stays open. */
export function markPageLeft(page: string, isClosed = true) {
  forgetAnswered((submission) => submission.page === page);
  for (const submission of submissions.values())
    if (submission.page === page) submission.left ??= isClosed ? 'closed' : 'open';
}

/**
 * The storage key for the idempotency keys of unanswered submissions, which are needed after a reload. The forms'
 * values aren't stored, as they are personal.
 */
const UNANSWERED = 'unanswered';
/** The idempotency key of the latest submission without an answer, by scope. */
export const unansweredKeys = (): Record<string, string | undefined> => getStorageSync(UNANSWERED) || {};
/** Stores the key of a submission until its answer has come. */
export const storeKey = (scope: string, key: string) =>
  setStorageSync(UNANSWERED, { ...unansweredKeys(), [scope]: key });
/**
 * Removes a scope's stored key once its submission is settled. If an earlier submission is still unanswered, its key is
 * stored instead.
 */
export function dropKey(scope: string) {
  const next = replacedSubmissions.get(scope)?.at(-1);
  if (next) return storeKey(scope, next.key);
  const { [scope]: _, ...others } = unansweredKeys();
  if (Object.keys(others).length) setStorageSync(UNANSWERED, others);
  else removeStorageSync(UNANSWERED);
}

// The next user must not be told about this user's forms.
listen('loggedOut', () => {
  submissions.clear();
  replacedSubmissions.clear();
  removeStorageSync(UNANSWERED);
});

/** A random key, for a submission or a page. `crypto.randomUUID` is missing on pages without https. */
export const randomKey = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('');

/** How `sendOnce` talks to the server and the user; `request.ts` implements it. */
interface Transport<Answer> {
  send: (key: string) => Promise<Answer>;
  /**
   * Asks the server whether it has processed an earlier submission. If the server can't tell, the user is asked whether
   * to send again; a "no" ends the action.
   */
  checkEarlier: (key: string) => Promise<boolean>;
  /** Tells the user that an earlier submission has succeeded, and ends the action. `isOwn`: this page had sent it. */
  reportEarlier: (isOwn: boolean) => never;
  /**
   * Whether the error proves that no record was created. `isResend`: an earlier request had the same key, and may have
   * arrived.
   */
  isSurelyUnprocessed: (error: unknown, isResend: boolean) => boolean;
}

/** The latest submission in this scope that isn't settled yet. `page` is about to send the next one. */
function latestUnsettled(scope: string, page?: string) {
  const latest = submissions.get(scope);
  // The user has seen the answer and is now on another page, or the answer was a ticket that the server has refused.
  const isSettled =
    latest?.state === 'answered' && (latest.page !== page || refusedTickets.has(Object(latest.answer)));
  if (latest && !isSettled) return latest;
  // Go on with the submission that the settled one had replaced.
  const replaced = replacedSubmissions.get(scope)?.pop();
  if (replaced) submissions.set(scope, replaced);
  return replaced;
}

/**
 * Notes a submission whose answer was lost, to be settled before the next one. If a later submission has no answer yet
 * either, that one is settled first.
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

/** Sends a form, and notes in its submission what becomes of it. `isResend`: an earlier request had the same key. */
async function sendAndNote<Answer>(
  scope: string,
  submission: Submission,
  transport: Transport<Answer>,
  isResend: boolean,
) {
  const { key } = submission;
  const user = lastUserId();
  submissions.set(scope, submission);
  storeKey(scope, key);
  try {
    const response = transport.send(key);
    submission.response = response;
    const answer = await response;
    Object.assign(submission, { state: 'answered', answer });
    // The user has left the tab meanwhile: the same values sent again mean a new record.
    if (submission.left === 'open') forgetAnswered((answered) => answered === submission);
    return answer;
  } catch (error) {
    if (transport.isSurelyUnprocessed(error, isResend)) {
      if (submissions.get(scope) === submission) submissions.delete(scope);
    } else {
      submission.state = 'unanswered';
      // Another user who has logged in meanwhile must not be told about it.
      if (user === lastUserId()) settleLater(scope, submission);
    }
    throw error;
  } finally {
    // A later submission may have stored its own key by now.
    if (submission.state !== 'unanswered' && unansweredKeys()[scope] === key) dropKey(scope);
  }
}

/**
 * Sends the values so that they create one record, even if answers get lost. If the user may not know that an earlier
 * submission has succeeded, the same form (the same values from the same page) gets the first answer again. With
 * another form, the user is told, and nothing is sent.
 */
export async function sendOnce<Answer>(
  scope: string,
  input: unknown,
  transport: Transport<Answer>,
): Promise<Answer> {
  const [values, page] = [JSON.stringify(input), keyOfPageInFront()];
  const earlier = latestUnsettled(scope, page);
  const isSamePage = earlier && earlier.page === page;
  const isSameForm = isSamePage && earlier.values === values;
  // Keys begin like their page's key, which tells after a reload whether this page had sent a form. Only with 8 letters
  // of it, as some servers only have room for short keys.
  const prefix = `${page}`.slice(0, 8);

  // If an answer was lost, ask the server about that submission; if the server can't tell, the user decides. After a
  // reload, only the submission's stored key is left.
  const lostKey = earlier ? earlier.state === 'unanswered' && earlier.key : unansweredKeys()[scope];
  if (lostKey) {
    const wasProcessed = await transport.checkEarlier(lostKey);
    // The same form is sent again even if it was processed: with the same key, it creates no second record.
    if (!isSameForm) {
      submissions.delete(scope);
      dropKey(scope);
      if (wasProcessed) transport.reportEarlier(lostKey.startsWith(prefix));
    }
  }
  // This page has sent a form with success, but the action hasn't succeeded as a whole. Or the user had closed the page
  // before the answer came, and has come back to it.
  else if (isSamePage && (earlier.state === 'answered' || earlier.left === 'closed')) {
    if (isSameForm) {
      // Return that answer, and send nothing. The earlier submission now belongs to the current action.
      Object.assign(earlier, { number: ++count, left: undefined });
      return earlier.response as Promise<Answer>;
    }
    // The user has changed the values. Wait for the first answer, then start over.
    if (earlier.state === 'pending') {
      await earlier.response?.catch(() => {});
      return sendOnce(scope, input, transport);
    }
    // Tell the user that the first values have arrived, and send nothing: only the next try sends the new values.
    submissions.delete(scope);
    transport.reportEarlier(true);
  }

  // Send the form, also while another one is pending: as `useAction` ignores a second tap on the same button, the user
  // wants another record, even with the same values.
  const resentKey = isSameForm && lostKey;
  const key = resentKey || prefix + randomKey();
  const submission: Submission = { key, values, page, number: ++count, state: 'pending' };
  return sendAndNote(scope, submission, transport, Boolean(resentKey));
}
