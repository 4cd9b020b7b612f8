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
import { merchantStatus, shopLogout, type Merchant } from '@/resources/account/account';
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

// `office_logins` has the logins to shops' offices on phones. Each ends with the login to the app from which the office
// was opened (`login`); that is empty if there was none. `office_web_logins` has the logins on computers: `mch` is
// empty until a merchant has confirmed the login. Tokens are stored as hashes, and `at` is when the login began.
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
 * The owner of the shop to whose office this token belongs. Shops that the mall has closed only count with
 * `includesShut`.
 */
const ownerOf = (token: string, includesShut: boolean) =>
  row<Officer>(
    `SELECT accounts.*, office_logins.mch FROM office_logins
     JOIN mall_shops ON mall_shops.id = office_logins.mch JOIN accounts ON accounts.id = owner
     WHERE token = ? AND at > ? AND (shut = 0 OR ?)
       AND (login = '' OR EXISTS (SELECT 1 FROM sessions WHERE sessions.login = office_logins.login))`,
    hash(token),
    Date.now() - OFFICE_LOGIN_TTL,
    Number(includesShut),
  );

/** Begins a login to an office on a computer: the page shows the token as a QR code, which the merchant scans. */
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

// If users set a new password for their account, all logins to the offices of their shops end. A shop's own password
// stays valid, as the people who work there log in with it.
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

/**
 * Makes a function that finds the officer of a merchant's office by the token. It refuses a token without a login, and
 * a request that names another shop (`mch_id`).
 */
const officerFor =
  ({ includesShut }: { includesShut: boolean }) =>
  (token = '', parameters: unknown): Officer => {
    const officer = ownerOf(token, includesShut);
    // `office` tells the app that the login to the office has ended, not the user's own.
    if (!officer) throw new Refusal('店铺登录已失效，请重新登录', 403, { office: 'closed' });
    const { mch_id } = Object(parameters) as { mch_id?: unknown };
    if (mch_id !== undefined && Number(mch_id) !== officer.mch) throw new Refusal('无权查看其他店铺', 403);
    return officer;
  };

/** The officer of the mall's office, who needs the login of an admin to the app. */
function adminOfficer(token: string | undefined): Officer {
  const user = userByToken(token);
  if (!user) throw notLoggedIn(token);
  if (!isAdmin(user)) throw new Refusal('您没有商城管理权限', 403);
  return { ...user, mch: 0 };
}

const shopOfficer = officerFor({ includesShut: false });

/** Answers a call of a merchant's office. The token identifies the shop; the request has to name it, too (`mch_id`). */
export const answerShop = answerFor(shopOfficer, 'mch_id');

/**
 * Like `answerShop`, but also for a shop that the mall has closed: its owner can still open the office's home, which
 * says so, and get the money.
 */
export const answerOwner = answerFor(officerFor({ includesShut: true }), 'mch_id');

/** Answers a call of the mall's own office. */
export const answerAdmin = answerFor(adminOfficer);

/**
 * The type of `answerEither` and `answerOffice`. Like `answerShop`, they take a call, the shape of its parameters, and
 * a handler.
 */
interface AnswerOffice {
  /** For calls without parameters: if a call has some, `needsShape` makes the compiler demand their shape. */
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
/** For passing on arguments whose types `AnswerOffice` has checked. */
type AnyAnswer = (call: Call<never, unknown>, ...shapeAndHandler: unknown[]) => void;

/** Answers a call for the shop that it names, or for the mall if it names none. */
const answerByShopId = answerFor((token, parameters) =>
  Number(Object(parameters).mch_id) ? shopOfficer(token, parameters) : adminOfficer(token),
) as AnyAnswer;
/**
 * Answers a call that both offices send to the same address, so that it is registered only once. Merchants' offices
 * name their shop in it (`mch_id`), the mall's office doesn't.
 */
export const answerEither: AnswerOffice = (
  { shop }: OfficeCall<never, unknown>,
  ...shapeAndHandler: unknown[]
) => answerByShopId(shop, ...shapeAndHandler);

/**
 * Answers a call that each office sends to an address of its own. In the handler, `user.mch` tells which office it is.
 */
export const answerOffice: AnswerOffice = (
  { mall, shop }: OfficeCall<never, unknown>,
  ...shapeAndHandler: unknown[]
) => {
  (answerAdmin as AnyAnswer)(mall, ...shapeAndHandler);
  (answerShop as AnyAnswer)(shop, ...shapeAndHandler);
};

type OwnShop = Pick<Shop, 'name' | 'shut'> & { id: number; password: string };

/** A merchant who has a shop; `review_status` 1 is an accepted application. */
const merchantOf = ({ id, name, shut }: OwnShop): Merchant => ({ id, name, review_status: 1, is_shut: shut });
/** Opens a shop's office: the answer has the token of the new login. */
const openShop = (shop: OwnShop, userToken: string) => ({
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

// Adds the offices to the user center's menu, and the picture of the merchants' login page to the mall's settings.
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
            open_type: 'app_admin', // the app opens the page only for admins
            group: 'work' as const,
            place: 10,
          },
        ]
      : []),
  ],
  config: { mch: { app_image: { login: '/images/mall/shops/welcome.png' } } },
});

/** The key under which wrong passwords are counted. */
const rateLimitKey = (phone: string | null) => `office ${phone}`;

/** Logs in to a shop's office, with the owner's phone number and the shop's own password. */
answerAll(
  shopLogin,
  v.object({ username: text(20), password: v.string() }),
  async ({ asked: { username, password }, token }) => {
    const findShop = () => shopBy('phone', username);
    // `checkPassword` reads the stored password twice, as it may change during the check.
    const readStored = () => findShop()?.password ?? null;
    const { right, refused } = await checkPassword(rateLimitKey(username), password, readStored);
    if (refused) throw new Refusal('密码错误次数过多，请十分钟后再试', 429);
    if (!right) throw new Refusal('账号或密码错误');
    return openShop(findShop()!, token);
  },
);

/** The user's shop, or the application for one. With `is_review_status` this also opens the shop's office. */
answer(merchantStatus, v.object({ is_review_status: maybe(whole()) }), ({ asked, user, token }) => {
  const shop = shopBy('id', user.id);
  if (shop) return asked.is_review_status ? openShop(shop, token) : { mch: merchantOf(shop) };
  const application = applicationOf(user.id);
  const mch: Merchant | null = application
    ? { id: 0, name: application.name, review_status: application.status, is_shut: 0 }
    : null;
  return { mch };
});

/** Logs out of a shop's office. */
answerAll(shopLogout, ({ token }) => run('DELETE FROM office_logins WHERE token = ?', hash(token)));

/** The merchant has scanned the QR code on a computer. Unlike in other calls of shops, `mch_id` isn't required. */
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

/**
 * Changes the shop's password. A thief may have known the old one: so this ends all other logins, and refuses the
 * payouts that the mall hasn't approved yet (`dropPayees`).
 */
answerShop(
  changeShopPassword,
  v.object({ mch_id: whole(), password: newPassword }),
  async ({ asked, user, token }) => {
    const password = await hashPassword(asked.password);
    transaction(() => {
      run('UPDATE mall_shops SET password = ? WHERE id = ?', password, user.mch);
      closeOffice(user.mch, token);
      // "mch 3" stands for what the owner has earned with shop 3.
      dropPayees(user.id, `mch ${user.mch}`);
      resetRateLimit(rateLimitKey(user.phone));
      notifyOfPassword(user);
    });
    return '密码修改成功';
  },
);
