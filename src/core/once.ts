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
export function keep(about: string, key?: string) {
  const { [about]: _, ...others } = unanswered();
  if (key) setStorageSync(UNANSWERED, { ...others, [about]: key });
  else if (Object.keys(others).length) setStorageSync(UNANSWERED, others);
  else removeStorageSync(UNANSWERED);
}

// The next person hears nothing of all this.
listen('loggedOut', () => {
  forms.clear();
  removeStorageSync(UNANSWERED);
});

/** Not the browser's own ids: it has none for pages without https. */
export const newKey = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('');

interface Road<Told> {
  send: (key: string) => Promise<Told>;
  /** Asks whether an earlier one has arrived; where no server can say, the person may end it here. */
  hasArrived: (key: string) => Promise<boolean>;
  /** Ends the person's action when it has. */
  tellOfEarlier: () => never;
  /** Nobody knows yet what became of this one. */
  isLost: (error: unknown) => boolean;
  /** Nothing became of this one, nor of those before it with the same key. */
  isRefused: (error: unknown) => boolean;
}

export async function sendOnce<Told>(about: string, values: unknown, road: Road<Told>): Promise<Told> {
  const [said, page, by] = [JSON.stringify(values), pageInFront(), lastPerson()];
  const known = forms.get(about);
  // What came through from another page is nothing to ask about, nor is what was refused after all.
  const isOver =
    known?.state === 'arrived' && (known.page !== page || refusedTickets.has(Object(known.told)));
  const last = isOver ? undefined : known;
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
    road.tellOfEarlier();
  }
  const open = last ? last.state === 'lost' && last.key : unanswered()[about];
  const hasArrived = open && (await road.hasArrived(open));
  if (open && !again) {
    forms.delete(about);
    keep(about);
    if (hasArrived) road.tellOfEarlier();
  }

  const form: Form = { key: again ? last.key : newKey(), said, page, turn: ++turns, state: 'on its way' };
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
    // Whoever has to log in first, or has no network, hasn't sent this one; an earlier one may still have arrived.
    if (road.isLost(error) || (again && !road.isRefused(error))) {
      form.state = 'lost';
      // Also where a later one has come through meanwhile.
      if (forms.get(about)?.state !== 'on its way' && by === lastPerson()) {
        forms.set(about, form);
        keep(about, form.key);
      }
    } else if (forms.get(about) === form) forms.delete(about);
    throw error;
  } finally {
    // A later one may be on its way by now.
    if (form.state !== 'lost' && unanswered()[about] === form.key) keep(about);
  }
}
