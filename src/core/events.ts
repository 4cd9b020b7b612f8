import { onScopeDispose } from 'vue';

/** App-wide events and what they carry. */
export interface AppEvents {
  /** What other pages have gathered has been ordered. */
  ordered: void;
  /** A certified resident has logged in: figures of the person are to be read again. */
  getUserOtherData: void;
  /** The phone has been located. */
  getLocation: void;
  /** It has found itself, or was allowed to, after nobody waited for that any more. */
  locatedLate: void;
  /** The address book has a new entry. */
  refreshAddress: void;
  /** Somebody reads that money has come which no page waited for. */
  moneyCame: void;
  /** Requests may go through again: what failed is asked for anew. */
  retry: void;
  /** The network has failed something that the person wanted to do; true: only its answer got lost, maybe. */
  unsent: boolean;
  /** A server takes this login token no more. */
  loginEnded: string;
  /** The office of a merchant's shop isn't open to this token any more. */
  officeClosed: { token: string; words: string };
  /** What the person wants to do is for people who are logged in. */
  loginNeeded: void;
  /** Nobody is logged in any more. */
  loggedOut: void;
  /** A login has stored its token. */
  EVENT_USER_LOGIN: void;
}

type Name = keyof AppEvents;
type Listener = (data: never) => void;

const listeners = new Map<Name, Set<Listener>>();

/** Listens until the returned function is called; inside a component, until it goes. */
export function listen<N extends Name>(name: N, listener: (data: AppEvents[N]) => void) {
  const all = listeners.get(name) ?? new Set();
  listeners.set(name, all.add(listener));
  const stop = () => void all.delete(listener);
  onScopeDispose(stop, true);
  return stop;
}

export function trigger<N extends Name>(name: N, ...data: AppEvents[N] extends void ? [] : [AppEvents[N]]) {
  for (const listener of [...(listeners.get(name) ?? [])]) listener(data[0] as never);
}

/** A promise of the event's next occurrence. */
export function on<N extends Name>(name: N) {
  return new Promise<AppEvents[N]>((resolve) => {
    const stop = listen(name, (data) => {
      stop();
      resolve(data);
    });
  });
}
