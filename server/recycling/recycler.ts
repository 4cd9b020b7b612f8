import { accountByPhone, demo, onJoin, type AccountRow } from '../base/accounts';
import { insert, row, run, table } from '../base/database';
import { own, Refusal } from '../base/own';
import { settings } from '../base/settings';
import { phoneReg } from '@/core/utils';
import { ACCEPTED, REFUSED, WAITING, type RecyclerRecord } from '@/resources/recycling/recycler';

table(
  `CREATE TABLE recyclers (
    account INTEGER PRIMARY KEY, name TEXT NOT NULL, phone TEXT NOT NULL, identity TEXT NOT NULL,
    area TEXT NOT NULL DEFAULT '', at INTEGER NOT NULL
  )`,
  () => {
    const { id: account, name, phone } = accountByPhone(demo.recycler)!;
    insert('recyclers', { account, name, phone, identity: '110101198605120037', at: 0 });
  },
);

onJoin((from, into) => {
  // Who was a recycler by either account stays one.
  const keep = recyclerOf({ id: from }) ? 'REPLACE' : 'IGNORE';
  run(`UPDATE OR ${keep} recyclers SET account = ? WHERE account = ?`, into, from);
  run('DELETE FROM recyclers WHERE account = ?', from);
});

interface Application {
  name: string;
  phone: string;
  identity: string;
  at: number;
}
type Person = Pick<AccountRow, 'id'>;
const applicationOf = ({ id }: Person) => row<Application>('SELECT * FROM recyclers WHERE account = ?', id);

/** The back office takes its time, and takes no children. */
function decision({ at, identity }: Application) {
  if (Date.now() - at < settings.operatorDelay) return WAITING;
  const born = identity.replace(/^.{6}(\d{4})(\d\d)(\d\d).*$/, '$1-$2-$3');
  const grown = new Date(born);
  grown.setFullYear(grown.getFullYear() + 18);
  return grown <= new Date() ? ACCEPTED : REFUSED;
}

/** What an accepted recycler has told of themselves; undefined for everybody else. */
export function recyclerOf(person: Person) {
  const application = applicationOf(person);
  return application && decision(application) === ACCEPTED ? application : undefined;
}

own('/wx/recoveryUser', ({ me }): RecyclerRecord => {
  const application = applicationOf(me);
  const recoveryCode = application ? decision(application) : null;
  // What was refused can be put right.
  if (application && recoveryCode !== REFUSED) {
    const { name, phone, identity } = application;
    return { recoveryCode, name, phone, identity };
  }
  const sql = 'SELECT idNumber FROM roles WHERE account = ? LIMIT 1';
  const identity = row<{ idNumber: string }>(sql, me.id)?.idNumber ?? null;
  return { recoveryCode, name: me.name, phone: phoneReg(me.phone) ? me.phone : null, identity };
});

own('/wx/recovery', ({ me, body }) => {
  const [name, phone, identity] = [body.username, body.phone, body.identity].map((text) =>
    String(text ?? '').trim(),
  );
  if (!name) throw new Refusal('请输入姓名');
  if (!phoneReg(phone!)) throw new Refusal('请输入正确的手机号');
  if (!/^\d{17}[\dXx]$/.test(identity!)) throw new Refusal('请输入正确的身份证号');
  const before = applicationOf(me);
  if (before && decision(before) !== REFUSED) throw new Refusal('您已提交过申请');
  run('DELETE FROM recyclers WHERE account = ?', me.id);
  const area = String(body.area ?? '').slice(0, 100);
  insert('recyclers', {
    ...{ account: me.id, name: name!, phone: phone!, identity: identity!, area, at: Date.now() },
  });
});
