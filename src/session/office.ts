import { showToast } from '@/core/dialogs';
import type { AppEvents } from '@/core/events';
import { countOnTop } from '@/core/onTop';
import type { Page } from '@/core/ownPage';
import { closePage, replacePage, stack } from '@/core/pages';
import { getStorageSync, setStorageSync } from '@/core/storage';
import type { ShopLogin } from '@/resources/account/account';

/** Storage key of a merchant's login to their shop's office. It is separate from the user's login, and ends with it. */
const KEY = 'MCH2019';
export const currentShopLogin = () => (getStorageSync(KEY) || undefined) as ShopLogin | undefined;
export const storeShopLogin = (login: ShopLogin) => setStorageSync(KEY, login);

/** Stores whether the mall has closed the shop, so that the office's login page can say so. */
export function storeShutState(mch: number, is_shut: 0 | 1) {
  const login = currentShopLogin();
  if (login?.mch.id === mch) storeShopLogin({ ...login, mch: { ...login.mch, is_shut } });
}

const LOGIN = 'plugins/mch/mch/login/login';
const HOME = 'plugins/mch/mch/myshop/myshop';

/** Whether a page belongs to a shop's office. Some pages also belong to the mall's office, which has no `mch_id`. */
const isOfShop = ({ route, query }: Page) =>
  route.startsWith('plugins/mch/mch/') ||
  (/^pages\/(app_admin|goods-edit)\//.test(route) && Number(query.mch_id) > 0);

/** Replaces all office pages in front by one page. */
const replaceOffice = (page: Page, route: string) => replacePage(page, route, {}, {}, countOnTop(isOfShop));

/** Stores the login, and opens the office's home, unless the user has left the login `page` meanwhile. */
export async function enterOffice(page: Page, login: ShopLogin) {
  showToast({ title: '登陆成功', icon: 'success' });
  storeShopLogin(login);
  await (page === stack.top ? replaceOffice(page, HOME) : closePage(page));
}

let leaving = false;
/**
 * Replaces the office's pages by its login page after the merchant's login has ended: once, even if several requests
 * were refused. `token` is the login that they had sent, `words` the message for the merchant.
 */
export async function leaveOffice({ token, words }: AppEvents['officeClosed']) {
  const currentToken = currentShopLogin()?.token;
  /** The merchant has logged in again since that request. */
  const hasNewLogin = currentToken && currentToken !== token;
  const page = stack.top!;
  // An office page below another page sends its request again when it comes to the front.
  if (leaving || !isOfShop(page) || page.route === LOGIN || hasNewLogin) return;
  leaving = true;
  try {
    await replaceOffice(page, LOGIN);
    showToast({ title: words });
  } finally {
    leaving = false;
  }
}
