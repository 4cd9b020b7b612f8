/*
 * Runs the variant and price rules of the goods form on small fixtures, and compares the variants,
 * error messages and completed forms that come out. Two fixtures are shared between cases: goods
 * with nothing to choose, and goods in two weights. No case restores them, so the functions have
 * to answer new objects and leave their input as it was. The group changes turn on identity: a
 * variant that survives keeps its id, price and stock, and a new one starts with id 0.
 */
import { expect, test } from 'vitest';
import { newGoods, applyDraft, completeForm, type GoodsForm } from './goods';
import {
  addGroup,
  hasNoChoice,
  kindFault,
  nameOfKind,
  oldPriceFault,
  priceFault,
  removeGroup,
  valuesFault,
  withGroups,
  type EditedKind,
  type Kinds,
} from './kinds';

const value = (attr_id: number, attr_name: string) => ({ attr_id, attr_name, pic_url: '' });
const group = (attr_group_id: number, attr_group_name: string, ...attr_list: ReturnType<typeof value>[]) => ({
  attr_group_id,
  attr_group_name,
  attr_list,
});
const five = value(3, '5斤装');
const ten = value(4, '10斤装');
/**
 * `last_id` is 2 because group 1 and value 2 have used up the ids so far; the next group gets 3.
 */
const single: Kinds = {
  attr_groups: [group(1, '规格', value(2, '默认'))],
  attr: [
    {
      id: 70,
      price: '29.90',
      stock: '12',
      had: 12,
      attr_list: [{ attr_group_id: 1, attr_group_name: '规格', attr_id: 2, attr_name: '默认' }],
    },
  ],
  last_id: 2,
};
/**
 * The variants name group 1 and the values 3 and 4, as the group passed here does, so 71 (10.00, 5
 * pieces) and 72 (20.00, 6 pieces) carry on unchanged. `last_id` 4 covers both values.
 */
const weights = withGroups(
  {
    attr_groups: [],
    last_id: 4,
    attr: [five, ten].map(({ attr_id, attr_name }, at) => ({
      id: 71 + at,
      price: `${at + 1}0.00`,
      stock: `${at + 5}`,
      had: at + 5,
      attr_list: [{ attr_group_id: 1, attr_group_name: '重量', attr_id, attr_name }],
    })),
  },
  [group(1, '重量', five, ten)],
);
/**
 * Leaves out `had` and the ids of values, so the cases below compare only id, name, price and
 * stock.
 */
const told = ({ attr }: Kinds) =>
  attr.map((kind) => `${kind.id} ${nameOfKind(kind)} ${kind.price} ${kind.stock}`);

// When 10斤装 moves to value 5 while value 4 is renamed 20斤装, the name wins: 10斤装 gets id 4 back and
// stays variant 72, and 20斤装 gets the new id 5. A new variant that shares no value with the others
// takes the price of the first one, here 10.00, as the sort keeps ties in order.
test.each<[string, Kinds, string[]]>([
  [
    'a renamed value',
    withGroups(weights, [group(1, '重量', value(3, '五斤'), ten)]),
    ['71 五斤 10.00 5', '72 10斤装 20.00 6'],
  ],
  [
    'one added while another is deleted',
    withGroups(weights, [group(1, '重量', ten, value(5, '20斤装'))]),
    ['72 10斤装 20.00 6', '0 20斤装 10.00 0'],
  ],
  [
    'a second group',
    withGroups(weights, [group(1, '重量', five, ten), group(5, '包装', value(6, '纸箱'), value(7, '礼盒'))]),
    ['71 5斤装，纸箱 10.00 5', '0 5斤装，礼盒 10.00 0', '72 10斤装，纸箱 20.00 6', '0 10斤装，礼盒 20.00 0'],
  ],
  [
    'a value that was deleted and typed again',
    withGroups(weights, [group(1, '重量', ten, value(5, '5斤装'))]),
    ['72 10斤装 20.00 6', '71 5斤装 10.00 5'],
  ],
  [
    'the same, with other changes between',
    withGroups(withGroups(weights, [group(1, '重量', five)]), [
      group(1, '重量', five, value(5, '20斤装'), value(6, '10斤装')),
    ]),
    ['71 5斤装 10.00 5', '0 20斤装 10.00 0', '72 10斤装 20.00 6'],
  ],
  [
    'a name that goes to another value',
    withGroups(weights, [group(1, '重量', five, value(4, '20斤装'), value(5, '10斤装'))]),
    ['71 5斤装 10.00 5', '0 20斤装 10.00 0', '72 10斤装 20.00 6'],
  ],
  ['the only group gone', removeGroup(weights, 0), ['71 默认 10.00 5']],
  [
    'a first choice',
    withGroups(single, [group(3, '重量', value(4, '5斤装'), value(5, '10斤装'))]),
    ['70 5斤装 29.90 12', '0 10斤装 29.90 0'],
  ],
])('after a change all other variants stay the same: %s', (_, kinds, expected) =>
  expect(told(kinds)).toEqual(expected),
);

