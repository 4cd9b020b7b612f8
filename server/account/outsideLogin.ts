import { randomBytes } from 'node:crypto';
import * as v from 'valibot';
import {
  accountByPhone,
  demo,
  newAccount,
  newSession,
  onNewPassword,
  withoutPassword,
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

/** Identifies a user to the app: the phone's operator, WeChat (weixin) or Alipay. */
type Issuer = 'phone' | 'weixin' | 'alipay';

// The app's account for each account at WeChat or Alipay; `key` is the id that the user has there.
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

// A new password also unbinds WeChat and Alipay: a thief may have bound an account of their own, with an SMS code read
// off the user's phone. At the next login by WeChat or Alipay, the app asks for the phone number and an SMS code,
// and so binds the right account again.
onNewPassword((account) => run('DELETE FROM outside_accounts WHERE account = ?', account));

// --- Simulates the phone's operator, WeChat and Alipay: each identifies a user by a token that works once ---

const TOKEN_TTL_MS = 300_000;
/** The user whom each token identifies: by phone number, or by the id at WeChat or Alipay. */
const userKeys = new Map<string, string>();

function issueToken(issuer: Issuer, userKey: string) {
  const token = `${issuer}.${randomBytes(24).toString('hex')}`;
  userKeys.set(token, userKey);
  setTimeout(() => userKeys.delete(token), TOKEN_TTL_MS).unref();
  return token;
}

/** The user whom a token identifies. Refuses tokens that were used, have expired, or are of another issuer. */
function redeemToken(issuer: Issuer, token: string) {
  const userKey = token.startsWith(issuer) && userKeys.get(token);
  if (!userKey) throw new Refusal('登录凭证已失效，请重试');
  userKeys.delete(token);
  return userKey;
}

/** The operator's part of the one-tap login. A browser has no phone number, and uses the demo resident's. */
local('/local/operator', v.object({ phone: v.optional(phoneNumber(), demo.resident) }), ({ phone }) => ({
  number: phoneHide(phone),
  token: issueToken('phone', phone),
}));

/** The login at WeChat or Alipay: answers the code by which the app's server then recognises the user. */
local('/local/outside', v.object({ provider: text(), key: text() }), ({ provider, key }) => ({
  code: issueToken(provider === 'alipay' ? 'alipay' : 'weixin', key),
}));

// --- The app's own server ---

answerAll(phoneLogin, v.object({ accessToken: text() }), ({ asked }) => {
  const phone = redeemToken('phone', asked.accessToken);
  const id = accountByPhone(phone)?.id ?? newAccount(phone, newcomerName(phone));
  return { token: newSession(id), phone, id };
});

/**
 * Answers the user's account after a one-tap login. The app also sends the phone number, which the server knows
 * already.
 */
answer(phoneUpdate, v.object({ phone: unread, id: unread }), ({ user }) => withoutPassword(user));

/**
 * Logs in the user whom WeChat or Alipay has identified by `code`, and opens an account at the first login. The
 * answered phone number is "0" if none is bound to the account yet; `useruuid` is the user's id at WeChat or Alipay.
 */
function outsideLogin(provider: 'weixin' | 'alipay', code: string) {
  const key = redeemToken(provider, code);
  const findAccount = () =>
    row<AccountRow>(
      'SELECT accounts.* FROM accounts JOIN outside_accounts ON account = id WHERE provider = ? AND key = ?',
      provider,
      key,
    );
  if (!findAccount())
    transaction(() =>
      insert('outside_accounts', { provider, key, account: insert('accounts', { name: '' }) }),
    );
  const { id, phone } = findAccount()!;
  return { token: newSession(id), phone: phone ?? '0', useruuid: key, id };
}

answerAll(
  wxLogin,
  v.object({ code: text(), openid: unread, xcxOpenid: unread, xcxOpenId: unread }),
  ({ asked }) => outsideLogin('weixin', asked.code),
);
answerAll(zfbLogin, v.object({ authCode: text() }), ({ asked }) => outsideLogin('alipay', asked.authCode));

/** Copies name and picture from WeChat or Alipay, unless the account has its own already. */
function completeProfile(user: AccountRow, profile: Pick<OutsideProfile, 'name' | 'headerimg'>) {
  const name = user.name || profile.name || '';
  const headerimg = user.headerimg || profile.headerimg || null;
  run('UPDATE accounts SET name = ?, headerimg = ? WHERE id = ?', name, headerimg, user.id);
  return withoutPassword({ ...user, name, headerimg });
}

const name = v.pipe(
  text(),
  v.transform((fullName) => fullName.slice(0, NAME_LENGTH)),
);
/** The profile that the app gets from WeChat or Alipay. */
const profile = {
  name,
  headerimg: text(500),
  sex: unread,
  country: unread,
  city: unread,
  province: unread,
};

/** The account at WeChat or Alipay that is bound to the user's account; if both are, that at WeChat. */
export const outsideAccountOf = ({ id }: Pick<AccountRow, 'id'>) =>
  row<{ provider: 'weixin' | 'alipay'; key: string }>(
    'SELECT provider, key FROM outside_accounts WHERE account = ? ORDER BY provider DESC',
    id,
  );

/** The profile as JSON text, with WeChat's names for the fields. */
const rawProfile = v.pipe(
  text(1000),
  v.transform(readJson),
  v.object({ nickName: name, avatarUrl: text(500) }),
);
const profileUpdate = v.object({
  code: text(),
  rawData: rawProfile,
  encryptedData: unread,
  iv: unread,
  signature: unread,
});
/**
 * Replaces the account's name and picture by those at WeChat or Alipay, when the user taps the button for that in the
 * mall.
 */
answer(takeProfile, profileUpdate, ({ asked, user, token }) => {
  const outsideAccount = outsideAccountOf(user);
  if (!outsideAccount || redeemToken(outsideAccount.provider, asked.code) !== outsideAccount.key)
    throw new Refusal('请使用您登录时的账号');
  const { nickName, avatarUrl } = asked.rawData;
  run(
    'UPDATE accounts SET name = ?, headerimg = ? WHERE id = ?',
    nickName || user.name,
    avatarUrl || user.headerimg,
    user.id,
  );
  // The user stays logged in with the same token.
  return { access_token: token };
});

// After a login by WeChat or Alipay, the app sends the user's profile there.
answer(wxUserInsert, v.object({ ...profile, firstloginacc: unread }), ({ asked, user }) =>
  completeProfile(user, asked),
);
answer(
  zfbUserInsert,
  v.object({ ...profile, id: unread, phone: unread, zfbuserid: unread }),
  ({ asked, user }) => completeProfile(user, asked),
);
