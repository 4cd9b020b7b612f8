import { awaitLogin, resumeAfterLogin } from '@/core/login';
import { stack } from '@/core/pages';
import { ask } from '@/core/request';
import { overlaysAllowed } from '@/core/start';
import { mallUser, type MallUser } from '@/resources/account/mallUser';
import { store } from '@/store';

const { user } = store;

/** Called when the user has closed the prompt for a login or certification, or has left its page. */
export function declineLogin(page = stack.top) {
  user.$patch({ showLoginModal: false, showAuthenModal: false });
  resumeAfterLogin(false, page);
}

let info: Promise<MallUser> | undefined;
/** Makes the next `getInfo` ask the mall again; the answer to a pending request is ignored. */
export const discardInfo = () => void (info = undefined);

/** The mall's record of the user, loaded once until `refresh` is set. Visitors are asked to log in first. */
export async function getInfo({ refresh = false } = {}): Promise<MallUser> {
  if (refresh) discardInfo();
  if (!info && !user.hasLogin) await awaitLogin();
  if (!info) {
    const request = (info = ask(mallUser));
    request.then(
      (record) => request === info && takeInfo(record),
      () => request === info && discardInfo(),
    );
  }
  return info;
}

function takeInfo(record: MallUser) {
  user.cart_nums = record.cart_nums;
  user.is_vip_card_user = record.is_vip_card_user;
  // The mall may have another id and name for the user.
  const { id, name, phone } = user.userInfo;
  user.userInfo = { ...user.userInfo, ...record, id, name, phone };
  const coupons = record.register?.coupon_list;
  if (!coupons) return;
  // A new user has received coupons: `<app-coupon-modal>` shows them, which is one of the overlays.
  overlaysAllowed.value = true;
  store.page.coupon = { list: coupons, type: 'register' };
}
