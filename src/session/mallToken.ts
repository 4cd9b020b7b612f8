import { listen } from '@/core/events';
import { ask, provideMallLogin, ownToken, Refused } from '@/core/request';
import { getStorageSync, setStorageSync } from '@/core/storage';
import { exchangeToken } from '@/resources/account/account';
import { store } from '@/store';

/**
 * The pending exchange of the own server's token for one of the mall, which only accepts its own. The exchange follows
 * each login, and is repeated if the mall refuses its token, which may have expired.
 */
let exchange: { ofToken: string; result: Promise<boolean> } | undefined;
/** The mall gives this user no token: it isn't asked again before the next login. */
let isUserRefused = false;

/** Returns whether the mall has sent a token. Throws if the mall can't be reached. */
async function fetchToken(access_token: string) {
  try {
    const answer = await ask(exchangeToken, { access_token }, { quiet: true });
    // The user may have logged out meanwhile.
    if (ownToken() !== access_token) return false;
    isUserRefused = !answer.access_token;
    if (isUserRefused) return false;
    setStorageSync('accessToken', answer.access_token);
    return true;
  } catch (error) {
    if (!(error instanceof Refused)) throw error;
    isUserRefused ||= ownToken() === access_token;
    return false;
  }
}

/** Fetches the mall's token. Several calls at the same time share one request. */
export function fetchMallLogin() {
  const ofToken = ownToken();
  if (exchange?.ofToken !== ofToken) {
    const started = { ofToken, result: fetchToken(ofToken) };
    exchange = started;
    const clear = () => {
      if (exchange === started) exchange = undefined;
    };
    started.result.then(clear, clear);
  }
  return exchange!.result;
}

/**
 * Replaces a token that the mall has refused, and returns whether there is a new one. `isRetry`: the refused token was
 * already such a new one.
 */
async function renew(refusedToken: string, isRetry: boolean) {
  const { user } = store;
  // The login may have expired during the request.
  if (!user.hasLogin || isUserRefused) return false;
  isUserRefused = isRetry;
  if (isRetry) return false;
  // Another request may have replaced the token already.
  return getStorageSync('accessToken') !== refusedToken || fetchMallLogin();
}

/** Lets requests to the mall wait for its token, and replace it. */
export function handleMallLogin() {
  provideMallLogin({
    // While a token is being fetched, requests wait for its arrival.
    arrival: () => (exchange?.ofToken === ownToken() ? exchange.result.catch(() => {}) : undefined),
    renew,
  });
  listen('EVENT_USER_LOGIN', () => (isUserRefused = false));
}
