import * as v from 'valibot';
import { accountByPhone } from '../base/accountRecords';
import { local, Refusal } from '../base/answer';
import { row, rows, run, table, transaction } from '../base/database';
import { cancelDue, dueIn, onDue } from '../base/due';
import { settings } from '../base/settings';
import { phoneNumber, whole } from '../base/shapes';
import { timeOf } from '@/resources/base/format';

/**
 * Who does an office's work. The simulated office does, except for those whom people serve, and for shops with an owner:
 * what is theirs stands still until a person takes the step, or until they are given back.
 */
table(
  `CREATE TABLE mall_served (account INTEGER PRIMARY KEY REFERENCES accounts);
  CREATE TABLE mall_waiting (
    step TEXT NOT NULL, id INTEGER NOT NULL, account INTEGER NOT NULL REFERENCES accounts, mch INTEGER NOT NULL,
    PRIMARY KEY (step, id)
  );`,
);

/** `mch` is the office that has it: 0 for the mall's. */
export const isSimulated = (account: number, mch = 0) =>
  !mch && !row('SELECT 1 FROM mall_served WHERE account = ?', account);

/** Not before a day, where one is named. */
function ask(step: string, id: number, day = '') {
  // What was asked for before, and taken back, is no reason to answer sooner.
  cancelDue(step, id);
  dueIn(Math.max(settings.operatorDelay, day ? timeOf(day) - Date.now() : 0), step, id);
}

/** A step that the simulated office takes for everybody, as no page has people take it; answers how to ask for it. */
export function officeForAll(step: string, take: (id: number) => void) {
  onDue(step, (id) => take(Number(id)));
  return (id: number, day?: string) => ask(step, id, day);
}

/**
 * A step of the simulated office, for the account that `whose` names, in the office that `where` does; answers how to ask
 * for it. It may come after a person has done the same: `take` looks at how things stand then.
 */
export const office = (
  step: string,
  whose: (id: number) => number,
  take: (id: number) => void,
  where: (id: number) => number = () => 0,
) =>
  officeForAll(step, (id) => {
    const [account, mch] = [whose(id), where(id)];
    if (isSimulated(account, mch)) take(id);
    else run('INSERT OR REPLACE INTO mall_waiting VALUES (?, ?, ?, ?)', step, id, account, mch);
  });

/** Has the simulated office look again at what has waited for people. */
export function goOnFor(whom: 'account' | 'mch', id: number) {
  for (const waiting of rows<{ step: string; id: number }>(
    `DELETE FROM mall_waiting WHERE ${whom} = ? RETURNING step, id`,
    id,
  ))
    ask(waiting.step, waiting.id);
}

/**
 * Has people serve somebody: `curl -d phone=13800000001 …/local/office`. With `-d simulated=1` the simulated office does
 * again. Answers the phones of all whom people serve.
 */
local(
  '/local/office',
  v.object({ phone: phoneNumber(), simulated: whole('simulated：0 或 1', 0, 1) }),
  ({ phone, simulated }) =>
    transaction(() => {
      const account = accountByPhone(phone)?.id;
      if (!account) throw new Refusal('用户不存在', 404);
      if (simulated) {
        run('DELETE FROM mall_served WHERE account = ?', account);
        goOnFor('account', account);
      } else run('INSERT OR IGNORE INTO mall_served VALUES (?)', account);
      return rows<{ phone: string }>(
        'SELECT phone FROM mall_served JOIN accounts ON accounts.id = account WHERE phone IS NOT NULL ORDER BY phone',
      ).map((one) => one.phone);
    }),
  { bare: true },
);
