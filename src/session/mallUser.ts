import { trigger } from '@/core/events';
import { mallApi } from '@/core/mallApi';
import { accepted, request, type Answer } from '@/core/request';
import { getStorageSync, setStorageSync } from '@/core/storage';
import { phone } from '@/phone';
import { useUser } from '@/store/user';
import { usePage } from '@/store/page';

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

export const isLogin = () => Boolean(useUser().accessToken || getStorageSync('accessToken'));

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
  const all = waiting;
  waiting = [];
  all.forEach(settle);
}

/** Every login road ends here: what waited for the login goes on. */
export function loginStored() {
  forgetInfo();
  const token = getStorageSync('accessToken');
  settleWaiting(({ resolve }) => resolve(token));
  trigger('EVENT_USER_LOGIN');
}

/** The person has closed the login prompt. */
export const loginDeclined = () => settleWaiting(({ reject }) => reject('请先登录'));

let info: Promise<MallUser> | undefined;
/** The next question asks the mall again; an answer that is still on its way counts for nobody. */
export const forgetInfo = () => void (info = undefined);

/** The mall's user record, read once until a refresh is asked for. */
export async function getInfo({ refresh = false } = {}): Promise<MallUser> {
  if (refresh) forgetInfo();
  if (!info) await getAccessToken();
  if (!info) {
    const asked = (info = askInfo());
    asked.then(
      (record) => asked === info && takeInfo(record),
      () => asked === info && forgetInfo(),
    );
  }
  return info;
}

const askInfo = async () => accepted(await request<Answer<MallUser>>({ url: mallApi.user.user_info }, 2));

function takeInfo(record: MallUser) {
  const user = useUser();
  setStorageSync('platform', record.platform);
  user.cart_nums = record.cart_nums;
  user.userInfo = { ...user.userInfo, ...record };
  trigger('EVENT_USER_REGISTER', record);
  const coupons = record.register?.coupon_list;
  if (coupons) usePage().coupon = { list: coupons, type: 'register' };
}

export const silentLogin = () => {};

/** False: the phone gives out a profile only together with a login. */
export const canIUseGetUserProfile = () => false;

/** The profile of the person's WeChat account, as the mall's profile login takes it. */
export async function getUserProfile() {
  const { profile } = await phone.outsideLogin('weixin');
  return { detail: { encryptedData: '', iv: '', rawData: JSON.stringify(profile), signature: '' } };
}
