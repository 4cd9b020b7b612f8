import { defineStore } from 'pinia';
import type { Account } from '@/resources/account/account';
import { reportFailure } from '@/core/request';
import { removeStorageSync, setStorageSync } from '@/core/storage';
import * as session from '@/session/mallUser';
import { useGConfig } from './gConfig';
import { useGift } from './gift';
import { useHouse } from './house';
import { useOrder } from './order';
import { useOrderSubmit } from './orderSubmit';
import { useRecycleSite } from './recycleSite';
import { useScanCode } from './scanCode';
import { useSignUpData } from './signUpData';

/** What else the store knows of the person. */
const personal = [useGift, useHouse, useOrder, useOrderSubmit, useRecycleSite, useScanCode, useSignUpData];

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
    /** The same for the prompt that only certified residents can go on. */
    showAuthenModal: false,
    /** Whose share link opened the app; 0 for nobody's. */
    tempParentId: 0 as number | string,
  }),
  actions: {
    /** Starts the one-tap login with the phone's own number. */
    userLogin() {
      const { VITE_ONE_TAP_IOS: ios = '', VITE_ONE_TAP_ANDROID: android = '' } = import.meta.env;
      const secret = { ios, android, web: '' }[useGConfig().systemInfo.platform ?? 'web'];
      void import('@/session/roads').then(({ userPhoneLogin }) => userPhoneLogin(secret), reportFailure);
    },
    /** Leaves nothing of one person for the next. */
    userLogout() {
      for (const key of ['accessToken', 'userInfo', 'identity', 'userPhone', 'openID', 'positionLocal'])
        removeStorageSync(key);
      Object.assign(this, loggedOut());
      for (const useTheirs of personal) useTheirs().$reset();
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
