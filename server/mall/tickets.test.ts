/*
 * Runs one successful and one refused action through tickets, then redeems them as the owner, as
 * another user and with a changed token.
 */
import { expect, test } from 'vitest';
import { runWithTicket, resultOfTicket } from './tickets';
import { person } from '../../tests/person';
import { accountByPhone } from '../base/accountRecords';
import { Refusal } from '../base/answer';
import { openDatabase, row, run } from '../base/database';

test('a ticket gives its owner the result as often as they ask, and a refused action changes nothing', () => {
  openDatabase();
  // The comma expression calls `person` first, then looks up the account by the same phone.
  const [me, other] = ['13400000001', '13400000002'].map((phone) => (person(phone), accountByPhone(phone)!));
  const cut = runWithTicket(me!, () => ({ price: '8.60' }));
  expect([resultOfTicket(me!, cut), resultOfTicket(me!, cut)]).toEqual([
    { price: '8.60' },
    { price: '8.60' },
  ]);
  expect(() => resultOfTicket(other!, cut)).toThrow('没有找到');
  expect(() => resultOfTicket(me!, { ...cut, token: '' })).toThrow('没有找到');
  // This call doesn't throw: the refusal is stored and only thrown when the ticket is redeemed.
  const late = runWithTicket(me!, () => {
    run('UPDATE accounts SET name = ? WHERE id = ?', '砍价', me!.id);
    throw new Refusal('已砍至最低价', 400, { error_type: 'limit' });
  });
  expect(() => resultOfTicket(me!, late)).toThrow(
    expect.objectContaining({ message: '已砍至最低价', data: { error_type: 'limit' } }),
  );
  // The refusal rolled back the new name, while the ticket, written after that transaction,
  // stayed.
  expect(row<{ name: string }>('SELECT name FROM accounts WHERE id = ?', me!.id)!.name).not.toBe('砍价');
});
