import { randomBytes } from 'node:crypto';
import {
  accountByPhone,
  demo,
  newAccount,
  newSession,
  onJoin,
  shown,
  type AccountRow,
} from '../base/accounts';
import { insert, row, run, table, transaction } from '../base/database';
import { open, own, Refusal, type Call } from '../base/own';
import { phoneHide, phoneReg } from '@/core/utils';

type Voucher = 'phone' | 'weixin' | 'alipay';

// Which account of ours belongs to an account at WeChat or Alipay.
table(
  `CREATE TABLE outside_accounts (
    provider TEXT NOT NULL, key TEXT NOT NULL, account INTEGER NOT NULL, PRIMARY KEY (provider, key)
  );`,
  () => {
    const account = accountByPhone(demo.resident)!.id;
    for (const provider of ['weixin', 'alipay'])
      insert('outside_accounts', { provider, key: 'linxiaomei', account });
  },
);
onJoin((from, into) => run('UPDATE outside_accounts SET account = ? WHERE account = ?', into, from));

// --- The phone's operator, WeChat and Alipay: they vouch for a person with a token, good once ---

const MINUTES_5 = 300_000;
const vouched = new Map<string, string>();

function vouch(by: Voucher, who: string) {
  const token = `${by}.${randomBytes(24).toString('hex')}`;
  vouched.set(token, who);
  setTimeout(() => vouched.delete(token), MINUTES_5).unref();
  return token;
}

function whoIs(by: Voucher, token: unknown) {
  const who = String(token).startsWith(by) && vouched.get(String(token));
  if (!who) throw new Refusal('登录凭证已失效，请重试');
  vouched.delete(String(token));
  return who;
}

/** The number of the phone that asks; a browser has none, and borrows the demo resident's. */
open('/local/operator', ({ query }) => {
  const phone = query.phone ?? demo.resident;
  if (!phoneReg(phone)) throw new Refusal('请输入正确的手机号');
  return { number: phoneHide(phone), token: vouch('phone', phone) };
});

open('/local/outside', ({ body }) => {
  const provider = body.provider === 'alipay' ? 'alipay' : 'weixin';
  return { code: vouch(provider, String(body.key)) };
});

// --- The own server ---

open('/phone/loginbypt', ({ body }) => {
  const phone = whoIs('phone', body.accessToken);
  const id = accountByPhone(phone)?.id ?? newAccount(phone);
  return { token: newSession(id), phone, id };
});

own('/phone/user', ({ me }) => shown(me));

/** Logs in whom WeChat or Alipay vouches for; "0" stands for no phone bound yet. */
function outsideLogin(provider: 'weixin' | 'alipay', code: unknown) {
  const key = whoIs(provider, code);
  const known = () =>
    row<AccountRow>(
      'SELECT accounts.* FROM accounts JOIN outside_accounts ON account = id WHERE provider = ? AND key = ?',
      ...[provider, key],
    );
  if (!known())
    transaction(() =>
      insert('outside_accounts', { provider, key, account: insert('accounts', { name: '' }) }),
    );
  const { id, phone } = known()!;
  return { token: newSession(id), phone: phone ?? '0', useruuid: key, xcxOpenid: key, id };
}

open('/wx/loginbypt', ({ body }) => outsideLogin('weixin', body.code));
open('/zfb/login', ({ body }) => outsideLogin('alipay', body.authCode));

/** Takes the outside account's name and picture, unless the person has chosen others here. */
function complete({ me, body }: Call & { me: AccountRow }) {
  const name = me.name || String(body.name ?? '');
  const headerimg = me.headerimg || String(body.headerimg ?? '') || null;
  run('UPDATE accounts SET name = ?, headerimg = ? WHERE id = ?', name, headerimg, me.id);
  return shown({ ...me, name, headerimg });
}

own('/wx/user', complete);
own('/zfb/updatebypt', complete);