test('the first group replaces the placeholder, and ids are never reused', () => {
  expect(hasNoChoice(single)).toBe(true);
  const more = addGroup(single, '重量');
  expect(more).toMatchObject({ attr_groups: [{ attr_group_id: 3, attr_group_name: '重量' }], last_id: 3 });
  // The placeholder takes two new ids after 4: 5 for the group and 6 for its value.
  const again = removeGroup(weights, 0);
  expect([hasNoChoice(again), again.last_id, again.attr_groups[0]!.attr_group_id]).toEqual([true, 6, 5]);
});

test('values need different names', () => {
  expect(valuesFault([])).toBe('请输入规格值');
  expect(valuesFault([five, value(9, ' ')])).toBe('请输入规格值');
  // Names are trimmed before they are compared, so the trailing space doesn't make a second name.
  expect(valuesFault([five, value(9, '5斤装 ')])).toBe('同一规格组下，规格名不能重复');
  expect(valuesFault([five, ten])).toBeUndefined();
});

// Rows without a third item expect no fault. Full-width digits pass because NFKC turns them into
// plain ones. A price of -1 isn't too high, so it gets the message about decimals.
test.each([
  [['0.01', '0']],
  [['１２.5', '3']],
  [['', '3'], '请输入价格'],
  [['0', '3'], '价格最低0.01元'],
  [['-1', '3'], '价格最多两位小数'],
  [['1.234', '3'], '价格最多两位小数'],
  [['1000000', '3'], '价格最高999999.99元'],
  [['1', ''], '请输入库存'],
  [['1', '1.5'], '库存应为整数'],
  [['1', '-1'], '库存应为整数'],
])('%j: %s', ([price, stock], fault?) => {
  expect(kindFault({ price, stock } as EditedKind)).toBe(fault);
});
test.each([
  [''],
  ['20.01'],
  ['20', '原价应高于现在的价格'],
  ['0', '原价应高于现在的价格'],
  ['30.123', '原价最多两位小数'],
])('an old price of %j beside 20 and 35 yuan: %s', (text, fault?) => {
  // The lowest price counts, not the first: 20.01 is 2001 cents and beats 2000, while 20 only
  // equals it.
  expect(oldPriceFault(text, ['35', '20'])).toBe(fault);
});
test('a variant that was free may stay free', () => expect(priceFault('0.00', true)).toBeUndefined());

// Variant 1 was typed from 10 up to 15, so 5 are added to the 7 there now, which makes 12. An
// emptied stock stays empty, and the new variant with id 0 keeps its 6.
test('typed changes of stock are added to the current stock', () => {
  const kind = (id: number, stock: string, had: number) => ({ id, stock, had }) as EditedKind;
  const typed = { attr: [kind(1, '15', 10), kind(2, '', 4), kind(0, '6', 0)] } as GoodsForm;
  const now = { attr: [kind(1, '7', 7), kind(2, '3', 3)] } as GoodsForm;
  expect(applyDraft(typed, now).attr).toEqual([kind(1, '12', 7), kind(2, '', 3), kind(0, '6', 0)]);
});

test('missing fields of a form are filled in with defaults', () => {
  const told = { id: 0, name: null, attr_groups: [], attr: [], all_ways: ['express'] };
  // Apart from `all_ways` the result has to equal new goods, so the null name must not get
  // through.
  expect(completeForm(told as unknown as GoodsForm)).toEqual({ ...newGoods(), all_ways: ['express'] });

  const [{ attr_list }] = single.attr as [EditedKind];
  const { attr_groups } = single;
  const some = { id: 5, unit: '', attr_groups, attr: [{ id: 70, stock: '12', attr_list }] };
  // An empty `unit` counts as given and stays. `had` is taken from the stock, and `last_id` is the
  // highest id among group 1 and value 2.
  expect(completeForm(some as unknown as GoodsForm)).toMatchObject({
    unit: '',
    last_id: 2,
    attr: [{ id: 70, price: '', stock: '12', had: 12 }],
  });
  // The group's id is a text of 19 digits, too long for an exact number: adding 1 to it would
  // change nothing, and new ids would repeat. So it is passed over, and value 5 sets `last_id`.
  const long = { ...some, attr_groups: [group('7211234567890123456' as never, '规格', value(5, '默认'))] };
  expect(completeForm(long as unknown as GoodsForm).last_id).toBe(5);
  const without = { ...some, attr_groups: weights.attr_groups, attr: [] };
  // Without any variants, they are made from the groups, one for each weight.
  expect(completeForm(without as unknown as GoodsForm).attr.map(nameOfKind)).toEqual(['5斤装', '10斤装']);
});
