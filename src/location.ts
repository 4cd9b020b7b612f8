import { listen } from '@/core/events';
import { phone } from '@/phone';
import { hasRefused, noteRefusal } from '@/phone/locationRefusal';
import { MINUTE } from '@/resources/base/time';
import { store } from '@/store';

/** After this time, the phone is located again when the user comes back to the app. */
const POSITION_TTL = 10 * MINUTE;

let locatedAt = 0;
// `getLocation`: the phone has been located.
listen('getLocation', () => (locatedAt = Date.now()));

/**
 * Locates the phone if its position is old, and the user has allowed that before (`mayLocate`). So a failure is no
 * refusal, and isn't stored as one.
 */
async function locateAgain() {
  if (document.hidden || Date.now() - locatedAt < POSITION_TTL) return;
  if (await phone.mayLocate()) await store.userLocal.setUserLocal();
}

/** Locates the phone at the start, and again when the user comes back to the app. */
export async function keepLocated() {
  document.addEventListener('visibilitychange', locateAgain);
  if (hasRefused()) return;
  const found = await store.userLocal.setUserLocal();
  // Any failure counts as a refusal here: the phone may have asked for the permission, and a user who leaves that
  // question unanswered can't be told from a phone that finds no position. `isOld`: only the last known position.
  if (!found || found.isOld) noteRefusal();
}
