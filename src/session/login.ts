import { ABANDONED, refuse } from '@/core/actions';
import { trigger } from '@/core/events';
import { resumeAfterLogin } from '@/core/login';
import { countOnTop } from '@/core/onTop';
import type { Page } from '@/core/ownPage';
import { closePage, openPage, replacePage, stack } from '@/core/pages';
import { ask, serverMessageOf } from '@/core/request';
import { reportSuppressedFailure } from '@/core/lostSubmission';
import { setStorageSync } from '@/core/storage';
import { fetchMallLogin } from './mallToken';
import { discardInfo } from './mallUser';
import { restoreUserPages } from './takeUp';
import {
  identities,
  identityText,
  passwordLogin,
  type Account,
  type Role,
} from '@/resources/account/account';
import { switchToRole, certificationOf, myProfile } from '@/resources/account/role';
import { store } from '@/store';
import { visitorAccount } from '@/store/user';
import type { Call } from '@/resources/base/call';
import { pictureUrl } from '@/core/settings';
import { showToast } from '@/core/dialogs';

let rejectLatest = (_: string) => {};
/** Ends a login that is still running, as when the user starts another: later answers to it are ignored. */
export const abandonLogin = () => rejectLatest(ABANDONED);

/** Waits for an answer during a login; rejects if another login is started meanwhile. */
export function waitInLogin<T>(answer: Promise<T>) {
  abandonLogin();
  return new Promise<T>((resolve, reject) => {
    rejectLatest = reject;
    answer.then(resolve, reject);
  });
}

/** Sends a request of a login, with the token that the login has received so far. */
export async function askForLogin<Asked, Told>(call: Call<Asked, Told>, asked: Asked, token?: string) {
  try {
    // Quiet, so that an abandoned login doesn't show network errors.
    return await waitInLogin(ask(call as Call<unknown, Told>, asked, { token, quiet: true }));
  } catch (error) {
    throw reportSuppressedFailure(error);
  }
}

/** Stores the user's role in the community; without a `userpower` the user isn't certified. */
export function storeIdentity(userpower?: number | string | null) {
  const identity = identityText(userpower);
  const authentication = identity !== identities[0];
  store.user.$patch({ identity, authentication });
  setStorageSync('identity', identity);
  if (authentication) trigger('getUserOtherData');
}

/**
 * Reloads the user's role in the community, which may have changed on another phone. Servers send none while an
 * application for a role is pending: the requested role stays, until the profile page or a switch to it shows that it
 * wasn't granted.
 */
export async function renewIdentity() {
  const { user } = store;
  const { identity, userInfo } = user;
  if (!user.hasLogin) return;
  const { userpower } = await ask(myProfile, undefined, { quiet: true });
  const isUnchanged = user.identity === identity && user.userInfo.id === userInfo.id;
  if (isUnchanged && userpower && identityText(userpower) !== identity) storeIdentity(userpower);
}

/**
 * Switches the user to another role in the community, and returns the server's answer. For a role that the user doesn't
 * have yet, opens its certification instead, unless the user has left the `page`.
 */
export async function switchRole(page: Page, role: Role) {
  const answer = await ask(switchToRole, { status: role });
  if (!answer.userpower) {
    // The app shows the role because the user has applied for it, but it wasn't granted.
    if (role === store.user.role) storeIdentity();
    if (page.shown) await openPage('pages/owner/certification/certification', certificationOf(role));
    return undefined;
  }
  storeIdentity(role);
  return answer;
}

/** Stores the user's record, with the picture and name that the app shows. */
export function storeUserInfo(account: Partial<Account>) {
  const { headerimg, name, phone } = account;
  const avatarUrl = headerimg ? pictureUrl(headerimg) : visitorAccount.avatarUrl;
  store.user.userInfo = { ...account, avatarUrl, nickName: name || phone };
  setStorageSync('userInfo', store.user.userInfo);
}

const loginPages = ['login/login', 'register/register', 'binding-phone/binding-phone'].map(
  (page) => `pages/owner/${page}`,
);
const isLoginPage = ({ route }: Page) => loginPages.includes(route);

/** Closes the login pages, back to the page that needed the login. If there is none, opens the user's own page. */
async function leaveLogin() {
  const top = stack.top!;
  if (!isLoginPage(top)) return;
  const count = countOnTop(isLoginPage);
  await (count <= top.depth ? closePage(top, count) : replacePage(top, 'pages/my/my'));
  // After a reload, the pages below are only known once they come to the front.
  if (stack.top !== top) await leaveLogin();
}

/**
 * The last step of every login method, with the own server's token and the user's record. Stores the login, returns to
 * the page that needed it, and resumes the actions that were waiting for it. Nothing is stored before.
 *
 * `identifier`: the phone number, or the id of the WeChat or Alipay account, with which the user has logged in. A login
 * by password has none.
 */
export async function completeLogin(
  token: string,
  account: Partial<Account>,
  identifier: { userPhone?: string; openID?: string } = {},
) {
  restoreUserPages(
    account.id,
    stack.pages.filter((page) => !isLoginPage(page)),
  );
  // Also used as the mall's token until the mall has sent its own.
  const stored = { accessToken: token, ownToken: token, ...identifier };
  for (const [key, value] of Object.entries(stored)) setStorageSync(key, value);
  store.user.$patch({
    hasLogin: true,
    hasLapsed: false,
    userId: account.id ?? '',
    showLoginModal: false,
    loginMethods: (identifier.userPhone && 'phone') || (identifier.openID && 'wx') || '',
    ...identifier,
  });
  // The user is logged in even if the mall fails: only the mall's requests wait for this.
  fetchMallLogin().catch(() => {});
  storeUserInfo(account);
  storeIdentity(account.userpower);
  discardInfo();
  trigger('EVENT_USER_LOGIN');
  const leaving = leaveLogin();
  // Resolves with true: the user is back. But not at once, as the login's own action has to end first.
  resumeAfterLogin(leaving.then(() => new Promise((resolve) => setTimeout(resolve, 0, true))));
  await leaving;
  // Login pages below another page close once they come to the front.
  for (const { hooks } of stack.pages.filter(isLoginPage)) hooks.show.add(leaveLogin);
}

export async function loginByPassword(phone: string, pws: string, title = '登录成功') {
  const account = await askForLogin(passwordLogin, { phone, pws });
  // A refusal comes in the same form as an account, but without a `uuid`.
  if (!account?.uuid) refuse(serverMessageOf(account));
  await completeLogin(account.uuid, { ...account, phone: account.phone || phone });
  showToast({ title, icon: 'success' });
}
