import { onScopeDispose } from 'vue';

/** App-wide events and what they carry. */
export interface AppEvents {
  /** An order was placed: the carts behind it are outdated. */
  ordered: void;
  /** A certified resident has logged in: the user's figures have to be reloaded. */
  getUserOtherData: void;
  /** The phone has been located. */
  getLocation: void;
  /** The phone was located, or allowed to be, after the request had timed out. */
  locatedLate: void;
  /** The address book has a new entry. */
  refreshAddress: void;
  /** The user was told of a payment that succeeded after its page had closed. */
  moneyCame: void;
  /** The network may be back: failed requests are repeated. */
  retry: void;
  /** The network has failed during a user's action; true: the server may have processed it. */
  unsent: boolean;
  /** The server no longer accepts this login token. */
  loginEnded: string;
  /** The login of a merchant's shop has expired. */
  officeClosed: { token: string; words: string };
  /** The user's action needs a login: the prompt opens. */
  loginNeeded: void;
  /** The user has logged out. */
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

/** Resolves when the event next occurs. */
export function on<N extends Name>(name: N) {
  return new Promise<AppEvents[N]>((resolve) => {
    const stop = listen(name, (data) => {
      stop();
      resolve(data);
    });
  });
}
