import { createHash, randomBytes } from 'node:crypto';
import * as v from 'valibot';
import { isAdmin } from '../mall/member';
import { applicationOf } from './application';
import { onNewPassword, userByToken, type AccountRow } from '../base/accountRecords';
import {
  answer,
  answerAll,
  answerFor,
  notLoggedIn,
  Refusal,
  type RequestContext,
  type Reply,
  type Shape,
  type ShapeIfNeeded,
} from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { notify, noticeHtml } from '../community/notice';
import { dropPayees } from '../mall/earning/cashOut';
import { shopOf, type Shop } from '../mall/goods/shops';
import { join } from '../mall/plugins';
import { maybe, newPassword, text, whole } from '../base/shapes';
import { checkPassword, resetRateLimit, hashPassword } from '../base/password';
import { mallLogin, shopLogout, type Merchant } from '@/resources/account/account';
import type { Call } from '@/resources/base/call';
import type { OfficeCall } from '@/resources/office/call';
import {
  changeShopPassword,
  confirmWebLogin,
  OFFICE_LOGIN_TTL,
  shopLogin,
  WEB_CODE_TTL,
} from '@/resources/office/login';

/** A user in an office: that of the shop `mch`, or with 0 that of the mall. */
export interface Officer extends AccountRow {
  mch: number;
}

// A login to an office ends with the login to the app from which it was opened (`login`), if there was one.
table(
  `CREATE TABLE office_logins (
    token TEXT PRIMARY KEY, mch INTEGER NOT NULL REFERENCES mall_shops, login TEXT NOT NULL, at INTEGER NOT NULL
  );
  CREATE TABLE office_web_logins (token TEXT PRIMARY KEY, mch INTEGER REFERENCES mall_shops, at INTEGER NOT NULL);`,
);

const hash = (token: string) => createHash('sha256').update(token).digest('hex');

/** Begins a login to a shop's office, and answers its token; `userToken` is that of the user's own login. */
export function openOffice(mch: number, userToken = '') {
  const token = randomBytes(24).toString('hex');
  const login =
    row<{ login: string }>('SELECT login FROM sessions WHERE token = ?', hash(userToken))?.login ?? '';
  insert('office_logins', { token: hash(token), mch, login, at: Date.now() });
  return token;
}

/**
 * The owner of the shop that an office's token belongs to. A shop that the mall has closed (`shut`) can be left out.
 */
const ownerOf = (token: string, includesShut: boolean) =>
  row<Officer>(
    `SELECT accounts.*, office_logins.mch FROM office_logins
     JOIN mall_shops ON mall_shops.id = office_logins.mch JOIN accounts ON accounts.id = owner
     WHERE token = ? AND at > ? AND shut <= ?
       AND (login = '' OR EXISTS (SELECT 1 FROM sessions WHERE sessions.login = office_logins.login))`,
    hash(token),
    Date.now() - OFFICE_LOGIN_TTL,
    Number(includesShut),
  );

/** Begins the login of an office on a computer: its page shows the token as a code, which the merchant scans. */
export function webLogin() {
  const token = randomBytes(24).toString('hex');
  run('DELETE FROM office_web_logins WHERE at < ?', Date.now() - OFFICE_LOGIN_TTL);
  insert('office_web_logins', { token: hash(token), at: Date.now() });
  return { token };
}

/**
 * The shop for which a merchant has confirmed the login of a computer; undefined before that, and once the login has
 * ended.
 */
export function shopAtWeb(token: string) {
  const login = row<{ mch: number }>(
    'SELECT mch FROM office_web_logins WHERE token = ? AND mch IS NOT NULL AND at > ?',
    hash(token),
    Date.now() - OFFICE_LOGIN_TTL,
  );
  const shop = login && shopOf(login.mch);
  return shop && !shop.shut ? shop : undefined;
}

