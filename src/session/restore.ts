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
    // If the mall's token couldn't be stored, as on a full phone, the own server's token is exchanged for a new one.
    if (!getStorageSync('accessToken')) setStorageSync('accessToken', token);
    const userPhone = getStorageSync('userPhone');
    user.$patch({ userPhone, loginMethods: userPhone ? 'phone' : 'wx', hasLogin: true });
    user.userInfo = userInfo;
    setStorageSync('lastPerson', userInfo.id);
    // Earlier versions could store an incomplete login: deletes it.
  } else LOGIN_KEYS.forEach(removeStorageSync);
  user.identity = getStorageSync('identity');
  user.authentication = user.identity !== '' && user.identity !== identities[0];

  listen('loginNeeded', () => (user.showLoginModal = true));
  // Closes the prompt when its page is left.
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
  listen('officeClosed', (closed) => void import('./office').then(({ leaveOffice }) => leaveOffice(closed)));
  // After a login or logout in another browser tab, nothing in this one belongs to the current user.
  addEventListener('storage', ({ key }) => {
    if (key === 'userInfo' && getStorageSync(key).id !== user.userInfo.id) location.reload();
  });
}
