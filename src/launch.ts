import { listen, nextEvent, trigger } from '@/core/events';
import { getStorageSync } from '@/core/storage';
import { phone } from '@/phone';
import { restoreLogin } from '@/session/restore';
import { store } from '@/store';

/** How long the phone apps show their start screen from here on, however soon the first page is ready. */
const SPLASH_MS = 2400;

/** Runs once, before the first page, and waits for nothing: pages can't rely on its results. */
export function launch() {
  // The link that opens the app can have a scene code: "/?scene=1045".
  const scene = Number(new URLSearchParams(location.search).get('scene'));
  if (scene) store.gConfig.appScene = scene;
  void store.mallConfig.actionGetConfig();
  measure();
  // The size changes when a phone is turned or unfolded.
  addEventListener('resize', measure);
  setTimeout(phone.closeSplash, SPLASH_MS);
  void phone.handleBackKey();
  void phone.followFontSize();
  void loadWithRetry(() => import('./everyPage/heedPeople')).then(({ setUpAllPages }) => setUpAllPages());
  restoreLogin();
  // Sends changes of the cart that were made right before the app was closed.
  if (getStorageSync('cartChanges'))
    import('@/components/mall/orders/cartChanges').then(({ sendChanges }) => sendChanges()).catch(() => {});
  listen('EVENT_USER_LOGIN', checkLostPayments);
  document.addEventListener('error', onPictureError, true);
  addEventListener('online', () => trigger('retry'));
  listen('retry', recover);
  listen('locatedLate', () => void store.userLocal.setUserLocal());
  // Notes for developers, in the console.
  document.addEventListener('visibilitychange', () =>
    console.debug(document.hidden ? 'App Hide' : 'App Show'),
  );
}

/** Checks payments that no page waits for: the app was closed, or the login expired. */
export function checkLostPayments() {
  if (getStorageSync('payments'))
    import('./lostPayments').then(({ tellPayments }) => tellPayments()).catch(() => {});
}

/** Loads a piece of the app; if that fails, again with the next retry. */
const loadWithRetry = <T>(load: () => Promise<T>): Promise<T> =>
  load().catch(() => nextEvent('retry').then(() => loadWithRetry(load)));

function onPictureError({ target }: Event) {
  if (target instanceof HTMLImageElement)
    import('./everyPage/missingPictures')
      .then(({ replaceMissing }) => replaceMissing(target))
      .catch(() => {});
}

/** Stores the size of the screen, and the space that the phone's home indicator needs. */
function measure() {
  const info = phone.systemInfo();
  store.gConfig.setSystemInfo(info);
  store.iphone.setIphone(info);
}

/** Reloads the app's own data and pictures after a network failure. Screens reload their data themselves. */
function recover() {
  const { mallConfig, userLocal } = store;
  void mallConfig.actionGetConfig();
  if (userLocal.hasLocal && !userLocal.district) void userLocal.setUserLocal();
  // Browsers don't load failed pictures again by themselves.
  for (const picture of document.images)
    if (picture.src && picture.complete && !picture.naturalWidth) picture.setAttribute('src', picture.src);
}

/** Locates the phone. Called after the first page is there; until then the last known position is used. */
export const locate = () =>
  loadWithRetry(() => import('./location')).then(({ keepLocated }) => keepLocated());
