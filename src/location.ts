import { listen } from '@/core/events';
import { phone } from '@/phone';
import { hasRefused, noteRefusal } from '@/phone/locationRefusal';
import { MINUTE } from '@/resources/base/time';
import { store } from '@/store';

/** After this time, the phone is located again when the user comes back to the app. */
const POSITION_TTL = 10 * MINUTE;

let locatedAt = 0;
listen('getLocation', () => (locatedAt = Date.now()));

/** Locates the phone if its position is old. A failure isn't stored as a refusal: the next time may succeed. */
async function locateAgain() {
  if (document.hidden || Date.now() - locatedAt < POSITION_TTL) return;
  if (await phone.mayLocate()) await store.userLocal.setUserLocal();
}

/** Locates the phone at the start, and again when the user comes back to the app. */
export async function keepLocated() {
  document.addEventListener('visibilitychange', locateAgain);
  if (hasRefused()) return;
  const found = await store.userLocal.setUserLocal();
  if (!found || found.isOld) noteRefusal();
}
