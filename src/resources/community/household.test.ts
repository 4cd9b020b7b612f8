/*
 * Checks the rules for households without any request to the server: how houses are grouped, how
 * rooms are matched to houses and hosts, and which relation a role may start. The records hold
 * just the fields that the functions read, hence the casts.
 */
import { expect, test } from 'vitest';
import {
  byUnit,
  membersOf,
  relationOf,
  householdRoomId,
  roomOf,
  type House,
  type Member,
  type Room,
} from './household';

test('houses are grouped by unit, numbered units first', () => {
  // Each id is the place in this list, so the result shows the order within a unit too. "01" has a
  // leading zero and doesn't count as a number: it stays between "B" and "A".
  const houses = ['10', '2', 'B', '01', '1', 'A', '2'].map((element, id) => ({ id, element }) as House);
  const groups = byUnit(houses).map(({ element, houses }) => `${element}:${houses.map(({ id }) => id)}`);
  expect(groups).toEqual(['1:4', '2:1,6', '10:0', 'B:2', '01:3', 'A:5']);
});

test('entries without a member are dropped from a household', () => {
  const [owner, nobody] = [{ id: 1, name: '林晓梅', phone: '', headerimg: null }, { name: '' } as Member];
  expect(membersOf({ usersystemBeans: [nobody, owner, null] })).toEqual([owner]);
});

test('a house’s room is found by its id, or else by unit and room', () => {
  const house = { id: 7, element: '1', room: '101' } as House;
  const room = (id: number, element: string, room: string) => ({ id, userId: 1, element, room }) as Room;
  // Room 7 has the house's id but lies in unit 2: unit and room must match before the id decides.
  expect(roomOf(house, [room(7, '2', '101'), room(31, '1', '101')])).toMatchObject({ id: 31 });
  expect(roomOf(house, [room(7, '1', '101'), room(31, '1', '101')])).toMatchObject({ id: 7 });
  expect(roomOf(house, [room(7, '1', '102')])).toBeUndefined();
});

test('the room of a household is found if its host has several', () => {
  const home = { element: '1', room: '101' };
  const room = (id: number, userId: number, element: string) =>
    ({ id, userId, element, room: '101' }) as Room;
  const rooms = [room(7, 4, '1'), room(8, 4, '2'), room(9, 5, '1')];
  expect(householdRoomId(home, 4, rooms)).toBe(7);
  // No room is in unit 3, so the last one of host 4 is taken.
  expect(householdRoomId({ ...home, element: '3' }, 4, rooms)).toBe(8);
  expect(householdRoomId(home, 6, rooms)).toBe(0);
});

// The numbers are the sender's role, the code (1 invites, 0 asks) and the role of the one who
// joins.
test.each([
  ['an owner invites a member', 2, 1, 3, {}],
  ['a landlord invites a tenant', 4, 1, 5, {}],
  ['a member asks an owner', 3, 0, 3, { whom: 2 }],
  ['a tenant asks a landlord', 5, 0, 5, { whom: 4 }],
  ['an owner can’t ask to join a household', 2, 0, 3, { refused: '您现在是业主，不能申请成为成员' }],
  [
    'a landlord who has become an owner can’t invite tenants',
    2,
    1,
    5,
    { refused: '您现在是业主，不能邀请租户' },
  ],
  ['a repairman can’t invite members', 6, 1, 3, { refused: '您现在是维修员，不能邀请成员' }],
])('%s', (_case, userpower, code, joinsAs, relation) =>
  expect(relationOf(userpower, code, joinsAs)).toMatchObject(
    'refused' in relation ? relation : { ...relation, code, joinsAs },
  ),
);
