import { watch } from 'vue';
import { endLogin, LOGIN_KEYS } from './lapse';
import { handleMallLogin } from './mallToken';
import { declineLogin } from './mallUser';
import { showToast } from '@/core/dialogs';
import { listen } from '@/core/events';
import { onceCovered, stack } from '@/core/pages';
import { ownToken } from '@/core/request';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { identities } from '@/resources/account/account';
import { store } from '@/store';

/** Restores the stored login at the start of the app, and handles its end. */
export function restoreLogin() {
  const { user } = store;
  const userInfo = getStorageSync('userInfo');
  const token = ownToken();
  if (token && userInfo?.id) {
    // "accessToken" is the mall's token; it can be missing, as on a full phone. The own server's token stands in:
    // the mall refuses it, and `mallToken.ts` then fetches a new one.
    if (!getStorageSync('accessToken')) setStorageSync('accessToken', token);
    const userPhone = getStorageSync('userPhone');
    user.$patch({ userPhone, loginMethods: userPhone ? 'phone' : 'wx', hasLogin: true });
    // Not by `$patch`, which would write the user's data into the visitors' record.
    user.userInfo = userInfo;
    // For `lastUserId`.
    setStorageSync('lastPerson', userInfo.id);
  } else {
    // No login, or an incomplete one, as earlier versions could store it: deletes its parts.
    LOGIN_KEYS.forEach(removeStorageSync);
  }
  user.identity = getStorageSync('identity');
  // `identities[0]` is "未认证", not certified.
  user.authentication = user.identity !== '' && user.identity !== identities[0];

  listen('loginNeeded', () => (user.showLoginModal = true));
  // Closes the prompt for a login or certification when another page covers its own. `sync`: `stack.top` is then still
  // the page on which the prompt has opened.
  watch(
    () => user.showLoginModal || user.showAuthenModal,
    (open, _, onClose) => {
      const page = stack.top;
      if (open) onClose(onceCovered(() => declineLogin(page)));
    },
    { flush: 'sync' },
  );
  handleMallLogin();
  listen('loginEnded', (token) => {
    // Ignored if the user has logged in again meanwhile.
    if (!user.hasLogin || token !== ownToken()) return;
    endLogin();
    showToast({ title: '登录已过期' });
  });
  listen('officeClosed', (office) => void import('./office').then(({ leaveOffice }) => leaveOffice(office)));
  // After a login or logout in another browser tab, nothing in this one belongs to the current user.
  addEventListener('storage', ({ key }) => {
    if (key === 'userInfo' && getStorageSync(key).id !== user.userInfo.id) location.reload();
  });
}
