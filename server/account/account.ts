import * as v from 'valibot';
import {
  accountByPhone,
  changePassword,
  endLogin,
  mergeAccounts,
  newAccount,
  newSession,
  userByToken,
  withoutPassword,
} from '../base/accountRecords';
import { lastCode, sendCode, consumeSmsCode } from '../base/smsCode';
import { answer, answerAll, local, Refusal } from '../base/answer';
import { run } from '../base/database';
import { maybe, newPassword, phoneNumber, text } from '../base/shapes';
import { checkPassword, hashPassword } from '../base/password';
import {
  bindPhone,
  exchangeToken,
  logout,
  mallLogout,
  newcomerName,
  passwordLogin,
  register,
  REGISTERED,
  resetPassword,
  sendSmsCode,
} from '@/resources/account/account';

/** Refuses the request unless `code` was sent to this phone by SMS. Each code works once. */
export function checkCode(phone: string, code: string) {
  const refused = consumeSmsCode(phone, code);
  if (refused) throw new Refusal(refused);
}

// `pws` is the password, in all calls of this file.
answerAll(passwordLogin, v.object({ phone: text(20), pws: text(64) }), async ({ asked: { phone, pws } }) => {
  const account = accountByPhone(phone);
  if (!account) throw new Refusal('账户不存在，请先注册');
  // A function, as the stored password is read again after the check: it may have changed meanwhile.
  const readStoredPassword = () => accountByPhone(phone)?.password ?? null;
  const rateLimitKey = `login ${phone}`;
  const { right, refused } = await checkPassword(rateLimitKey, pws, readStoredPassword);
  if (refused) throw new Refusal('密码错误次数过多，请十分钟后再试，或用短信验证码修改密码', 429);
  if (!right) throw new Refusal('手机号或密码错误');
  return { ...withoutPassword(account), uuid: newSession(account.id) };
});

// The schemas of two parameters that several calls have.
const [phone, code] = [phoneNumber(), text(10)];
answerAll(register, v.object({ phone, pws: newPassword, code }), async ({ asked }) => {
  // The app handles this message itself, so it isn't sent as a refusal.
  if (accountByPhone(asked.phone)) return REGISTERED;
  const password = await hashPassword(asked.pws);
  checkCode(asked.phone, asked.code);
  newAccount(asked.phone, newcomerName(asked.phone), password);
  return '成功';
});

/** Sets a new password with an SMS code; `newPws` is the same password, typed again. */
answerAll(resetPassword, v.object({ phone, pws: newPassword, newPws: text(64), code }), async ({ asked }) => {
  if (!accountByPhone(asked.phone)) throw new Refusal('账户不存在，请先注册');
  if (asked.pws !== asked.newPws) throw new Refusal('密码不一致');
  const password = await hashPassword(asked.pws);
  checkCode(asked.phone, asked.code);
  changePassword(asked.phone, password);
});

/** `openid` or `zfbuserid` is the id of the account at WeChat or Alipay. */
const phoneBinding = v.object({ phone, code, openid: maybe(text()), zfbuserid: maybe(text()) });

/**
 * Binds a phone number to an account that was opened by WeChat or Alipay, and answers the id of the account there. If
 * the phone number has an account already, the user's account becomes part of that one, and the login stays valid.
 */
answer(bindPhone, phoneBinding, ({ asked: { phone, code, openid, zfbuserid }, user }) => {
  if (user.phone && user.phone !== phone) throw new Refusal('该账户已绑定其他手机号');
  checkCode(phone, code);
  const phoneOwner = accountByPhone(phone);
  if (!phoneOwner) run('UPDATE accounts SET phone = ? WHERE id = ?', phone, user.id);
  else if (phoneOwner.id !== user.id) mergeAccounts(user.id, phoneOwner.id);
  return zfbuserid || openid;
});

answerAll(sendSmsCode, v.object({ phone }), ({ asked: { phone } }) => {
  const refused = sendCode(phone);
  if (refused) throw new Refusal(refused, 429);
});

/** The last SMS code for a number: no message is really sent, so developers and tests read it here. */
local('/local/sms/:phone', v.object({ phone: text(20) }), ({ phone }) => lastCode(phone) ?? '', {
  bare: true,
});

/** Answers a token for the mall in exchange for one of the own server. Both belong to the same login. */
answerAll(exchangeToken, v.object({ access_token: text(100) }), ({ asked }) => {
  const user = userByToken(asked.access_token);
  if (!user) throw new Refusal('请先登录', 401);
  return { access_token: newSession(user.id, asked.access_token) };
});

// The app logs out of both servers. Either call ends the login at both.
answer(logout, ({ token }) => endLogin(token));
answer(mallLogout, ({ token }) => endLogin(token));
