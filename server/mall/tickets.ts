import { randomBytes } from 'node:crypto';
import * as v from 'valibot';
import type { AccountRow } from '../base/accountRecords';
import { Refusal } from '../base/answer';
import { insert, row, run, table, transaction } from '../base/database';
import { id, text } from '../base/shapes';
import { timeChange } from '@/resources/base/format';
import { DAY } from '@/resources/base/time';
import type { Ticket } from '@/resources/mall/ticket';

/** How long one can still ask what came of it. */
const KEPT_MS = DAY;

table(
  `CREATE TABLE mall_tickets (
    queueId INTEGER PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts, token TEXT NOT NULL,
    told TEXT NOT NULL, at TEXT NOT NULL
  );`,
);

export const ticket = v.object({ queueId: id(), token: text() });

/** Does at once what somebody waits for, and keeps what came of it: an answer that gets lost can be asked for again. */
export function giveTicket(user: AccountRow, act: () => object): Ticket {
  const told = (() => {
    try {
      return { answer: transaction(act) };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return { refused: error.message, data: error.data };
    }
  })();
  run('DELETE FROM mall_tickets WHERE at < ?', timeChange(Date.now() - KEPT_MS));
  const token = randomBytes(16).toString('hex');
  const at = timeChange(Date.now());
  return {
    queueId: insert('mall_tickets', { account: user.id, token, told: JSON.stringify(told), at }),
    token,
  };
}

/** What came of a person's own ticket; a refusal is told as one. */
export function toldBy<Told>(user: AccountRow, { queueId, token }: Ticket): Told {
  const kept = row<{ told: string }>(
    'SELECT told FROM mall_tickets WHERE queueId = ? AND token = ? AND account = ?',
    queueId,
    token,
    user.id,
  );
  if (!kept) throw new Refusal('没有找到这次操作，请重新打开页面');
  const { answer, refused, data } = JSON.parse(kept.told);
  if (refused !== undefined) throw new Refusal(refused, undefined, data);
  return answer;
}
