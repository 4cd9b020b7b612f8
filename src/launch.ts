import { useApp } from '@/core/app';
import { listen, trigger } from '@/core/events';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { phone } from '@/phone';
import { identities } from '@/resources/account/account';
import { store } from '@/store';

const SPLASH_MS = 2400;
/** A person who refuses to be located isn't asked again for two days. */
const REFUSAL_SECONDS = 172_800;

/** Runs once, before the first page. Nothing here waits: pages can't rely on its answers being there. */
export function launch() {
  // Whoever opens the app can say from where: "/?scene=1045".
  const scene = Number(new URLSearchParams(location.search).get('scene'));
  if (scene) useApp().$appScene = scene;
  void store.mallConfig.actionGetConfig();
  const info = phone.systemInfo();
  store.gConfig.setSystemInfo(info);
  store.iphone.setIphone(info);
  setTimeout(phone.closeSplash, SPLASH_MS);
  restoreLogin();
  addEventListener('online', () => trigger('retry'));
  listen('retry', recover);
  // Somebody has logged in or out in another tab: nothing here is theirs.
  addEventListener('storage', ({ key }) => {
    if (key === 'userInfo' && getStorageSync(key).id !== store.user.userInfo.id) location.reload();
  });
  document.addEventListener('visibilitychange', () =>
    console.debug(document.hidden ? 'App Hide' : 'App Show'),
  );
  // After the first page has asked for what it shows.
  setTimeout(locate);
}

function restoreLogin() {
  const { user } = store;
  const accessToken = getStorageSync('accessToken');
  if (accessToken) {
    const userPhone = getStorageSync('userPhone');
    user.$patch({ accessToken, userPhone, loginMethods: userPhone ? 'phone' : 'wx', hasLogin: true });
    user.userInfo = getStorageSync('userInfo') || user.userInfo;
  }
  user.identity = getStorageSync('identity');
  user.authentication = user.identity !== '' && user.identity !== identities[0];
}

/** The screens renew by themselves what they show. */
function recover() {
  const { mallConfig, userLocal } = store;
  void mallConfig.actionGetConfig();
  if (userLocal.hasLocal && !userLocal.district) void userLocal.setUserLocal();
}

async function locate() {
  const now = Math.floor(Date.now() / 1000);
  const refused = getStorageSync('rejectLocal');
  if (refused && Number(refused.split('|')[1]) > now) return;
  removeStorageSync('rejectLocal');
  if (!(await store.userLocal.setUserLocal())) setStorageSync('rejectLocal', `true|${now + REFUSAL_SECONDS}`);
}
