import { onScopeDispose } from 'vue';

/**
 * App-wide events, and the data that their listeners get. All tell what has happened: `getLocation` isn't a request to
 * locate the phone.
 */
export interface AppEvents {
  /**
   * An order of the mall was placed on the checkout page with this key. If a form has opened that page, the form empties
   * itself, so that it isn't sent twice.
   */
  ordered: string;
  /** The role of a certified resident or of staff was loaded: the tab "我的" reloads its figures. */
  getUserOtherData: void;
  /** The phone has been located. */
  getLocation: void;
  /**
   * The phone's position came after the app had stopped waiting for it, as when the user is slow to allow it: the app
   * locates the phone again.
   */
  locatedLate: void;
  /** The user was told of a payment that succeeded after its page had closed. */
  moneyCame: void;
  /** The network may be back: failed requests are repeated. */
  retry: void;
  /** The network has failed during a user's action. True if the server may have processed the action all the same. */
  unsent: boolean;
  /** The own server, or the points service, no longer accepts this token: the login has expired. */
  loginEnded: string;
  /**
   * The separate login to a merchant's shop has ended: it has expired, or the mall has closed the shop. `words` is the
   * message for the merchant.
   */
  officeClosed: { token: string; words: string };
  /** The user's action needs a login: the prompt opens. */
  loginNeeded: void;
  /** The user has logged out. */
  loggedOut: void;
  /** A login has stored its token. */
  EVENT_USER_LOGIN: void;
}

type Name = keyof AppEvents;
/** A listener of any event: `never` accepts functions for all kinds of data. */
type Listener = (data: never) => void;

const listeners = new Map<Name, Set<Listener>>();

/** Calls `listener` at each event, until the returned function is called or the surrounding component unmounts. */
export function listen<N extends Name>(name: N, listener: (data: AppEvents[N]) => void) {
  const listenersOfEvent = listeners.get(name) ?? new Set();
  listeners.set(name, listenersOfEvent.add(listener));
  const stop = () => void listenersOfEvent.delete(listener);
  // True: no warning if this is called outside a component.
  onScopeDispose(stop, true);
  return stop;
}

/** Calls all listeners of an event with its data; events of the type `void` have none. */
export function trigger<N extends Name>(name: N, ...data: AppEvents[N] extends void ? [] : [AppEvents[N]]) {
  // Copies the listeners, as some stop listening when they are called.
  for (const listener of [...(listeners.get(name) ?? [])]) listener(data[0] as never);
}

/** Resolves with the event's data when it next occurs; never if the surrounding component unmounts before. */
export function nextEvent<N extends Name>(name: N) {
  return new Promise<AppEvents[N]>((resolve) => {
    const stop = listen(name, (data) => {
      stop();
      resolve(data);
    });
  });
}