/** Ends all logins to a shop's office, on phones and computers, except the one with `remainingToken`. */
function closeOffice(mch: number, remainingToken = '') {
  run('DELETE FROM office_logins WHERE mch = ? AND token <> ?', mch, hash(remainingToken));
  run('DELETE FROM office_web_logins WHERE mch = ?', mch);
}

// The shop's own password stays valid, as the people who work there log in with it.
onNewPassword((account) =>
  rows<{ id: number }>('SELECT id FROM mall_shops WHERE owner = ?', account).forEach(({ id }) =>
    closeOffice(id),
  ),
);

/** Confirms the login of a computer for a shop, which works once, and only until the code expires. */
const confirmWeb = (token: string, mch: number) =>
  run(
    'UPDATE office_web_logins SET mch = ? WHERE token = ? AND mch IS NULL AND at > ?',
    mch,
    hash(token),
    Date.now() - WEB_CODE_TTL,
  ).changes > 0;

const officerFor =
  (includesShut: boolean) =>
  (token = '', parameters: unknown): Officer => {
    const officer = ownerOf(token, includesShut);
    if (!officer) throw new Refusal('店铺登录已失效，请重新登录', 403, { office: 'closed' });
    const { mch_id } = Object(parameters) as { mch_id?: unknown };
    if (mch_id !== undefined && Number(mch_id) !== officer.mch) throw new Refusal('无权查看其他店铺', 403);
    return officer;
  };

function adminOfficer(token: string | undefined): Officer {
  const user = userByToken(token);
  if (!user) throw notLoggedIn(token);
  if (!isAdmin(user)) throw new Refusal('您没有商城管理权限', 403);
  return { ...user, mch: 0 };
}

const shopOfficer = officerFor(false);

/** Answers a call of a merchant's office. The token identifies the shop. */
export const answerShop = answerFor(shopOfficer, 'mch_id');

/**
 * Like `answerShop`, but also for a shop that the mall has closed: its owner can still open the office's home, which
 * says so, and get the money.
 */
export const answerOwner = answerFor(officerFor(true), 'mch_id');

/** Answers a call of the mall's own office. */
export const answerAdmin = answerFor(adminOfficer);

interface AnswerOffice {
  <Asked, Told>(
    call: OfficeCall<Asked, Told>,
    handle: (given: RequestContext<Officer>) => Reply<Told>,
    ...needsShape: ShapeIfNeeded<Asked>
  ): void;
  <Asked, Told, Read>(
    call: OfficeCall<Asked, Told>,
    shape: Shape<Asked, Read>,
    handle: (given: RequestContext<Officer> & { asked: Read }) => Reply<Told>,
  ): void;
}
type AnyAnswer = (call: Call<never, unknown>, ...how: unknown[]) => void;

const answerNamed = answerFor((token, parameters) =>
  Number(Object(parameters).mch_id) ? shopOfficer(token, parameters) : adminOfficer(token),
) as AnyAnswer;
/**
 * Answers a call that both offices send to the same address: if it names a shop (`mch_id`) for that shop, else for the
 * mall.
 */
export const answerEither: AnswerOffice = ({ shop }: OfficeCall<never, unknown>, ...how: unknown[]) =>
  answerNamed(shop, ...how);

/** Answers a call that each office sends to an address of its own; `user.mch` tells whose it is. */
export const answerOffice: AnswerOffice = ({ mall, shop }: OfficeCall<never, unknown>, ...how: unknown[]) => {
  (answerAdmin as AnyAnswer)(mall, ...how);
  (answerShop as AnyAnswer)(shop, ...how);
};

type OwnShop = Pick<Shop, 'name' | 'shut'> & { id: number; password: string };

/** A merchant who has a shop; `review_status` 1 is an accepted application. */
const merchantOf = ({ id, name, shut }: OwnShop): Merchant => ({ id, name, review_status: 1, is_shut: shut });
const openedFor = (shop: OwnShop, userToken: string) => ({
  token: openOffice(shop.id, userToken),
  mch: merchantOf(shop),
});

