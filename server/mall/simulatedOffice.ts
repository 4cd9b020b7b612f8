import * as v from 'valibot';
import { accountByPhone } from '../base/accountRecords';
import { local, Refusal } from '../base/answer';
import { row, rows, run, table, transaction } from '../base/database';
import { cancelJob, scheduleJob, onJob } from '../base/due';
import { settings } from '../base/settings';
import { phoneNumber, whole } from '../base/shapes';
import { timeOf } from '@/resources/base/format';

/**
 * The simulated office takes the steps of a shop's staff, such as sending an order, so that the app can be tried alone.
 * It leaves them to real people for the users in `mall_served`, and for all shops that have an owner. Such steps are
 * kept in `mall_waiting`, until a person takes them or the simulated office takes over again: `step` is the name of the
 * step, `id` the record that it is for, such as an order, and `mch` the shop whose office has to take it.
 */
table(
  `CREATE TABLE mall_served (account INTEGER PRIMARY KEY REFERENCES accounts);
  CREATE TABLE mall_waiting (
    step TEXT NOT NULL, id INTEGER NOT NULL, account INTEGER NOT NULL REFERENCES accounts, mch INTEGER NOT NULL,
    PRIMARY KEY (step, id)
  );`,
);

/**
 * Whether the simulated office takes the steps for a user. `office` is the id of the shop whose office is responsible:
 * 0 is the mall's, which also acts for shops that have no owner or are closed. In all others real people work.
 */
export const isSimulated = (account: number, office = 0) =>
  !office && !row('SELECT 1 FROM mall_served WHERE account = ?', account);

/** Has the simulated office take a step after its usual delay, and not before `day` ("2026-12-24"). */
function scheduleStep(step: string, id: number, day = '') {
  // If the step was requested before and withdrawn, its delay begins anew.
  cancelJob(step, id);
  scheduleJob(Math.max(settings.operatorDelay, day ? timeOf(day) - Date.now() : 0), step, id);
}

/**
 * Declares a step that the simulated office takes for all users, as no page lets people take it. `take` carries the
 * step out, for the record with this id. Answers the function that requests the step.
 */
export function simulatedStepForAll(step: string, take: (id: number) => void) {
  onJob(step, (id) => take(Number(id)));
  return (id: number, day?: string) => scheduleStep(step, id, day);
}

/**
 * Declares a step that the simulated office takes, unless people serve the user. Answers the function that requests it.
 *
 * - `userOf` finds the user by the `id` of the order or other record that the step is for.
 * - `officeOf` finds the shop whose office is responsible; by default the mall's own, 0.
 * - `take` carries the step out. A person may have done so meanwhile, so it has to check that the step is still due.
 */
export const simulatedStep = (
  step: string,
  userOf: (id: number) => number,
  take: (id: number) => void,
  officeOf: (id: number) => number = () => 0,
) =>
  simulatedStepForAll(step, (id) => {
    const [account, office] = [userOf(id), officeOf(id)];
    if (isSimulated(account, office)) take(id);
    else run('INSERT OR REPLACE INTO mall_waiting VALUES (?, ?, ?, ?)', step, id, account, office);
  });

/**
 * Hands steps that wait for people over to the simulated office: those of a user whom it serves again (`account`), or
 * of a shop that the mall has closed (`mch`).
 */
export function resumeSteps(column: 'account' | 'mch', id: number) {
  for (const waiting of rows<{ step: string; id: number }>(
    `DELETE FROM mall_waiting WHERE ${column} = ? RETURNING step, id`,
    id,
  ))
    scheduleStep(waiting.step, waiting.id);
}

/**
 * Has people serve a user in place of the simulated office: `curl -d phone=13800000001 …/local/office`. With
 * `-d simulated=1` as well, the simulated office takes over again. Answers the phone numbers of all users whom people
 * serve.
 */
local(
  '/local/office',
  // A missing `simulated` is read as 0.
  v.object({ phone: phoneNumber(), simulated: whole('simulated：0 或 1', 0, 1) }),
  ({ phone, simulated }) =>
    transaction(() => {
      const account = accountByPhone(phone)?.id;
      if (!account) throw new Refusal('用户不存在', 404);
      if (simulated) {
        run('DELETE FROM mall_served WHERE account = ?', account);
        resumeSteps('account', account);
      } else run('INSERT OR IGNORE INTO mall_served VALUES (?)', account);
      return rows<{ phone: string }>(
        'SELECT phone FROM mall_served JOIN accounts ON accounts.id = account WHERE phone IS NOT NULL ORDER BY phone',
      ).map((one) => one.phone);
    }),
  { bare: true }, // answers the list alone, without an envelope
);
