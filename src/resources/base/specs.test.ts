/*
 * Checks how a choice of specs limits the options that are left, with one small set of goods for
 * all tests. Just two of its six variants are in stock, red with the first "均码" and blue with the
 * second, so each choice in one group narrows the other.
 */
import { expect, test } from 'vitest';
import { isOptionAvailable, choiceText, chosenVariant, updateChoice, type Choice, type Group } from './specs';

const options = (...names: string[]) => names.map((name, at) => ({ id: at + 1, name }));
const groups: Group[] = [
  { id: 7, name: '颜色', options: options('红', '蓝') },
  // Two sizes with the same name.
  { id: 8, name: '尺寸', options: options('均码', '均码', '大号') },
];
/**
 * Keys are colour id and size id.
 */
const stocks = { '1-1': 5, '1-2': 0, '1-3': 0, '2-1': 0, '2-2': 3, '2-3': 0 };
const variants = Object.entries(stocks).map(([of, stock]) => {
  const [colour, size] = of.split('-').map(Number) as [number, number];
  return { specs: { 7: colour, 8: size }, stock, of };
});

// The tested option replaces the choice in its own group: with red chosen, blue (7-2) stays
// available through 2-2.
test.each<[Choice, string]>([
  [{}, '7-1 7-2 8-1 8-2'],
  [{ 7: 1 }, '7-1 7-2 8-1'],
  [{ 7: 2 }, '7-1 7-2 8-2'],
  [{ 7: 1, 8: 1 }, '7-1 8-1'],
  [{ 8: 2 }, '7-2 8-1 8-2'],
])('with the choice %j these options are available: %s', (choice, left) => {
  const all = groups.flatMap(({ id, options }) => options.map((option) => [id, option.id] as const));
  const had = all.filter(([group, option]) => isOptionAvailable(variants, choice, group, option));
  expect(had.map((pair) => pair.join('-')).join(' ')).toBe(left);
});

test('options with the same name are told apart', () => {
  expect(chosenVariant(groups, variants, { 7: 2, 8: 2 })?.of).toBe('2-2');
  expect(chosenVariant(groups, variants, { 7: 2 })).toBeUndefined();
  expect(choiceText(groups, { 7: 2, 8: 2 })).toBe('蓝/均码');
});

test('after a reload available options stay chosen, and a group’s only option is chosen automatically', () => {
  expect(updateChoice(groups, variants, { 7: 2, 8: 2, 9: 1 })).toEqual({ 7: 2, 8: 2 });
  // Size 3 is sold out, so its group becomes undefined, which `toEqual` treats like a missing key.
  expect(updateChoice(groups, variants, { 7: 2, 8: 3 })).toEqual({ 7: 2 });
  const only = [{ id: 7, name: '颜色', options: options('红') }];
  expect(updateChoice(only, variants, {})).toEqual({ 7: 1 });
  expect(updateChoice(only, [{ specs: { 7: 1 }, stock: 0, of: '' }], {})).toEqual({});
});