/**
 * The shop of an owner, found by the owner's phone or id. A merged account can have two: then the one that isn't
 * closed.
 */
const shopBy = (column: 'phone' | 'id', value: string | number) =>
  row<OwnShop>(
    `SELECT mall_shops.* FROM mall_shops JOIN accounts ON accounts.id = owner
     WHERE accounts.${column} = ? ORDER BY shut, mall_shops.id`,
    value,
  );

join({
  menu: (user) => [
    {
      name: '入驻商',
      picture: 'merchant',
      page: '/plugins/mch/mch/myshop/myshop',
      group: 'shops',
      place: 10,
    },
    ...(isAdmin(user)
      ? [
          {
            name: '商城管理',
            picture: 'office',
            page: '/pages/app_admin/index/index',
            open_type: 'app_admin',
            group: 'work' as const,
            place: 10,
          },
        ]
      : []),
  ],
  config: { mch: { app_image: { login: '/images/mall/shops/welcome.png' } } },
});

const rateLimitKey = (phone: string | null) => `office ${phone}`;

answerAll(
  shopLogin,
  v.object({ username: text(20), password: v.string() }),
  async ({ asked: { username, password }, token }) => {
    const shop = () => shopBy('phone', username);
    const stored = () => shop()?.password ?? null;
    const { right, refused } = await checkPassword(rateLimitKey(username), password, stored);
    if (refused) throw new Refusal('密码错误次数过多，请十分钟后再试', 429);
    if (!right) throw new Refusal('账号或密码错误');
    return openedFor(shop()!, token);
  },
);

/** The user's shop, or the application for one. With `is_review_status` this also opens the shop's office. */
answer(mallLogin, v.object({ is_review_status: maybe(whole()) }), ({ asked, user, token }) => {
  const shop = shopBy('id', user.id);
  if (shop) return asked.is_review_status ? openedFor(shop, token) : { mch: merchantOf(shop) };
  const application = applicationOf(user.id);
  const mch: Merchant | null = application
    ? { id: 0, name: application.name, review_status: application.status, is_shut: 0 }
    : null;
  return { mch };
});

answerAll(shopLogout, ({ token }) => run('DELETE FROM office_logins WHERE token = ?', hash(token)));

answerFor(shopOfficer)(confirmWebLogin, v.object({ token: text(100) }), ({ asked, user }) => {
  // A repeated confirmation succeeds, as the answer to the first one may have been lost.
  const isConfirmed = confirmWeb(asked.token, user.mch) || shopAtWeb(asked.token)?.mch_id === user.mch;
  if (!isConfirmed) throw new Refusal('二维码已失效，请刷新电脑上的页面后重新扫码');
  return '登录成功，电脑上已打开您的店铺';
});

/**
 * Notifies the owner of each new password of the shop. An intruder in the owner's account could set one, and it would
 * stay valid after the owner has changed the password of the account.
 */
const notifyOfPassword = ({ id, mch }: Officer) =>
  notify(
    id,
    'system',
    noticeHtml`“${shopOf(mch).name}”设置了新的店铺密码。如不是您同意的，请在“店铺设置”里点“修改密码”重设，店铺的其他登录会全部退出。` +
      '<a href="/plugins/mch/mch/myshop/myshop">进入店铺</a>',
  );

answerShop(
  changeShopPassword,
  v.object({ mch_id: whole(), password: newPassword }),
  async ({ asked, user, token }) => {
    const password = await hashPassword(asked.password);
    transaction(() => {
      run('UPDATE mall_shops SET password = ? WHERE id = ?', password, user.mch);
      closeOffice(user.mch, token);
      dropPayees(user.id, `mch ${user.mch}`);
      resetRateLimit(rateLimitKey(user.phone));
      notifyOfPassword(user);
    });
    return '密码修改成功';
  },
);
