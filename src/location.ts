import { listen } from '@/core/events';
import { phone } from '@/phone';
import { hasRefused, noteRefusal } from '@/phone/locationRefusal';
import { MINUTE } from '@/resources/base/time';
import { store } from '@/store';

/** After this time people may be somewhere else. */
const POSITION_TTL = 10 * MINUTE;

let locatedAt = 0;
listen('getLocation', () => (locatedAt = Date.now()));

/** Notes no refusal: a phone that finds nothing, as in a cellar, looks again the next time. */
async function locateAgain() {
  if (document.hidden || Date.now() - locatedAt < POSITION_TTL) return;
  if (await phone.mayLocate()) await store.userLocal.setUserLocal();
}

/** Locates the phone at the launch, and again when people come back to the app. */
export async function keepLocated() {
  document.addEventListener('visibilitychange', locateAgain);
  if (hasRefused()) return;
  const found = await store.userLocal.setUserLocal();
  if (!found || found.isOld) noteRefusal();
}
