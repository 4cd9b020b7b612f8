import { listen } from '@/core/events';
import { ask, onMallLogin, ownToken, Refused } from '@/core/request';
import { getStorageSync, setStorageSync } from '@/core/storage';
import { exchangeToken } from '@/resources/account/account';
import { store } from '@/store';

/**
 * The mall takes only a token of its own, which it gives for the own server's. It comes by itself after a login, and
 * again wherever the mall refuses the one that there is: it has run out, or the login brought none.
 */
let exchange: { of: string; end: Promise<boolean> } | undefined;
/** It has refused this person already: it isn't asked again before their next login. */
let declined = false;

/** Whether the mall has given a token. A mall that is down ends the question. */
async function fetchToken(access_token: string) {
  try {
    const told = await ask(exchangeToken, { access_token }, { quiet: true });
    // Whoever has logged out meanwhile stays so.
    if (ownToken() !== access_token) return false;
    declined = !told.access_token;
    if (declined) return false;
    setStorageSync('accessToken', told.access_token);
    return true;
  } catch (error) {
    if (!(error instanceof Refused)) throw error;
    declined ||= ownToken() === access_token;
    return false;
  }
}

/** All who need it wait for the same one. */
export function exchangeLogin() {
  const of = ownToken();
  if (exchange?.of !== of) {
    const mine = { of, end: fetchToken(of) };
    exchange = mine;
    const done = () => {
      if (exchange === mine) exchange = undefined;
    };
    mine.end.then(done, done);
  }
  return exchange!.end;
}

async function renew(refused: string, again: boolean) {
  const { user } = store;
  // The login may have run out while it was asked.
  if (!user.hasLogin || declined) return false;
  declined = again;
  if (again) return false;
  return getStorageSync('accessToken') !== refused || exchangeLogin();
}

export function followMallLogin() {
  onMallLogin({
    arrival: () => (exchange?.of === ownToken() ? exchange.end.catch(() => {}) : undefined),
    renew,
  });
  listen('EVENT_USER_LOGIN', () => (declined = false));
}
