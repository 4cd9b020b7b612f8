import { showToast } from '@/core/dialogs';
import type { AppEvents } from '@/core/events';
import { countOnTop } from '@/core/onTop';
import type { Page } from '@/core/ownPage';
import { closePage, replacePage, stack } from '@/core/pages';
import { getStorageSync, setStorageSync } from '@/core/storage';
import type { ShopLogin } from '@/resources/account/account';

/** A merchant's login lies beside their own, and goes with it. */
const KEY = 'MCH2019';
export const shopLoginNow = () => (getStorageSync(KEY) || undefined) as ShopLogin | undefined;
export const keepShopLogin = (login: ShopLogin) => setStorageSync(KEY, login);

/** Whether the mall has closed a shop, as its office has just heard: without its home, the login page still tells. */
export function noteShut(mch: number, is_shut: 0 | 1) {
  const login = shopLoginNow();
  if (login?.mch.id === mch) keepShopLogin({ ...login, mch: { ...login.mch, is_shut } });
}

const LOGIN = 'plugins/mch/mch/login/login';
const HOME = 'plugins/mch/mch/myshop/myshop';

/** Some pages are the mall's office as well: there the shop has a number. */
const isOfShop = ({ route, query }: Page) =>
  route.startsWith('plugins/mch/mch/') ||
  (/^pages\/(app_admin|goods-edit)\//.test(route) && Number(query.mch_id) > 0);

/** Puts a page in place of the office's own that lie in front. */
const replaceOffice = (page: Page, route: string) => replacePage(page, route, {}, {}, countOnTop(isOfShop));

/** Whoever has left the `page` of the login meanwhile stays where they are. */
export async function enterOffice(page: Page, login: ShopLogin) {
  showToast({ title: '登陆成功', icon: 'success' });
  keepShopLogin(login);
  await (page === stack.top ? replaceOffice(page, HOME) : closePage(page));
}

let leaving = false;
/** The office is closed: its login takes the place of its pages, once for all that they have asked. */
export async function leaveOffice({ token, words }: AppEvents['officeClosed']) {
  const now = shopLoginNow()?.token;
  const page = stack.top!;
  // What lies under another page asks again once somebody comes back to it.
  if (leaving || !isOfShop(page) || page.route === LOGIN || (now && now !== token)) return;
  leaving = true;
  try {
    await replaceOffice(page, LOGIN);
    showToast({ title: words });
  } finally {
    leaving = false;
  }
}
