import { randomBytes } from 'node:crypto';
import * as v from 'valibot';
import {
  accountByPhone,
  demo,
  newAccount,
  newSession,
  onNewPassword,
  shown,
  type AccountRow,
} from '../base/accountRecords';
import { answer, answerAll, local, readJson, Refusal } from '../base/answer';
import { insert, row, run, table, transaction } from '../base/database';
import { phoneNumber, text, unread } from '../base/shapes';
import {
  NAME_LENGTH,
  newcomerName,
  phoneLogin,
  phoneUpdate,
  wxLogin,
  wxUserInsert,
  zfbLogin,
  zfbUserInsert,
  type OutsideProfile,
} from '@/resources/account/account';
import { phoneHide } from '@/resources/base/checks';
import { takeProfile } from '@/resources/account/mallUser';

type Voucher = 'phone' | 'weixin' | 'alipay';

// Which account of ours belongs to an account at WeChat or Alipay.
table(
  `CREATE TABLE outside_accounts (
    provider TEXT NOT NULL, key TEXT NOT NULL, account INTEGER NOT NULL REFERENCES accounts,
    PRIMARY KEY (provider, key)
  );`,
  () => {
    const account = accountByPhone(demo.resident)!.id;
    for (const provider of ['weixin', 'alipay'])
      insert('outside_accounts', { provider, key: 'linxiaomei', account });
  },
);

// Somebody else may have bound theirs, with a code read off this phone. The next such login binds its own again.
onNewPassword((account) => run('DELETE FROM outside_accounts WHERE account = ?', account));

// --- The phone's operator, WeChat and Alipay: they vouch for a person with a token, good once ---

const MINUTES_5 = 300_000;
const vouched = new Map<string, string>();

function vouch(by: Voucher, who: string) {
  const token = `${by}.${randomBytes(24).toString('hex')}`;
  vouched.set(token, who);
  setTimeout(() => vouched.delete(token), MINUTES_5).unref();
  return token;
}

function whoIs(by: Voucher, token: string) {
  const who = token.startsWith(by) && vouched.get(token);
  if (!who) throw new Refusal('登录凭证已失效，请重试');
  vouched.delete(token);
  return who;
}

/** The number of the phone that asks; a browser has none, and borrows the demo resident's. */
local('/local/operator', v.object({ phone: v.optional(phoneNumber(), demo.resident) }), ({ phone }) => ({
  number: phoneHide(phone),
  token: vouch('phone', phone),
}));

local('/local/outside', v.object({ provider: text(), key: text() }), ({ provider, key }) => ({
  code: vouch(provider === 'alipay' ? 'alipay' : 'weixin', key),
}));

// --- The own server ---

answerAll(phoneLogin, v.object({ accessToken: text() }), ({ asked }) => {
  const phone = whoIs('phone', asked.accessToken);
  const id = accountByPhone(phone)?.id ?? newAccount(phone, newcomerName(phone));
  return { token: newSession(id), phone, id };
});

answer(phoneUpdate, v.object({ phone: unread, id: unread }), ({ user }) => shown(user));

/** Logs in whom WeChat or Alipay vouches for; "0" stands for no phone bound yet. */
function outsideLogin(provider: 'weixin' | 'alipay', code: string) {
  const key = whoIs(provider, code);
  const known = () =>
    row<AccountRow>(
      'SELECT accounts.* FROM accounts JOIN outside_accounts ON account = id WHERE provider = ? AND key = ?',
      provider,
      key,
    );
  if (!known())
    transaction(() =>
      insert('outside_accounts', { provider, key, account: insert('accounts', { name: '' }) }),
    );
  const { id, phone } = known()!;
  return { token: newSession(id), phone: phone ?? '0', useruuid: key, id };
}

answerAll(
  wxLogin,
  v.object({ code: text(), openid: unread, xcxOpenid: unread, xcxOpenId: unread }),
  ({ asked }) => outsideLogin('weixin', asked.code),
);
answerAll(zfbLogin, v.object({ authCode: text() }), ({ asked }) => outsideLogin('alipay', asked.authCode));

/** Takes the outside account's name and picture, unless the person has chosen others here. */
function complete(user: AccountRow, profile: Pick<OutsideProfile, 'name' | 'headerimg'>) {
  const name = user.name || profile.name || '';
  const headerimg = user.headerimg || profile.headerimg || null;
  run('UPDATE accounts SET name = ?, headerimg = ? WHERE id = ?', name, headerimg, user.id);
  return shown({ ...user, name, headerimg });
}

const name = v.pipe(
  text(),
  v.transform((said) => said.slice(0, NAME_LENGTH)),
);
const profile = {
  name,
  headerimg: text(500),
  sex: unread,
  country: unread,
  city: unread,
  province: unread,
};

/** The account at WeChat or Alipay with which somebody logs in. */
export const outsideOf = ({ id }: Pick<AccountRow, 'id'>) =>
  row<{ provider: 'weixin' | 'alipay'; key: string }>(
    'SELECT provider, key FROM outside_accounts WHERE account = ? ORDER BY provider DESC',
    id,
  );

const rawProfile = v.pipe(
  text(1000),
  v.transform(readJson),
  v.object({ nickName: name, avatarUrl: text(500) }),
);
const taken = v.object({
  code: text(),
  rawData: rawProfile,
  encryptedData: unread,
  iv: unread,
  signature: unread,
});
answer(takeProfile, taken, ({ asked, user, token }) => {
  const known = outsideOf(user);
  if (!known || whoIs(known.provider, asked.code) !== known.key) throw new Refusal('请使用您登录时的账号');
  const { nickName, avatarUrl } = asked.rawData;
  run(
    'UPDATE accounts SET name = ?, headerimg = ? WHERE id = ?',
    nickName || user.name,
    avatarUrl || user.headerimg,
    user.id,
  );
  return { access_token: token };
});

answer(wxUserInsert, v.object({ ...profile, firstloginacc: unread }), ({ asked, user }) =>
  complete(user, asked),
);
answer(
  zfbUserInsert,
  v.object({ ...profile, id: unread, phone: unread, zfbuserid: unread }),
  ({ asked, user }) => complete(user, asked),
);
