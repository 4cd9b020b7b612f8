/*
 * Keeps the login token and the mall's user record, and lets callers wait for a login.
 * `getAccessToken` queues whoever comes without a token, until `loginStored` or `loginDeclined`
 * settles the whole queue. `getInfo` passes through there before it asks the server, and keeps the
 * answer in module state until `forgetInfo`.
 */
import { trigger } from './events';
import { mallApi } from './mallApi';
import { request, type Answer } from './request';
import { getStorageSync, setStorageSync } from './storage';
import { deepClone } from './utils';
import { useUser } from '@/store/modules/user';
import { usePage } from '@/store/modules/page';

/** The mall's record of the person. */
export interface MallUser {
  platform: string;
  cart_nums: number;
  nickname: string;
  avatar: string;
  integral: number | string;
  balance: string;
  coupon: number;
  card: number;
  identity: { is_admin: number; member_level: unknown };
  register?: { coupon_list?: unknown[] };
}

let info: MallUser | undefined;
export const forgetInfo = () => void (info = undefined);

export const isLogin = () => Boolean(useUser().accessToken || getStorageSync('accessToken'));

/**
 * Wakes nobody: `loginStored` has to follow, as it reads the token from storage and hands it to
 * those who wait.
 */
export const loginByToken = (token: string | null) => setStorageSync('accessToken', token);

let waiting: { resolve: (token: string) => void; reject: (reason: unknown) => void }[] = [];

/** The login token; raises the login prompt and waits for it when there is none. */
export async function getAccessToken({ cacheOnly = false } = {}): Promise<string> {
  const token = getStorageSync('accessToken');
  if (token || cacheOnly) return token;
  useUser().showLoginModal = true;
  return new Promise((resolve, reject) => waiting.push({ resolve, reject }));
}

function settleWaiting(settle: (one: (typeof waiting)[number]) => void) {
  useUser().showLoginModal = false;
  // The queue is emptied first, so that each caller is settled once and later ones wait for the
  // next login.
  const all = waiting;
  waiting = [];
  all.forEach(settle);
}

/** Every login road ends here: what waited for the login goes on. */
export function loginStored() {
  const token = getStorageSync('accessToken');
  settleWaiting(({ resolve }) => resolve(token));
  trigger('EVENT_USER_LOGIN');
}

export const loginDeclined = () => settleWaiting(({ reject }) => reject('请先登录'));

/** The mall's user record, read once until a refresh is asked for. */
export async function getInfo({ refresh = false } = {}): Promise<MallUser> {
  if (refresh) forgetInfo();
  // Calls made before the first answer each send their own request, as only the finished record is
  // kept.
  if (info) return info;
  await getAccessToken();
  const { code, msg, data } = await request<Answer<MallUser>>({ url: mallApi.user.user_info }, 2);
  if (code !== 0) throw msg;
  setStorageSync('platform', data.platform);
  useUser().cart_nums = data.cart_nums;
  info = deepClone(data);
  // `info` is set by now, so a listener that calls `getInfo` gets this record without another
  // request.
  trigger('EVENT_USER_REGISTER', info);
  const coupons = info.register?.coupon_list;
  if (coupons) usePage().actionSetCoupon({ list: coupons, type: 'register' });
  return info;
}
