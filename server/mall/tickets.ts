import { randomBytes } from 'node:crypto';
import * as v from 'valibot';
import type { AccountRow } from '../base/accountRecords';
import { Refusal } from '../base/answer';
import { insert, row, run, table, transaction } from '../base/database';
import { id, text } from '../base/shapes';
import { timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import type { Ticket } from '@/resources/mall/ticket';

/** How long the result of an action is stored, in milliseconds. */
const RESULT_TTL = DAY;

// `queueId` and `token` are the ticket, `told` is the action's answer or refusal as JSON, and `at` its time.
table(
  `CREATE TABLE mall_tickets (
    queueId INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, token TEXT NOT NULL,
    told TEXT NOT NULL, at TEXT NOT NULL
  );`,
);

/** The shape of a request for the result of an action. */
export const ticket = v.object({ queueId: id(), token: text() });

/**
 * Runs an action, stores its result, and answers a ticket for it. The app then asks for the result with the ticket, and
 * can ask again if that answer gets lost. Real servers queue such actions; this one runs them at once.
 */
export function runWithTicket(user: AccountRow, act: () => object): Ticket {
  const result = (() => {
    try {
      return { answer: transaction(act) };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return { refused: error.message, data: error.data };
    }
  })();
  run('DELETE FROM mall_tickets WHERE at < ?', timeChange(Date.now() - RESULT_TTL));
  const token = randomBytes(16).toString('hex');
  const at = timeChange(Date.now());
  return {
    queueId: insert('mall_tickets', { account: user.id, token, told: JSON.stringify(result), at }),
    token,
  };
}

/** The stored result for a user's own ticket. If the action was refused, throws that refusal again. */
export function resultOfTicket<Result>(user: AccountRow, { queueId, token }: Ticket): Result {
  const stored = row<{ told: string }>(
    'SELECT told FROM mall_tickets WHERE queueId = ? AND token = ? AND account = ?',
    queueId,
    token,
    user.id,
  );
  if (!stored) throw new Refusal('没有找到这次操作，请重新打开页面');
  const { answer, refused, data } = JSON.parse(stored.told);
  // `undefined`: with the usual HTTP status.
  if (refused !== undefined) throw new Refusal(refused, undefined, data);
  return answer;
}
