import * as v from 'valibot';
import { accountByPhone, demo, onAccountsMerged, type AccountRow } from '../base/accountRecords';
import { insert, row, run, table } from '../base/database';
import { answer, Refusal } from '../base/answer';
import { settings } from '../base/settings';
import { phoneNumber, text } from '../base/shapes';
import { NAME_LENGTH } from '@/resources/account/account';
import { phoneReg } from '@/resources/base/checks';
import {
  ACCEPTED,
  applyAsRecycler,
  applicationState,
  myRecyclerRecord,
  REFUSED,
} from '@/resources/recycling/recycler';

// Applications to become a recycler, see `Application`; `area` is where the applicant wants to collect.
table(
  `CREATE TABLE recyclers (
    account INTEGER PRIMARY KEY REFERENCES accounts, name TEXT NOT NULL, phone TEXT NOT NULL, identity TEXT NOT NULL,
    area TEXT NOT NULL DEFAULT '', at INTEGER NOT NULL
  )`,
  () => {
    const { id: account, name, phone } = accountByPhone(demo.recycler)!;
    // With the time 0, the application was accepted long ago.
    insert('recyclers', { account, name, phone, identity: '110101198605120037', at: 0 });
  },
);

onAccountsMerged((from, into) => {
  // An account can have only one application. If both accounts have one, the merge keeps the application of `into`. But
  // if the user is a recycler by the application of `from`, that one has to stay: so the other is deleted first.
  if (recyclerOf({ id: from })) run('DELETE FROM recyclers WHERE account = ?', into);
});

interface Application {
  name: string;
  phone: string;
  /** The ID-card number. */
  identity: string;
  /** When the user applied, as a timestamp: the simulated office decides `settings.operatorDelay` later. */
  at: number;
}
type Person = Pick<AccountRow, 'id'>;
const applicationOf = ({ id }: Person) => row<Application>('SELECT * FROM recyclers WHERE account = ?', id);

/** `ACCEPTED`, `REFUSED`, or a code for "not decided yet". */
const decisionOn = (application: Application) => applicationState(application, settings.operatorDelay);

/** The application of an accepted recycler; undefined for all other users. */
export function recyclerOf(person: Person) {
  const application = applicationOf(person);
  return application && decisionOn(application) === ACCEPTED ? application : undefined;
}

/** The user's application with its state (`recoveryCode`), or details to fill in the form for a new one. */
answer(myRecyclerRecord, ({ user }) => {
  const application = applicationOf(user);
  const recoveryCode = application ? decisionOn(application) : null;
  if (application && recoveryCode !== REFUSED) {
    const { name, phone, identity } = application;
    return { recoveryCode, name, phone, identity };
  }
  // Without an application, or after a refusal, the form begins with the details of the user's account.
  // `roles` has the ID-card number with which the user was certified, for example as a resident.
  const sql = 'SELECT idNumber FROM roles WHERE account = ? LIMIT 1';
  const identity = row<{ idNumber: string }>(sql, user.id)?.idNumber ?? null;
  // A user who logs in by WeChat or Alipay may have no phone number.
  return { recoveryCode, name: user.name, phone: phoneReg(user.phone) ? user.phone : null, identity };
});

const form = v.object({
  username: text(NAME_LENGTH, '请输入姓名'),
  phone: phoneNumber(),
  identity: v.pipe(text(18), v.regex(/^\d{17}[\dXx]$/, '请输入正确的身份证号')),
  area: text(100),
});

answer(applyAsRecycler, form, ({ asked: { username, ...application }, user }) => {
  const previous = applicationOf(user);
  if (previous && decisionOn(previous) !== REFUSED) throw new Refusal('您已提交过申请');
  run('DELETE FROM recyclers WHERE account = ?', user.id);
  insert('recyclers', { account: user.id, name: username, ...application, at: Date.now() });
});
