import { awaitLogin, resumeAfterLogin } from '@/core/login';
import { stack } from '@/core/pages';
import { ask } from '@/core/request';
import { overlaysAllowed } from '@/core/start';
import { mallUser, type MallUser } from '@/resources/account/mallUser';
import { store } from '@/store';

const { user } = store;

/** The person has closed the prompt for a login, or for the certification, or has left its page. */
export function loginDeclined(page = stack.top) {
  user.$patch({ showLoginModal: false, showAuthenModal: false });
  resumeAfterLogin(false, page);
}

let info: Promise<MallUser> | undefined;
/** The next question asks the mall again; an answer that is still on its way counts for nobody. */
export const forgetInfo = () => void (info = undefined);

/** The mall's record of the person, read once until a refresh is asked for. Who isn't logged in is offered the login first. */
export async function getInfo({ refresh = false } = {}): Promise<MallUser> {
  if (refresh) forgetInfo();
  if (!info && !user.hasLogin) await awaitLogin();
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
  // The mall may number and name them in its own way.
  const { id, name, phone } = user.userInfo;
  user.userInfo = { ...user.userInfo, ...record, id, name, phone };
  const coupons = record.register?.coupon_list;
  if (!coupons) return;
  overlaysAllowed.value = true;
  store.page.coupon = { list: coupons, type: 'register' };
}
