import { refuse } from '@/core/actions';
import { trigger } from '@/core/events';
import { endWaiting } from '@/core/login';
import type { Page } from '@/core/ownPage';
import { back, openPage, relaunch, stack } from '@/core/pages';
import { ask, wordsOf } from '@/core/request';
import { setStorageSync } from '@/core/storage';
import { exchangeLogin } from './mallToken';
import { forgetInfo } from './mallUser';
import { takeUp } from './takeUp';
import {
  identities,
  identityText,
  passwordLogin,
  type Account,
  type Role,
} from '@/resources/account/account';
import { askForRole, certificationOf, myProfile } from '@/resources/account/role';
import { store } from '@/store';
import { nobody } from '@/store/user';
import { pictureUrl } from '@/core/settings';
import { showToast } from '@/core/dialogs';

/** The own server's. It stands for that of the mall as well, until that has come. */
export function keepToken(token: string) {
  store.user.accessToken = token;
  setStorageSync('accessToken', token);
  setStorageSync('ownToken', token);
}

export function keepIdentity(userpower?: number | string | null) {
  const identity = identityText(userpower);
  const authentication = identity !== identities[0];
  store.user.$patch({ identity, authentication });
  setStorageSync('identity', identity);
  if (authentication) trigger('getUserOtherData');
}

/**
 * The person may have changed their role on another phone. Servers tell none as long as somebody waits to be certified:
 * what was applied for holds until the profile page, or a switch to that role, says that they don't have it.
 */
export async function renewIdentity() {
  const { user } = store;
  const { identity, userInfo } = user;
  if (!user.hasLogin) return;
  const { userpower } = await ask(myProfile, undefined, { quiet: true });
  const asBefore = user.identity === identity && user.userInfo.id === userInfo.id;
  if (asBefore && userpower && identityText(userpower) !== identity) keepIdentity(userpower);
}

/**
 * Acts in another role from now on, and answers what the server says of it. Who doesn't hold the role yet is
 * taken to its certification instead.
 */
export async function switchRole(role: Role) {
  const held = await ask(askForRole, { status: role });
  if (!held.userpower) {
    if (role === store.user.role) keepIdentity();
    return void openPage('pages/owner/certification/certification', certificationOf(role));
  }
  keepIdentity(role);
  return held;
}

/** What the app shows of the person who is logged in: a picture and a name, too. */
export function keepUserInfo(account: Partial<Account>) {
  const { headerimg, name, phone } = account;
  const avatarUrl = headerimg ? pictureUrl(headerimg) : nobody.avatarUrl;
  store.user.userInfo = { ...account, avatarUrl, nickName: name || phone };
  setStorageSync('userInfo', store.user.userInfo);
}

const doors = ['login/login', 'register/register', 'binding-phone/binding-phone'].map(
  (page) => `pages/owner/${page}`,
);
const isDoor = ({ route }: Page) => doors.includes(route);

/** Back to the page where the login was asked for; who came for the login itself finds their own page. */
async function leaveLogin() {
  const top = stack.top!;
  if (!isDoor(top)) return;
  const first = Math.min(...stack.pages.filter(isDoor).map((page) => page.depth));
  await (first ? back(top.depth - first + 1) : relaunch('pages/my/my'));
  // After a reload those below it are only known once they are in front.
  if (stack.top !== top) await leaveLogin();
}

/**
 * Every login road ends here, with the person's record from the own server. They come back to where they were, and
 * what waited for the login goes on.
 */
export async function completeLogin(account: Partial<Account>) {
  takeUp(
    account.id,
    stack.pages.filter((page) => !isDoor(page)),
  );
  store.user.$patch({ hasLogin: true, hasLapsed: false, userId: account.id ?? '', showLoginModal: false });
  keepUserInfo(account);
  keepIdentity(account.userpower);
  forgetInfo();
  trigger('EVENT_USER_LOGIN');
  await leaveLogin();
  // The login's own action ends first: it belongs to a page that is gone.
  setTimeout(() => endWaiting(true));
}

export async function loginByPassword(phone: string, pws: string, title = '登录成功') {
  const account = await ask(passwordLogin, { phone, pws });
  // The answer has no envelope, in which a no could stand.
  if (!account?.uuid) refuse(wordsOf(account));
  keepToken(account.uuid);
  // Whatever the mall says, the person is logged in: only its own calls wait for this.
  exchangeLogin().catch(() => {});
  await completeLogin({ ...account, phone: account.phone || phone });
  showToast({ title, icon: 'success' });
}
