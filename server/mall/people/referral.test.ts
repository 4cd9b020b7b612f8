import { beforeAll, expect, test } from 'vitest';
import { peopleAbove, peopleBelow, referrerOf } from './referral';
import { fillShelves, newBuyer, ours } from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { joinAccounts } from '../../base/accountRecords';
import { openDatabase, rows, run } from '../../base/database';
import { mallUser } from '@/resources/account/mallUser';

let phones = 0;
const newPerson = () => person(`134${String(++phones).padStart(8, '0')}`);
type Person = Pick<ReturnType<typeof newPerson>, 'id' | 'askMall'>;

/** Somebody opens the mall by a link; answers who has brought them since. */
async function open(who: Person, sharer: Person | string) {
  await who.askMall(mallUser, undefined, typeof sharer === 'string' ? sharer : String(sharer.id));
  return referrerOf(who.id)?.id;
}
/** So many people, each brought by the one before. */
async function chain(length: number) {
  const people: Person[] = Array.from({ length }, newPerson);
  for (const [at, who] of people.slice(1).entries()) await open(who, people[at]!);
  return people as [Person, Person, ...Person[]];
}

beforeAll(() => {
  openDatabase();
  fillShelves();
});

test('a neighbour who comes by a shared link belongs to whoever shared it, whatever they open later', async () => {
  const [sharer, other, neighbour] = [newPerson(), newPerson(), newPerson()];
  await askMall(mallUser, undefined, '', String(other.id));
  expect(referrerOf(neighbour.id)).toBeUndefined();
  expect(await open(neighbour, sharer)).toBe(sharer.id);
  expect(await open(neighbour, other)).toBe(sharer.id);
  const { parent_name } = (await neighbour.askMall(mallUser, undefined)).identity;
  expect(parent_name).toBe(referrerOf(neighbour.id)!.name);
});

test('nobody is brought by themselves, by somebody whom they have brought, or by nobody', async () => {
  const [first, ...others] = await chain(5);
  for (const sharer of [first, ...others, '0', '-1', '999999', 'undefined', '1 OR 1'])
    expect(await open(first, sharer)).toBeUndefined();
});

test('whoever has bought something is brought by nobody any more; an order that isn’t paid doesn’t count', async () => {
  const [sharer, buyer, visitor] = [newPerson(), await newBuyer(), await newBuyer()];
  await buyer.pay(await buyer.order([buyer.shop(ours, 1)]));
  await visitor.order([visitor.shop(ours, 1)]);
  expect(await open(buyer, sharer)).toBeUndefined();
  expect(await open(visitor, sharer)).toBe(sharer.id);
});

test('three levels are found above somebody, the nearest first, and three below', async () => {
  const people = await chain(5);
  const [first, second, third, fourth, fifth] = people.map(({ id }) => id);
  const friend = newPerson();
  await open(friend, people[1]);
  expect(peopleAbove(fifth!)).toEqual([fourth, third, second]);
  expect(peopleAbove(second!)).toEqual([first]);
  expect(rows(`SELECT account, level FROM ${peopleBelow} ORDER BY level, account`, first!)).toEqual([
    { account: second, level: 1 },
    { account: third, level: 2 },
    { account: friend.id, level: 2 },
    { account: fourth, level: 3 },
  ]);
});

test('a link brings people also after its sharer’s account has become one with others', async () => {
  const [sharer, known, last, neighbour] = [newPerson(), newPerson(), newPerson(), newPerson()];
  joinAccounts(sharer.id, known.id);
  joinAccounts(known.id, last.id);
  expect(await open(last, sharer)).toBeUndefined();
  expect(await open(neighbour, sharer)).toBe(last.id);
});

// Five people, each brought by the one before; `from` becomes `into`. Answers who is above the last one and above `into`.
test.each([
  ['one and whom they have brought', 2, 1, [3, 1, 0], [0]],
  ['the same, the other way round', 1, 2, [3, 2, 0], [0]],
  ['with others between them', 3, 1, [1, 0], [0]],
  ['the same, the other way round', 1, 3, [3, 0], [0]],
  ['the first and the last', 0, 4, [], []],
  ['the last and the first', 4, 0, [], []],
])('when accounts become one, no chain leads back: %s', async (_, from, into, aboveLast, aboveOne) => {
  const people = await chain(5);
  joinAccounts(people[from]!.id, people[into]!.id);
  const above = (at: number) =>
    peopleAbove(people[at]!.id, 100).map((id) => people.findIndex((one) => one.id === id));
  expect([above(4), above(into)]).toEqual([aboveLast, aboveOne]);
});

test('who has brought somebody stays with them when their accounts become one, unless they had bought before', async () => {
  const [[sharer, first], [, second], buyer] = [await chain(2), await chain(2), await newBuyer()];
  const fresh = newPerson();
  joinAccounts(first.id, fresh.id);
  expect(referrerOf(fresh.id)?.id).toBe(sharer.id);
  run('UPDATE mall_attrs SET stock = 3 WHERE id = ?', ours.id);
  await buyer.pay(await buyer.order([buyer.shop(ours, 1)]));
  joinAccounts(second.id, buyer.id);
  expect(referrerOf(buyer.id)).toBeUndefined();
});
