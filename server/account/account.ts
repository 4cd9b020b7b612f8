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

export function checkCode(phone: string, code: string) {
  const refused = consumeSmsCode(phone, code);
  if (refused) throw new Refusal(refused);
}

answerAll(passwordLogin, v.object({ phone: text(20), pws: text(64) }), async ({ asked: { phone, pws } }) => {
  const account = accountByPhone(phone);
  if (!account) throw new Refusal('账户不存在，请先注册');
  const stored = () => accountByPhone(phone)?.password ?? null;
  const { right, refused } = await checkPassword(`login ${phone}`, pws, stored);
  if (refused) throw new Refusal('密码错误次数过多，请十分钟后再试，或用短信验证码修改密码', 429);
  if (!right) throw new Refusal('手机号或密码错误');
  return { ...withoutPassword(account), uuid: newSession(account.id) };
});

const [phone, code] = [phoneNumber(), text(10)];
answerAll(register, v.object({ phone, pws: newPassword, code }), async ({ asked }) => {
  if (accountByPhone(asked.phone)) return REGISTERED;
  const password = await hashPassword(asked.pws);
  checkCode(asked.phone, asked.code);
  newAccount(asked.phone, newcomerName(asked.phone), password);
  return '成功';
});

answerAll(resetPassword, v.object({ phone, pws: newPassword, newPws: text(64), code }), async ({ asked }) => {
  if (!accountByPhone(asked.phone)) throw new Refusal('账户不存在，请先注册');
  if (asked.pws !== asked.newPws) throw new Refusal('密码不一致');
  const password = await hashPassword(asked.pws);
  checkCode(asked.phone, asked.code);
  changePassword(asked.phone, password);
});

const binding = v.object({ phone, code, openid: maybe(text()), zfbuserid: maybe(text()) });

/**
 * Binds a phone number to an account that was opened by WeChat or Alipay. If the number has an account already, the two
 * are merged.
 */
answer(bindPhone, binding, ({ asked: { phone, code, openid, zfbuserid }, user }) => {
  if (user.phone && user.phone !== phone) throw new Refusal('该账户已绑定其他手机号');
  checkCode(phone, code);
  const known = accountByPhone(phone);
  if (!known) run('UPDATE accounts SET phone = ? WHERE id = ?', phone, user.id);
  else if (known.id !== user.id) mergeAccounts(user.id, known.id);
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

answerAll(exchangeToken, v.object({ access_token: text(100) }), ({ asked }) => {
  const user = userByToken(asked.access_token);
  if (!user) throw new Refusal('请先登录', 401);
  return { access_token: newSession(user.id, asked.access_token) };
});

answer(logout, ({ token }) => endLogin(token));
answer(mallLogout, ({ token }) => endLogin(token));
