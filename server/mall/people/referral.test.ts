/*
 * Tests who becomes a user's referrer, and what happens to referrals when accounts are merged.
 * `open` lets somebody come by a sharer's link and reads the stored referrer; `chain` repeats this
 * to build a line of users. All tests share one database, so each works with people of its own.
 */
import { beforeAll, expect, test } from 'vitest';
import { referrersOf, REFERRED_SQL, referrerOf } from './referral';
import { fillShelves, newBuyer, ours } from '../../../tests/mallBuyer';
import { askMall, person } from '../../../tests/person';
import { mergeAccounts } from '../../base/accountRecords';
import { openDatabase, rows, run } from '../../base/database';
import { mallUser } from '@/resources/account/mallUser';

let phones = 0;
const newPerson = () => person(`134${String(++phones).padStart(8, '0')}`);
/**
 * Only these two members are needed, so `open` takes buyers from `newBuyer` as well as plain
 * persons.
 */
type Person = Pick<ReturnType<typeof newPerson>, 'id' | 'askMall'>;

/** A user opens the mall by the sharer's link; answers the id of the user's referrer. */
async function open(who: Person, sharer: Person | string) {
  // A string is sent as it is, so that tests can try links that name no user.
  await who.askMall(mallUser, undefined, typeof sharer === 'string' ? sharer : String(sharer.id));
  return referrerOf(who.id)?.id;
}
/** Users who were each brought by the one before. */
async function chain(length: number) {
  const people: Person[] = Array.from({ length }, newPerson);
  // `at` counts from 0 in the list without its first person, so `people[at]` is the one before
  // `who`. The links are opened one after another.
  for (const [at, who] of people.slice(1).entries()) await open(who, people[at]!);
  // The type promises at least two people, so `length` must be 2 or more.
  return people as [Person, Person, ...Person[]];
}

beforeAll(() => {
  openDatabase();
  fillShelves();
});

test('a neighbour who comes by a shared link belongs to its sharer, whatever links they open later', async () => {
  const [sharer, other, neighbour] = [newPerson(), newPerson(), newPerson()];
  await askMall(mallUser, undefined, '', String(other.id));
  expect(referrerOf(neighbour.id)).toBeUndefined();
  expect(await open(neighbour, sharer)).toBe(sharer.id);
  expect(await open(neighbour, other)).toBe(sharer.id);
  const { parent_name } = (await neighbour.askMall(mallUser, undefined)).identity;
  expect(parent_name).toBe(referrerOf(neighbour.id)!.name);
});

test('users can’t be brought by themselves, by somebody below them, or by an unknown user', async () => {
  const [first, ...others] = await chain(5);
  // The fifth user is four levels below the first. The check for circles must therefore reach
  // deeper than the three levels that `referrersOf` gives by default.
  for (const sharer of [first, ...others, '0', '-1', '999999', 'undefined', '1 OR 1'])
    expect(await open(first, sharer)).toBeUndefined();
});

test('a user who has already bought something can’t be brought any more; unpaid orders don’t count', async () => {
  const [sharer, buyer, visitor] = [newPerson(), await newBuyer(), await newBuyer()];
  await buyer.pay(await buyer.order([buyer.shop(ours, 1)]));
  await visitor.order([visitor.shop(ours, 1)]);
  expect(await open(buyer, sharer)).toBeUndefined();
  expect(await open(visitor, sharer)).toBe(sharer.id);
});

test('three levels are found above a user, the nearest first, and three below', async () => {
  const people = await chain(5);
  const [first, second, third, fourth, fifth] = people.map(({ id }) => id);
  const friend = newPerson();
  // The friend makes the tree branch: `second` has now brought two users.
  await open(friend, people[1]);
  // `first` is missing, being a fourth level above `fifth`.
  expect(referrersOf(fifth!)).toEqual([fourth, third, second]);
  expect(referrersOf(second!)).toEqual([first]);
  expect(rows(`SELECT account, level FROM ${REFERRED_SQL} ORDER BY level, account`, first!)).toEqual([
    { account: second, level: 1 },
    { account: third, level: 2 },
    { account: friend.id, level: 2 },
    { account: fourth, level: 3 },
  ]);
});

test('a link still works after its sharer’s account has become one with another', async () => {
  const [sharer, known, last, neighbour] = [newPerson(), newPerson(), newPerson(), newPerson()];
  mergeAccounts(sharer.id, known.id);
  mergeAccounts(known.id, last.id);
  // The link names an account that has become `last` in two steps, so this would be a referral by
  // oneself.
  expect(await open(last, sharer)).toBeUndefined();
  expect(await open(neighbour, sharer)).toBe(last.id);
});

// Five users, each brought by the one before; the account `from` becomes one with `into`. Then come the users above the
// last one, and those above `into`.
test.each([
  ['one and whom they have brought', 2, 1, [3, 1, 0], [0]],
  ['the same, the other way round', 1, 2, [3, 2, 0], [0]],
  ['with others between them', 3, 1, [1, 0], [0]],
  ['the same, the other way round', 1, 3, [3, 0], [0]],
  ['the first and the last', 0, 4, [], []],
  ['the last and the first', 4, 0, [], []],
])(
  'when accounts become one, referrals never form a circle: %s',
  async (_, from, into, aboveLast, aboveOne) => {
    const people = await chain(5);
    mergeAccounts(people[from]!.id, people[into]!.id);
    // The limit of 100 replaces the usual three levels: a circle would show as the same people
    // again and again. The ids become positions in the chain.
    const above = (at: number) =>
      referrersOf(people[at]!.id, 100).map((id) => people.findIndex((one) => one.id === id));
    // For example, 3 becomes one with 1: user 4, brought by 3, now belongs to 1, who was brought
    // by 0. That gives [1, 0] above user 4 and [0] above user 1.
    expect([above(4), above(into)]).toEqual([aboveLast, aboveOne]);
  },
);

test('when accounts become one, the referrer stays, unless the remaining account had bought before', async () => {
  const [[sharer, first], [, second], buyer] = [await chain(2), await chain(2), await newBuyer()];
  const fresh = newPerson();
  // `fresh` has neither a referrer nor an order, so the sharer is taken over from `first`.
  mergeAccounts(first.id, fresh.id);
  expect(referrerOf(fresh.id)?.id).toBe(sharer.id);
  // Makes sure that there is stock for the order below, as an earlier test has bought the same
  // goods.
  run('UPDATE mall_attrs SET stock = 3 WHERE id = ?', ours.id);
  // The purchase must come before the merge: whoever has bought without a referrer doesn't get one
  // from the other account.
  await buyer.pay(await buyer.order([buyer.shop(ours, 1)]));
  mergeAccounts(second.id, buyer.id);
  expect(referrerOf(buyer.id)).toBeUndefined();
});
