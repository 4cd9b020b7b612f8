import { defineStore } from 'pinia';
import { roleNamed, type Account } from '@/resources/account/account';
import type { MallUser } from '@/resources/account/mallUser';

/** What shows of somebody who isn't logged in. */
export const nobody: Partial<Account> = { avatarUrl: '/static/image/my/my-big-head.png' };

/** Who is logged in; `session` fills it in. */
export const useUser = defineStore('user', {
  state: () => ({
    /** With what the mall knows of them, once it has answered. */
    userInfo: nobody as Partial<Account & MallUser>,
    hasLogin: false,
    /** The login has run out, and what the person is doing waits for the next. */
    hasLapsed: false,
    /** What the person is in the community, as text: see `identityText`. */
    identity: '',
    authentication: false,
    userPhone: '',
    loginMethods: '' as '' | 'phone' | 'wx',
    userId: '' as number | string,
    openID: '',
    cart_nums: 0,
    /** 1: holds the mall's paid member card. */
    is_vip_card_user: 0 as 0 | 1,
    showLoginModal: false,
    /** The same for the prompt that only certified residents can go on. */
    showAuthenModal: false,
  }),
  getters: {
    /** Nobody who is logged in has begun anything here. */
    isVisitor: (state) => !state.hasLogin && !state.hasLapsed,
    /** How the mall numbers them, once it has told that. */
    mallId: ({ userInfo }) => userInfo.options?.user_id ?? userInfo.id,
    /** The same as a code: see `roles`. */
    role: (state) => roleNamed(state.identity),
  },
});
