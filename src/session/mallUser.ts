import { hideLoading } from '@/core/dialogs';
import { trigger } from '@/core/events';
import { ask } from '@/core/request';
import { mallUser, type MallUser } from '@/resources/account/mallUser';
import { store } from '@/store';

const { user, page } = store;

export const isLogin = () => Boolean(user.accessToken);

let waiting: { resolve: () => void; reject: (reason: unknown) => void }[] = [];

/** Goes on once somebody is logged in; raises the login prompt and waits for it when nobody is. */
async function loggedIn() {
  if (isLogin()) return;
  // It would cover the prompt.
  hideLoading();
  user.showLoginModal = true;
  await new Promise<void>((resolve, reject) => waiting.push({ resolve, reject }));
}

/** Somebody is in the middle of something that goes on after the login. */
export const isAwaited = () => waiting.length > 0;

function settleWaiting(settle: (one: (typeof waiting)[number]) => void) {
  user.showLoginModal = false;
  const all = waiting;
  waiting = [];
  all.forEach(settle);
}

/** Every login road ends here: what waited for the login goes on. */
export function loginStored() {
  forgetInfo();
  settleWaiting(({ resolve }) => resolve());
  trigger('EVENT_USER_LOGIN');
}

/** The person has closed the login prompt. */
export const loginDeclined = () => settleWaiting(({ reject }) => reject('请先登录'));

let info: Promise<MallUser> | undefined;
/** The next question asks the mall again; an answer that is still on its way counts for nobody. */
export const forgetInfo = () => void (info = undefined);

/** The mall's record of the person, read once until a refresh is asked for. */
export async function getInfo({ refresh = false } = {}): Promise<MallUser> {
  if (refresh) forgetInfo();
  if (!info) await loggedIn();
  if (!info) {
    const asked = (info = ask(mallUser));
    asked.then(
      (record) => asked === info && takeInfo(record),
      () => asked === info && forgetInfo(),
    );
  }
  return info;
}

function takeInfo(record: MallUser) {
  user.cart_nums = record.cart_nums;
  user.is_vip_card_user = record.is_vip_card_user;
  user.userInfo = { ...user.userInfo, ...record };
  const coupons = record.register?.coupon_list;
  if (coupons) page.coupon = { list: coupons, type: 'register' };
}
