import { ABANDONED, refuse } from '@/core/actions';
import { trigger } from '@/core/events';
import { resumeAfterLogin } from '@/core/login';
import { countOnTop } from '@/core/onTop';
import type { Page } from '@/core/ownPage';
import { closePage, openPage, replacePage, stack } from '@/core/pages';
import { ask, refusalWords } from '@/core/request';
import { reportSuppressedFailure } from '@/core/lostSubmission';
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
import type { Call } from '@/resources/base/call';
import { pictureUrl } from '@/core/settings';
import { showToast } from '@/core/dialogs';

let giveUp = (_: string) => {};
/** Whoever taps again to log in has given up the try before: it ends there, and nothing that it still hears counts. */
export const giveUpTry = () => giveUp(ABANDONED);

/** A login goes on with this answer, unless another try has taken its place. */
export function inTry<T>(answer: Promise<T>) {
  giveUpTry();
  return new Promise<T>((resolve, reject) => {
    giveUp = reject;
    answer.then(resolve, reject);
  });
}

/** Asks something for a login, with the token that it has got so far. */
export async function askInTry<Asked, Told>(call: Call<Asked, Told>, asked: Asked, token?: string) {
  try {
    // Of a try that was given up, nobody hears that the network failed.
    return await inTry(ask(call as Call<unknown, Told>, asked, { token, quiet: true }));
  } catch (error) {
    throw reportSuppressedFailure(error);
  }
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
 * taken to its certification instead, from the `page` where they have asked.
 */
export async function switchRole(page: Page, role: Role) {
  const held = await ask(askForRole, { status: role });
  if (!held.userpower) {
    if (role === store.user.role) keepIdentity();
    if (page.shown) await openPage('pages/owner/certification/certification', certificationOf(role));
    return undefined;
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
  const count = countOnTop(isDoor);
  await (count <= top.depth ? closePage(top, count) : replacePage(top, 'pages/my/my'));
  // After a reload those below it are only known once they are in front.
  if (stack.top !== top) await leaveLogin();
}

/**
 * Every login road ends here, with the own server's token and the person's record: nothing is stored of a login before.
 * They come back to where they were, and what waited for the login goes on.
 */
export async function completeLogin(
  token: string,
  account: Partial<Account>,
  by: { userPhone?: string; openID?: string } = {},
) {
  takeUp(
    account.id,
    stack.pages.filter((page) => !isDoor(page)),
  );
  // It stands for that of the mall as well, until that has come.
  const stored = { accessToken: token, ownToken: token, ...by };
  for (const [key, value] of Object.entries(stored)) setStorageSync(key, value);
  store.user.$patch({
    hasLogin: true,
    hasLapsed: false,
    userId: account.id ?? '',
    showLoginModal: false,
    loginMethods: (by.userPhone && 'phone') || (by.openID && 'wx') || '',
    ...by,
  });
  // Whatever the mall says, the person is logged in: only its own calls wait for this.
  exchangeLogin().catch(() => {});
  keepUserInfo(account);
  keepIdentity(account.userpower);
  forgetInfo();
  trigger('EVENT_USER_LOGIN');
  const left = leaveLogin();
  // The login's own action ends first: it belongs to a page that is gone.
  resumeAfterLogin(left.then(() => new Promise((goOn) => setTimeout(goOn, 0, true))));
  await left;
  // Those under another page close once they are in front.
  for (const { hooks } of stack.pages.filter(isDoor)) hooks.show.add(leaveLogin);
}

export async function loginByPassword(phone: string, pws: string, title = '登录成功') {
  const account = await askInTry(passwordLogin, { phone, pws });
  // The answer has no envelope, in which a no could stand.
  if (!account?.uuid) refuse(refusalWords(account));
  await completeLogin(account.uuid, { ...account, phone: account.phone || phone });
  showToast({ title, icon: 'success' });
}
