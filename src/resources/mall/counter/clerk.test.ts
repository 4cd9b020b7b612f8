import { expect, test } from 'vitest';
import { payCodeIn, tokenIn } from './clerk';

test.each([
  ['pages/index/index?scene=a+b%2F=', 'a+b%2F='],
  ['/pages/order/clerk/clerk?scene=scene=o12?from=1', 'o12'],
  ['pages/index/index'],
  ['https://vorn.example/#/pages/mall-index/mall-index?scene=a'],
  ['https://vorn.example/menu?scene=a'],
])('behind the page of the code "%s": %s', (text, token?) => expect(tokenIn(text)).toBe(token));

test('a pay code has digits alone, however many', () => {
  expect(['2816 0437 9125', '130123456789012345', '28 a', ''].map(payCodeIn)).toEqual([
    '281604379125',
    '130123456789012345',
    undefined,
    undefined,
  ]);
});
