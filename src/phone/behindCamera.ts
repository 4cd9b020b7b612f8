import { App } from '@capacitor/app';
import { nextTick } from 'vue';
import { clearPhotos, moveToMemory } from './newPhotos';
import { showToast } from '@/core/dialogs';
import { openPage, stack } from '@/core/pages';
import { ownToken } from '@/core/request';
import { toAddress } from '@/core/routes';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { restoreDraft, draftOf, type Draft } from '@/core/drafts';
import { DAY } from '@/resources/base/time';

/**
 * The state of the app while the camera or the album is open. If memory is short, Android kills the app meanwhile, and
 * starts it anew, after the camera with the photo. The user's form is then restored, and gets the photo.
 */
interface SavedState {
  /** When the state was saved. */
  at: number;
  /** The token of the user's login. */
  login: string;
  /** From the lowest page to the one in front. */
  pages: { address: string; record: unknown }[];
  /** The unsent input of the page in front. */
  written: Draft;
  /** The button that was tapped for the photo: its name, and its position among buttons with the same name. */
  asker: [name: string, index: number];
}
const STORED = 'behindCamera';

const nameOf = (button: Element) => button.ariaLabel ?? button.textContent!.trim();
const buttonsNamed = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('.page:not(.covered) button')].filter(
    (button) => nameOf(button) === name,
  );

const forgetState = () => removeStorageSync(STORED);
/** Stores the app's state before the camera or the album opens. Returns a function that deletes that state. */
export function saveBeforeCamera(asker?: HTMLElement | null) {
  const { pages, top } = stack;
  const name = asker ? nameOf(asker) : '';
  setStorageSync(STORED, {
    at: Date.now(),
    login: ownToken(),
    // Leaves out hidden tabs and kept pages: their depth is Infinity.
    pages: pages
      .filter(({ depth }) => depth <= top!.depth)
      .sort((one, other) => one.depth - other.depth)
      .map(({ route, query, record }) => ({ address: toAddress(route, query), record })),
    written: draftOf(top!),
    asker: [name, asker ? buttonsNamed(name).indexOf(asker) : -1],
  } satisfies SavedState);
  return forgetState;
}

let restoredPhoto: string | undefined;
/** Returns the photo with which the app was restarted, once: the form asks for a photo again, and gets this one. */
export function takeRestoredPhoto() {
  const photo = restoredPhoto;
  restoredPhoto = undefined;
  return photo;
}

/** How long to wait for the restored page's button. */
const TIMEOUT_MS = 10_000;
async function findButton([name, index]: SavedState['asker']) {
  for (const end = Date.now() + TIMEOUT_MS; Date.now() < end;) {
    const button = buttonsNamed(name)[index];
    if (button) return button;
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
}

async function reopenPages({ pages, written }: SavedState) {
  // The records are passed as secrets, as they may contain personal data.
  for (const { address, record } of pages) await openPage(address, {}, { secret: record });
  restoreDraft(stack.top!, written);
  await nextTick();
}

async function passPhoto(photo: string, { asker }: SavedState) {
  const button = await findButton(asker);
  if (!button) return showToast({ title: '请重新拍照' });
  restoredPhoto = photo;
  // The button asks for a photo again, and gets this one.
  button.click();
  // If something else comes first, such as a login, the photo expires, and the camera opens again.
  setTimeout(takeRestoredPhoto, TIMEOUT_MS);
}

/**
 * Restores the app after Android has killed it behind the camera. If there is nothing to restore, deletes the photos
 * that the camera has left.
 */
export async function restoreAfterCamera() {
  const saved = getStorageSync(STORED) as SavedState | '';
  forgetState();
  // Some phones don't report a closed album: the user is back as soon as the app is visible.
  document.addEventListener('visibilitychange', () => document.hidden || forgetState());
  if (!saved || saved.login !== ownToken() || Date.now() - saved.at > DAY) return clearPhotos();
  // If a link has started the app, its page opens instead.
  if (await App.getLaunchUrl()) return clearPhotos();
  const reopening = reopenPages(saved);
  // The phone reports the photo as soon as there is a listener.
  await App.addListener('appRestoredResult', async ({ pluginId, data }) => {
    if (pluginId !== 'Camera' || !data?.webPath) return;
    const photo = await moveToMemory(data.webPath);
    await reopening;
    await passPhoto(photo, saved);
  });
}
