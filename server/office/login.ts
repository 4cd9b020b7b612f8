import { createHash, randomBytes } from 'node:crypto';
import * as v from 'valibot';
import { isAdmin } from '../mall/member';
import { applicationOf } from './application';
import { onNewPassword, personOf, type AccountRow } from '../base/accountRecords';
import {
  answer,
  answerAll,
  answerFor,
  notLoggedIn,
  Refusal,
  type Given,
  type Reply,
  type Shape,
  type Unread,
} from '../base/answer';
import { insert, row, rows, run, table, transaction } from '../base/database';
import { tell, words } from '../community/notice';
import { distrustPayees } from '../mall/earning/cashOut';
import { shopOf, type Shop } from '../mall/goods/shops';
import { join } from '../mall/plugins';
import { maybe, newPassword, text, whole } from '../base/shapes';
import { checkPassword, endRest, hashPassword } from '../base/password';
import { mallLogin, shopLogout, type Merchant } from '@/resources/account/account';
import type { Call } from '@/resources/base/call';
import type { OfficeCall } from '@/resources/office/call';
import {
  changeShopPassword,
  confirmWebLogin,
  OFFICE_LIVES,
  shopLogin,
  WEB_CODE_LIVES,
} from '@/resources/office/login';

/** Somebody who works in an office: of their shop, or with 0 that of the mall. */
export interface Officer extends AccountRow {
  mch: number;
}

// An office is open as long as the login that it was opened from; without one, by itself.
table(
  `CREATE TABLE office_logins (
    token TEXT PRIMARY KEY, mch INTEGER NOT NULL REFERENCES mall_shops, login TEXT NOT NULL, at INTEGER NOT NULL
  );
  CREATE TABLE office_web_logins (token TEXT PRIMARY KEY, mch INTEGER REFERENCES mall_shops, at INTEGER NOT NULL);`,
);

const hash = (token: string) => createHash('sha256').update(token).digest('hex');

/** A token for the office of a shop, opened by somebody whose own token is `by`. */
export function openOffice(mch: number, by = '') {
  const token = randomBytes(24).toString('hex');
  const login = row<{ login: string }>('SELECT login FROM sessions WHERE token = ?', hash(by))?.login ?? '';
  insert('office_logins', { token: hash(token), mch, login, at: Date.now() });
  return token;
}

const ownerOf = (token: string, alsoShut: boolean) =>
  row<Officer>(
    `SELECT accounts.*, office_logins.mch FROM office_logins
     JOIN mall_shops ON mall_shops.id = office_logins.mch JOIN accounts ON accounts.id = owner
     WHERE token = ? AND at > ? AND shut <= ?
       AND (login = '' OR EXISTS (SELECT 1 FROM sessions WHERE sessions.login = office_logins.login))`,
    hash(token),
    Date.now() - OFFICE_LIVES,
    Number(alsoShut),
  );

/** Begins the login of an office on a computer: its page shows the token as a code, which the merchant scans. */
export function webLogin() {
  const token = randomBytes(24).toString('hex');
  run('DELETE FROM office_web_logins WHERE at < ?', Date.now() - OFFICE_LIVES);
  insert('office_web_logins', { token: hash(token), at: Date.now() });
  return { token };
}

/** The shop that has confirmed the login of a computer; none yet, or no more. */
export function shopAtWeb(token: string) {
  const login = row<{ mch: number }>(
    'SELECT mch FROM office_web_logins WHERE token = ? AND mch IS NOT NULL AND at > ?',
    hash(token),
    Date.now() - OFFICE_LIVES,
  );
  const shop = login && shopOf(login.mch);
  return shop && !shop.shut ? shop : undefined;
}

/** Ends the logins of a shop's office, but for one of them, and those of its computers. */
function closeOffice(mch: number, but = '') {
  run('DELETE FROM office_logins WHERE mch = ? AND token <> ?', mch, hash(but));
  run('DELETE FROM office_web_logins WHERE mch = ?', mch);
}

// The shop's own password stays: those who work there log in by it.
onNewPassword((account) =>
  rows<{ id: number }>('SELECT id FROM mall_shops WHERE owner = ?', account).forEach(({ id }) =>
    closeOffice(id),
  ),
);

/** Confirms the login of a computer for a shop: once, while its code is good. */
const confirmWeb = (token: string, mch: number) =>
  run(
    'UPDATE office_web_logins SET mch = ? WHERE token = ? AND mch IS NULL AND at > ?',
    mch,
    hash(token),
    Date.now() - WEB_CODE_LIVES,
  ).changes > 0;

const officerFor =
  (alsoShut: boolean) =>
  (token = '', said: unknown): Officer => {
    const officer = ownerOf(token, alsoShut);
    if (!officer) throw new Refusal('店铺登录已失效，请重新登录', 403, { office: 'closed' });
    const { mch_id } = Object(said) as { mch_id?: unknown };
    if (mch_id !== undefined && Number(mch_id) !== officer.mch) throw new Refusal('无权查看其他店铺', 403);
    return officer;
  };

