import { getStorageSync, setStorageSync } from './storage';

/**
 * Forms that make a record travel with a key, and the server makes one record for each key, however often it comes.
 * Here is kept which key belongs to what: as long as the page is open, the same form is the same record, whatever
 * got lost on its way or after it. Once the page is gone nobody can say what the person means, and they are told.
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
  /** Asks the server whether an earlier one has arrived. */
  hasArrived: (key: string) => Promise<boolean>;
  /** Ends the person's action when it has. */
  tellOfEarlier: () => never;
  /** Nobody knows yet what became of this one. */
  isLost: (error: unknown) => boolean;
}

export async function sendOnce<Told>(path: string, values: unknown, road: Road<Told>): Promise<Told> {
  const [said, page] = [JSON.stringify(values), pageInFront()];
  const known = forms.get(path);
  // What came through from another page is nothing to ask about.
  const last = known?.state === 'arrived' && known.page !== page ? undefined : known;
  const again =
    last && (last.state !== 'on its way' || last.left) && last.said === said && last.page === page;
  const open = last ? (last.state === 'on its way' ? undefined : last.key) : unanswered()[path];
  if (open && !again) {
    const arrived = await road.hasArrived(open);
    forms.delete(path);
    keep(path);
    if (arrived) road.tellOfEarlier();
  }

  const form: Form = { key: again ? last.key : newKey(), said, page, turn: ++turns, state: 'on its way' };
  forms.set(path, form);
  keep(path, form.key);
  try {
    const told = await road.send(form.key);
    form.state = 'arrived';
    return told;
  } catch (error) {
    if (road.isLost(error)) form.state = 'lost';
    else if (forms.get(path) === form) forms.delete(path);
    throw error;
  } finally {
    // A later one may be on its way by now.
    if (form.state !== 'lost' && unanswered()[path] === form.key) keep(path);
  }
}
