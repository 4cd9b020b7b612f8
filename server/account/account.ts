import {
  accountByPhone,
  hashPassword,
  isPassword,
  joinAccounts,
  lastCode,
  newAccount,
  newSession,
  personOf,
  sendCode,
  shown,
  takeCode,
} from '../base/accounts';
import { run } from '../base/database';
import { openMall } from '../base/mall';
import { Bare, open, own, Refusal } from '../base/own';
import { phoneReg } from '@/core/utils';

export function checkCode(phone: string, code: unknown) {
  if (!takeCode(phone, code)) throw new Refusal('验证码错误或已过期');
}

function newPassword(typed: unknown) {
  const password = String(typed ?? '');
  if (password.length < 6 || password.length > 64) throw new Refusal('密码长度为6至64位');
  return hashPassword(password);
}

open('/phone/login', ({ body }) => {
  const account = accountByPhone(String(body.phone));
  if (!account) throw new Refusal('账户不存在，请先注册');
  if (!isPassword(String(body.pws), account.password)) throw new Refusal('手机号或密码错误');
  return new Bare({ ...shown(account), uuid: newSession(account.id) });
});

open('/phone/register', ({ body }) => {
  const phone = String(body.phone);
  if (!phoneReg(phone)) throw new Refusal('请输入正确的手机号');
  if (accountByPhone(phone)) return new Bare({ code: 200, message: '账户已存在', data: null });
  const password = newPassword(body.pws);
  checkCode(phone, body.code);
  newAccount(phone, password);
});

open('/phone/forget', ({ body }) => {
  const phone = String(body.phone);
  if (!accountByPhone(phone)) throw new Refusal('账户不存在，请先注册');
  if (body.pws !== body.newPws) throw new Refusal('密码不一致');
  const password = newPassword(body.pws);
  checkCode(phone, body.code);
  run('UPDATE accounts SET password = ? WHERE phone = ?', password, phone);
});

/** An outside account gets its phone here; when that is a known one, both accounts are the same person's. */
own('/wx/phonebinding', ({ me, body }) => {
  const phone = String(body.phone);
  if (!phoneReg(phone)) throw new Refusal('请输入正确的手机号');
  if (me.phone && me.phone !== phone) throw new Refusal('该账户已绑定其他手机号');
  checkCode(phone, body.code);
  const known = accountByPhone(phone);
  if (!known) run('UPDATE accounts SET phone = ? WHERE id = ?', phone, me.id);
  else if (known.id !== me.id) joinAccounts(me.id, known.id);
  return body.zfbuserid ?? body.openid;
});

open('/send/:phone', ({ path }) => {
  const phone = path.phone!;
  if (!phoneReg(phone)) throw new Refusal('请输入正确的手机号');
  const { code, refused } = sendCode(phone);
  if (refused) throw new Refusal(refused, 429);
  console.log(`SMS to ${phone}: 您的验证码是 ${code}，5分钟内有效。`);
});

/** There is no phone to receive the message on, so developers and tests read it here. */
open('/local/sms/:phone', ({ path }) => new Bare(lastCode(path.phone!) ?? ''));

openMall('passport/loginr', ({ body }) => {
  const me = personOf(String(body.access_token));
  if (!me) throw new Refusal('请先登录', 401);
  return { access_token: newSession(me.id) };
});
