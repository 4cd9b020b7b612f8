import { App } from '@capacitor/app';
import { nextTick } from 'vue';
import { clearPhotos, takeOut } from './newPhotos';
import { showToast } from '@/core/dialogs';
import { openPage, stack } from '@/core/pages';
import { ownToken } from '@/core/request';
import { toAddress } from '@/core/routes';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { restoreDraft, draftOf, type Draft } from '@/core/drafts';
import { DAY } from '@/resources/base/time';

/**
 * Where memory is short, Android ends the app behind the camera or the album, and starts it anew: from the camera with the
 * photo. Somebody who was filling in a form finds it as it was, with the photo in its place.
 */
interface Left {
  at: number;
  /** The login that it belongs to. */
  login: string;
  /** From the lowest page to the one in front. */
  pages: { address: string; record: unknown }[];
  written: Draft;
  /** What was tapped for the photo: its name, and how many of the same name stand before it. */
  asker: [name: string, at: number];
}
const STORED = 'behindCamera';

const nameOf = (button: Element) => button.ariaLabel ?? button.textContent!.trim();
const namesakes = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('.page:not(.covered) button')].filter(
    (button) => nameOf(button) === name,
  );

const comeBack = () => removeStorageSync(STORED);
/** Notes where the person is as long as the camera or the album is open; the answer ends that. */
export function leaveForCamera(asker?: HTMLElement | null) {
  const { pages, top } = stack;
  const name = asker ? nameOf(asker) : '';
  setStorageSync(STORED, {
    at: Date.now(),
    login: ownToken(),
    pages: pages
      .filter(({ depth }) => depth <= top!.depth)
      .sort((one, other) => one.depth - other.depth)
      .map(({ route, query, record }) => ({ address: toAddress(route, query), record })),
    written: draftOf(top!),
    asker: [name, asker ? namesakes(name).indexOf(asker) : -1],
  } satisfies Left);
  return comeBack;
}

let brought: string | undefined;
/** The photo that the app was started with, for whoever had asked for it. */
export function photoBrought() {
  const photo = brought;
  brought = undefined;
  return photo;
}

const PATIENCE_MS = 10_000;
async function find([name, at]: Left['asker']) {
  for (const end = Date.now() + PATIENCE_MS; Date.now() < end;) {
    const button = namesakes(name)[at];
    if (button) return button;
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
}

async function goBackTo({ pages, written }: Left) {
  for (const { address, record } of pages) await openPage(address, {}, { secret: record });
  restoreDraft(stack.top!, written);
  await nextTick();
}

async function handOver(photo: string, { asker }: Left) {
  const button = await find(asker);
  if (!button) return showToast({ title: '请重新拍照' });
  brought = photo;
  // Asked once more, whoever wants a photo gets this one.
  button.click();
  // Where something else is asked first, such as a login, the camera opens again.
  setTimeout(photoBrought, PATIENCE_MS);
}

export async function heedCamera() {
  const left = getStorageSync(STORED) as Left | '';
  comeBack();
  // Not every phone tells that a chooser was closed: whoever sees the app again is back.
  document.addEventListener('visibilitychange', () => document.hidden || comeBack());
  if (!left || left.login !== ownToken() || Date.now() - left.at > DAY) return clearPhotos();
  // Whoever has closed the app and opens a link wants to see that.
  if (await App.getLaunchUrl()) return clearPhotos();
  const isBack = goBackTo(left);
  // The phone tells of a photo once somebody listens, and of nothing else.
  await App.addListener('appRestoredResult', async ({ pluginId, data }) => {
    if (pluginId !== 'Camera' || !data?.webPath) return;
    const photo = await takeOut(data.webPath);
    await isBack;
    await handOver(photo, left);
  });
}
