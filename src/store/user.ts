import { defineStore } from 'pinia';
import { roleNamed, type Account } from '@/resources/account/account';
import type { MallUser } from '@/resources/account/mallUser';

/** The account that is shown for a visitor. */
export const visitorAccount: Partial<Account> = { avatarUrl: '/static/image/my/my-big-head.png' };

/** The current user; set by `src/session`. */
export const useUser = defineStore('user', {
  state: () => ({
    /** The own server's record of the user, merged with the mall's once that is loaded. */
    userInfo: visitorAccount as Partial<Account & MallUser>,
    hasLogin: false,
    /** The login has expired; the user's pages stay open until the next login. */
    hasLapsed: false,
    /** The user's role in the community, as text: see `identityText`. */
    identity: '',
    /** The user is certified: a resident, or staff of the estate. */
    authentication: false,
    // These four tell how the user has logged in; no screen reads them. `openID` is the id of the WeChat or Alipay
    // account (the method is "wx" for both), `userId` the id at the own server.
    userPhone: '',
    loginMethods: '' as '' | 'phone' | 'wx',
    userId: '' as number | string,
    openID: '',
    /** The number of pieces in the mall's cart. */
    cart_nums: 0,
    /** 1: the user has the mall's paid member card. */
    is_vip_card_user: 0 as 0 | 1,
    showLoginModal: false,
    /** Shows the prompt that only certified residents can go on. */
    showAuthenModal: false,
  }),
  getters: {
    /** Neither logged in, nor a user whose login has expired. */
    isVisitor: (state) => !state.hasLogin && !state.hasLapsed,
    /** The user's id at the mall; until that is known, the own server's. */
    mallId: ({ userInfo }) => userInfo.options?.user_id ?? userInfo.id,
    /** The user's role in the community, as a code: see `roles`. */
    role: (state) => roleNamed(state.identity),
  },
});
