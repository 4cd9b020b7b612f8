import { getStorageSync, setStorageSync } from './storage';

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
  /** Its page was left before the answer came, and may be come back to. */
  left?: boolean;
  answer?: Promise<unknown>;
}

/** The last one of each call. */
export const forms = new Map<string, Form>();

let turns = 0;
export const formsSoFar = () => turns;

let pageInFront: () => string | undefined = () => undefined;
export const askForPage = (tell: typeof pageInFront) => void (pageInFront = tell);

const forget = (done: (form: Form) => boolean) =>
  forms.forEach((form, path) => form.state === 'arrived' && done(form) && forms.delete(path));
/** All has followed that should, for the forms sent since then. */
export const formsDone = (since: number) => forget(({ turn, left }) => turn > since && !left);
export function pageLeft(page: string) {
  forget((form) => form.page === page);
  forms.forEach((form) => (form.left ||= form.page === page));
}

/** The keys without an answer, for the time after a reload; what the forms say is nobody's business. */
const UNANSWERED = 'unanswered';
export const unanswered = (): Record<string, string | undefined> => getStorageSync(UNANSWERED) || {};
export const keep = (path: string, key?: string) =>
  setStorageSync(UNANSWERED, { ...unanswered(), [path]: key });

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

export async function sendOnce<Told>(path: string, values: unknown, road: Road<Told>): Promise<Told> {
  const [said, page] = [JSON.stringify(values), pageInFront()];
  const known = forms.get(path);
  // What came through from another page is nothing to ask about.
  const last = known?.state === 'arrived' && known.page !== page ? undefined : known;
  const again =
    last && (last.state !== 'on its way' || last.left) && last.said === said && last.page === page;
  if (again && last.state !== 'lost') {
    Object.assign(last, { turn: ++turns, left: false });
    return last.answer as Promise<Told>;
  }
  if (last?.state === 'arrived') {
    forms.delete(path);
    road.tellOfEarlier();
  }
  const open = last ? last.state === 'lost' && last.key : unanswered()[path];
  const hasArrived = open && (await road.hasArrived(open));
  if (open && !again) {
    forms.delete(path);
    keep(path);
    if (hasArrived) road.tellOfEarlier();
  }

  const form: Form = { key: again ? last.key : newKey(), said, page, turn: ++turns, state: 'on its way' };
  forms.set(path, form);
  keep(path, form.key);
  try {
    const answer = road.send(form.key);
    form.answer = answer;
    const told = await answer;
    form.state = 'arrived';
    return told;
  } catch (error) {
    // Whoever has to log in first, or has no network, hasn't sent this one; an earlier one may still have arrived.
    if (road.isLost(error) || (again && !road.isRefused(error))) form.state = 'lost';
    else if (forms.get(path) === form) forms.delete(path);
    throw error;
  } finally {
    // A later one may be on its way by now.
    if (form.state !== 'lost' && unanswered()[path] === form.key) keep(path);
  }
}
