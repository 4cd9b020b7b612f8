import { defineStore } from 'pinia';
import type { Account } from '@/resources/account';
import { removeStorageSync, setStorageSync } from '@/core/storage';
import * as session from '@/core/user';
import { debounce } from '@/core/utils';

export const noUserInfo = (): Partial<Account> => ({ avatarUrl: '/static/image/my/my-big-head.png' });

const loggedOut = () => ({
  accessToken: null as string | null,
  userInfo: noUserInfo(),
  hasLogin: false,
  /** What the person is in the community, as text: see `identityText`. */
  identity: '',
  authentication: false,
  userPhone: '',
  loginMethods: '' as '' | 'phone' | 'wx',
  userId: '' as number | string,
  openID: '',
  cart_nums: 0,
});

/** Who is logged in. */
export const useUser = defineStore('user', {
  state: () => ({
    ...loggedOut(),
    showLoginModal: false,
    /** Whose share link opened the app; 0 for nobody's. */
    tempParentId: 0 as number | string,
  }),
  actions: {
    /** Starts the one-tap login with the phone's own number. */
    userLogin() {
      debounce(async () => (await import('@/core/userLogin')).startPhoneLogin(), 1000);
    },
    /** Leaves nothing of one person for the next. */
    userLogout() {
      for (const key of ['accessToken', 'userInfo', 'identity', 'userPhone', 'openID'])
        removeStorageSync(key);
      Object.assign(this, loggedOut());
      session.forgetInfo();
    },
    setTempParentId(id: number | string) {
      setStorageSync('tempParentId', id);
      this.tempParentId = id;
    },
    async refresh() {
      if (!session.isLogin()) this.accessToken = null;
      try {
        this.accessToken = await session.getAccessToken();
        await session.getInfo({ refresh: true });
      } catch {
        // The next call that needs the login says so itself.
      }
    },
    logout() {
      this.accessToken = null;
      session.loginByToken(null);
    },
    async loadAccessTokenFormCache() {
      if (this.accessToken) return;
      const token = await session.getAccessToken({ cacheOnly: true });
      if (token) this.accessToken = token;
    },
  },
});
