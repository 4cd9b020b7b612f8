import { listen } from './events';
import { getStorageSync, lastPerson, removeStorageSync, setStorageSync } from './storage';

/**
 * Forms that make a record travel with a key, and a server that knows it makes one record for each, however often it
 * comes. Here is kept which key belongs to what: as long as the page is open, the same form is the same record, whatever
 * got lost on its way or after it. Once the page is gone nobody can say what the person means, and they are told. Not
 * every server knows keys: nothing that may have arrived is sent again before somebody was asked.
 */
interface Form {
  key: string;
  /** What it says, and the page that it was sent from. */
  said: string;
  page?: string;
  /** Counts all forms, so that an action knows its own. */
  turn: number;
  state: 'on its way' | 'lost' | 'arrived';
  /**
   * Its page was left before the answer came. Whoever comes back to one that has closed means the same form; a tab stays
   * open, and what was tapped there has gone on.
   */
  left?: 'closed' | 'open';
  answer?: Promise<unknown>;
  told?: unknown;
}

/** The last one of each call, and of each thing that the call is about. */
export const forms = new Map<string, Form>();

/** Those that got lost while a later one was sent: each is asked about in its turn, after that. */
const lostBefore = new Map<string, Form[]>();

/** Answers that were but a ticket: the server has said no to whoever asked with it, and that is a no to both. */
export const refusedTickets = new WeakSet<object>();

let turns = 0;
export const formsSoFar = () => turns;

let pageInFront: () => string | undefined = () => undefined;
export const askForPage = (tell: typeof pageInFront) => void (pageInFront = tell);

const forget = (done: (form: Form) => boolean) =>
  forms.forEach((form, path) => form.state === 'arrived' && done(form) && forms.delete(path));
/** All has followed that should, for the forms sent since then. */
export const formsDone = (since: number) => forget(({ turn, left }) => turn > since && !left);
export function pageLeft(page: string, closes = true) {
  forget((form) => form.page === page);
  for (const form of forms.values()) if (form.page === page) form.left ??= closes ? 'closed' : 'open';
}

/** The keys without an answer, for the time after a reload; what the forms say is nobody's business. */
const UNANSWERED = 'unanswered';
export const unanswered = (): Record<string, string | undefined> => getStorageSync(UNANSWERED) || {};
export const keep = (about: string, key: string) =>
  setStorageSync(UNANSWERED, { ...unanswered(), [about]: key });
/** Its answer is there; what got lost before it is asked about next. */
export function drop(about: string) {
  const next = lostBefore.get(about)?.at(-1);
  if (next) return keep(about, next.key);
  const { [about]: _, ...others } = unanswered();
  if (Object.keys(others).length) setStorageSync(UNANSWERED, others);
  else removeStorageSync(UNANSWERED);
}

// The next person hears nothing of all this.
listen('loggedOut', () => {
  forms.clear();
  lostBefore.clear();
  removeStorageSync(UNANSWERED);
});

/** Not the browser's own ids: it has none for pages without https. */
export const newKey = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('');

interface Road<Told> {
  send: (key: string) => Promise<Told>;
  /** Asks whether an earlier one has arrived; where no server can say, the person may end it here. */
  arrivedBefore: (key: string) => Promise<boolean>;
  /** Ends the person's action when it has; `own`: it was sent from the same page. */
  tellOfEarlier: (own: boolean) => never;
  /** Nothing became of this one, nor of those before it with the same key, where it was sent `again`. */
  cameToNothing: (error: unknown, again: boolean) => boolean;
}

/** The form that is to be asked about before another one is sent from this page. */
function lastOf(about: string, page?: string) {
  const known = forms.get(about);
  // What came through from another page is nothing to ask about, nor is what was refused after all.
  const isOver =
    known?.state === 'arrived' && (known.page !== page || refusedTickets.has(Object(known.told)));
  if (known && !isOver) return known;
  const earlier = lostBefore.get(about)?.pop();
  if (earlier) forms.set(about, earlier);
  return earlier;
}

/** A form got lost: it is asked about before the next one, or after a later one that is on its way or got lost, too. */
function askLater(about: string, form: Form) {
  const later = forms.get(about);
  if (later && later !== form && later.state !== 'arrived')
    return void lostBefore.set(about, [...(lostBefore.get(about) ?? []), form]);
  forms.set(about, form);
  keep(about, form.key);
}

export async function sendOnce<Told>(about: string, values: unknown, road: Road<Told>): Promise<Told> {
  const [said, page, by] = [JSON.stringify(values), pageInFront(), lastPerson()];
  // After a reload its key tells from which page a form was sent. Not every server has room for a longer one.
  const from = `${page}`.slice(0, 8);
  const last = lastOf(about, page);
  const goesOn = last?.state === 'on its way' && last.left !== 'closed';
  const again = last && !goesOn && last.said === said && last.page === page;
  if (again && last.state !== 'lost') {
    Object.assign(last, { turn: ++turns, left: undefined });
    return last.answer as Promise<Told>;
  }
  if (last?.state === 'on its way' && !goesOn && last.page === page) {
    // Changed after it was sent: first comes what becomes of that.
    await last.answer?.catch(() => {});
    return sendOnce(about, values, road);
  }
  if (last?.state === 'arrived') {
    forms.delete(about);
    road.tellOfEarlier(true);
  }
  const open = last ? last.state === 'lost' && last.key : unanswered()[about];
  const hasArrived = open && (await road.arrivedBefore(open));
  if (open && !again) {
    forms.delete(about);
    drop(about);
    if (hasArrived) road.tellOfEarlier(open.startsWith(from));
  }

  const key = again ? last.key : from + newKey();
  const form: Form = { key, said, page, turn: ++turns, state: 'on its way' };
  forms.set(about, form);
  keep(about, form.key);
  try {
    const answer = road.send(form.key);
    form.answer = answer;
    const told = await answer;
    Object.assign(form, { state: 'arrived', told });
    if (form.left === 'open') forget((one) => one === form);
    return told;
  } catch (error) {
    if (road.cameToNothing(error, Boolean(again))) {
      if (forms.get(about) === form) forms.delete(about);
    } else {
      form.state = 'lost';
      if (by === lastPerson()) askLater(about, form);
    }
    throw error;
  } finally {
    // A later one may be on its way by now.
    if (form.state !== 'lost' && unanswered()[about] === form.key) drop(about);
  }
}
