import { watch } from 'vue';
import { endLogin, ofTheLogin } from './lapse';
import { followMallLogin } from './mallToken';
import { loginDeclined } from './mallUser';
import { showToast } from '@/core/dialogs';
import { listen } from '@/core/events';
import { onceCovered, stack } from '@/core/pages';
import { ownToken } from '@/core/request';
import { getStorageSync, removeStorageSync, setStorageSync } from '@/core/storage';
import { identities } from '@/resources/account/account';
import { store } from '@/store';

/** Takes up the login of the last start, and follows what becomes of it. */
export function restoreLogin() {
  const { user } = store;
  const userInfo = getStorageSync('userInfo');
  const token = ownToken();
  if (token && userInfo?.id) {
    // A full phone has kept none of the mall's, which gives one for the own server's.
    if (!getStorageSync('accessToken')) setStorageSync('accessToken', token);
    const userPhone = getStorageSync('userPhone');
    user.$patch({ userPhone, loginMethods: userPhone ? 'phone' : 'wx', hasLogin: true });
    user.userInfo = userInfo;
    setStorageSync('lastPerson', userInfo.id);
    // Earlier versions stored half a login, too: nobody is known by that.
  } else ofTheLogin.forEach(removeStorageSync);
  user.identity = getStorageSync('identity');
  user.authentication = user.identity !== '' && user.identity !== identities[0];

  listen('loginNeeded', () => (user.showLoginModal = true));
  // The prompt closes with the page that asked.
  watch(
    () => user.showLoginModal || user.showAuthenModal,
    (open, _, onClose) => {
      const page = stack.top;
      if (open) onClose(onceCovered(() => loginDeclined(page)));
    },
    { flush: 'sync' },
  );
  followMallLogin();
  listen('loginEnded', (token) => {
    // Unless the person has logged in anew meanwhile.
    if (!user.hasLogin || token !== ownToken()) return;
    endLogin();
    showToast({ title: '登录已过期' });
  });
  listen('officeClosed', (closed) => void import('./office').then(({ leaveOffice }) => leaveOffice(closed)));
  // Somebody has logged in or out in another tab: nothing here is theirs.
  addEventListener('storage', ({ key }) => {
    if (key === 'userInfo' && getStorageSync(key).id !== user.userInfo.id) location.reload();
  });
}