function adminOfficer(token: string | undefined): Officer {
  const user = personOf(token);
  if (!user) throw notLoggedIn(token);
  if (!isAdmin(user)) throw new Refusal('您没有商城管理权限', 403);
  return { ...user, mch: 0 };
}

const shopOfficer = officerFor(false);

/** Answers a call of a merchant's office, to the shop whose login it comes with. */
export const answerShop = answerFor(shopOfficer, 'mch_id');

/** The same for what stays the owner's once the mall has closed the shop: a home that says so, and the money. */
export const answerOwner = answerFor(officerFor(true), 'mch_id');

/** Answers a call of the mall's own office. */
export const answerAdmin = answerFor(adminOfficer);

interface AnswerOffice {
  <Asked, Told>(
    call: OfficeCall<Asked, Told>,
    handle: (given: Given<Officer>) => Reply<Told>,
    ...needsShape: Unread<Asked>
  ): void;
  <Asked, Told, Read>(
    call: OfficeCall<Asked, Told>,
    shape: Shape<Asked, Read>,
    handle: (given: Given<Officer> & { asked: Read }) => Reply<Told>,
  ): void;
}
type AnyAnswer = (call: Call<never, unknown>, ...how: unknown[]) => void;

const answerNamed = answerFor((token, said) =>
  Number(Object(said).mch_id) ? shopOfficer(token, said) : adminOfficer(token),
) as AnyAnswer;
/** Answers a call that has one key for both offices, to the shop that it names, or else to the mall. */
export const answerEither: AnswerOffice = ({ shop }: OfficeCall<never, unknown>, ...how: unknown[]) =>
  answerNamed(shop, ...how);

/** Answers a call that both offices have, for each with what is its own: `user.mch` says whose. */
export const answerOffice: AnswerOffice = ({ mall, shop }: OfficeCall<never, unknown>, ...how: unknown[]) => {
  (answerAdmin as AnyAnswer)(mall, ...how);
  (answerShop as AnyAnswer)(shop, ...how);
};

type OwnShop = Pick<Shop, 'name' | 'shut'> & { id: number; password: string };

const merchantOf = ({ id, name, shut }: OwnShop): Merchant => ({ id, name, review_status: 1, is_shut: shut });
const openedFor = (shop: OwnShop, by: string) => ({ token: openOffice(shop.id, by), mch: merchantOf(shop) });

/** Of two shops that one person has got by joining accounts, the one that the mall hasn't closed. */
const shopBy = (owner: string, value: string | number) =>
  row<OwnShop>(
    `SELECT mall_shops.* FROM mall_shops JOIN accounts ON accounts.id = owner
     WHERE accounts.${owner} = ? ORDER BY shut, mall_shops.id`,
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

const roadOf = (phone: string | null) => `office ${phone}`;

answerAll(
  shopLogin,
  v.object({ username: text(20), password: v.string() }),
  async ({ asked: { username, password }, token }) => {
    const shop = () => shopBy('phone', username);
    const stored = () => shop()?.password ?? null;
    const { right, refused } = await checkPassword(roadOf(username), password, stored);
    if (refused) throw new Refusal('密码错误次数过多，请十分钟后再试', 429);
    if (!right) throw new Refusal('账号或密码错误');
    return openedFor(shop()!, token);
  },
);

answer(mallLogin, v.object({ is_review_status: maybe(whole()) }), ({ asked, user, token }) => {
  const shop = shopBy('id', user.id);
  if (shop) return asked.is_review_status ? openedFor(shop, token) : { mch: merchantOf(shop) };
  const applied = applicationOf(user.id);
  const mch: Merchant | null = applied
    ? { id: 0, name: applied.name, review_status: applied.status, is_shut: 0 }
    : null;
  return { mch };
});

answerAll(shopLogout, ({ token }) => run('DELETE FROM office_logins WHERE token = ?', hash(token)));

answerFor(shopOfficer)(confirmWebLogin, v.object({ token: text(100) }), ({ asked, user }) => {
  // Whoever hasn't heard that it is in confirms it again.
  const isIn = confirmWeb(asked.token, user.mch) || shopAtWeb(asked.token)?.mch_id === user.mch;
  if (!isIn) throw new Refusal('二维码已失效，请刷新电脑上的页面后重新扫码');
  return '登录成功，电脑上已打开您的店铺';
});

/** Whoever gets into the owner's account can set one, and it outlives the account's own: the owner reads of each. */
const tellOfPassword = ({ id, mch }: Officer) =>
  tell(
    id,
    'system',
    words`“${shopOf(mch).name}”设置了新的店铺密码。如不是您同意的，请在“店铺设置”里点“修改密码”重设，店铺的其他登录会全部退出。` +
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
      distrustPayees(user.id, `mch ${user.mch}`);
      endRest(roadOf(user.phone));
      tellOfPassword(user);
    });
    return '密码修改成功';
  },
);
