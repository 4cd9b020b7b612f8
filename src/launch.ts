import { listen, on, trigger } from '@/core/events';
import { getStorageSync } from '@/core/storage';
import { phone } from '@/phone';
import { restoreLogin } from '@/session/restore';
import { store } from '@/store';

const SPLASH_MS = 2400;

/** Runs once, before the first page. Nothing here waits: pages can't rely on its answers being there. */
export function launch() {
  // Whoever opens the app can say from where: "/?scene=1045".
  const scene = Number(new URLSearchParams(location.search).get('scene'));
  if (scene) store.gConfig.appScene = scene;
  void store.mallConfig.actionGetConfig();
  measure();
  // Phones are turned and unfolded.
  addEventListener('resize', measure);
  setTimeout(phone.closeSplash, SPLASH_MS);
  void phone.heedBackKey();
  void phone.heedLetters();
  void follows(() => import('./everyPage/heedPeople')).then(({ heedPeople }) => heedPeople());
  restoreLogin();
  // What was put into the cart right before the app closed.
  if (getStorageSync('cartChanges'))
    import('@/components/mall/orders/cartChanges').then(({ sendChanges }) => sendChanges()).catch(() => {});
  listen('EVENT_USER_LOGIN', tellOfLost);
  document.addEventListener('error', noteMissing, true);
  addEventListener('online', () => trigger('retry'));
  listen('retry', recover);
  listen('locatedLate', () => void store.userLocal.setUserLocal());
  document.addEventListener('visibilitychange', () =>
    console.debug(document.hidden ? 'App Hide' : 'App Show'),
  );
}

/** Of what was paid before the app closed, or the login ran out, no page tells. */
export function tellOfLost() {
  if (getStorageSync('payments'))
    import('./lostPayments').then(({ tellPayments }) => tellPayments()).catch(() => {});
}

/** A piece of the app that doesn't come follows with whatever else is asked for anew. */
const follows = <T>(load: () => Promise<T>): Promise<T> =>
  load().catch(() => on('retry').then(() => follows(load)));

function noteMissing({ target }: Event) {
  if (target instanceof HTMLImageElement)
    import('./everyPage/missingPictures')
      .then(({ replaceMissing }) => replaceMissing(target))
      .catch(() => {});
}

function measure() {
  const info = phone.systemInfo();
  store.gConfig.setSystemInfo(info);
  store.iphone.setIphone(info);
}

/** The screens renew by themselves what they load. */
function recover() {
  const { mallConfig, userLocal } = store;
  void mallConfig.actionGetConfig();
  if (userLocal.hasLocal && !userLocal.district) void userLocal.setUserLocal();
  // What a page brings along of pictures, no browser asks for again.
  for (const picture of document.images)
    if (picture.src && picture.complete && !picture.naturalWidth) picture.setAttribute('src', picture.src);
}

/** Once the first page is there; until then the last known place will do. */
export const locate = () => follows(() => import('./location')).then(({ keepLocated }) => keepLocated());
