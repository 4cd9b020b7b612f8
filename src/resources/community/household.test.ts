import { expect, test } from 'vitest';
import { byUnit, relationOf, type House } from './household';

test('units stand in the order in which a landlord looks for them', () => {
  const houses = ['10', '2', 'B', '01', '1', 'A', '2'].map((element, id) => ({ id, element }) as House);
  const groups = byUnit(houses).map(({ element, houses }) => `${element}:${houses.map(({ id }) => id)}`);
  expect(groups).toEqual(['1:4', '2:1,6', '10:0', 'B:2', '01:3', 'A:5']);
});

test.each([
  ['an owner invites a member', 2, 1, 3, {}],
  ['a landlord invites a tenant', 4, 1, 5, {}],
  ['a member asks an owner', 3, 0, 3, { whom: 2 }],
  ['a tenant asks a landlord', 5, 0, 5, { whom: 4 }],
  ['an owner asks nobody to be let in', 2, 0, 3, { refused: '您现在是业主，不能申请成为成员' }],
  ['who is an owner by now invites no tenant', 2, 1, 5, { refused: '您现在是业主，不能邀请租户' }],
  ['a repairman invites nobody', 6, 1, 3, { refused: '您现在是维修员，不能邀请成员' }],
])('%s', (_case, userpower, code, joinsAs, relation) =>
  expect(relationOf(userpower, code, joinsAs)).toMatchObject(
    'refused' in relation ? relation : { ...relation, code, joinsAs },
  ),
);
