/*
 * Checks prices and minimum quantities of cart lines that share one `goods_id`. `linesPricedWith`
 * picks the lines that count, and `pieceCost` and `whyCannotOrder` both work on its result, so a
 * wrong grouping shows in the price and in the message.
 */
import { expect, test } from 'vitest';
import type { CartLine } from './cart';
import { costOf, linesPricedWith, pieceCost, whyCannotOrder } from './cartLines';

const line = (id: number, num: number, more: Partial<CartLine> = {}) =>
  ({
    id,
    num,
    goods_id: 1,
    price: '25.00',
    alone: '25.00',
    sign: 'wholesale',
    unit: '件',
    stock: 99,
    min_number: 10,
    wholesaleGoods: { rise_num: 10, type: 0, wholesale_rules: [{ num: 30, discount: 9 }] },
    invalid: '',
    ...more,
  }) as CartLine;
/**
 * Together 24 + 8 = 32 pieces, which reaches the rule for 30: 9 tenths of 25.00 is 22.50. Neither
 * line reaches it alone.
 */
const [green, blue] = [line(1, 24), line(2, 8)];
const single = line(3, 1, { sign: '' });
/**
 * Its 50 pieces would be enough for the discount, so this line must stay out of the group.
 */
const gone = line(4, 50, { invalid: '已售罄', wholesaleGoods: undefined });
const all = [green, blue, single, gone];

test.each<[string, CartLine, number[], price: number, note: string]>([
  ['without a selection all lines count', blue, [], 22_50, ''],
  ['with a selection only selected lines count', green, [1], 25_00, ''],
  ['and the line itself', blue, [1], 22_50, ''],
  ['less than the minimum', blue, [2], 25_00, '至少采购10件'],
  ['ordinary goods count separately', single, [1, 2, 3], 25_00, '10件起售'],
  ['unavailable goods keep their price', gone, [1], 25_00, ''],
])('%s', (_, one, ticked, price, note) => {
  const ordered = linesPricedWith(one, all, ticked);
  expect(pieceCost(one, ordered)).toBe(price);
  if (!one.invalid) expect(whyCannotOrder(one, ordered)).toBe(note);
});

// `green` adds the price of all 32 pieces, so `blue` adds 0, although `single` stands between
// them.
test('the total is the price of the lines ordered together', () => {
  expect(costOf([green, single])).toBe(25 * 25_00);
  expect(costOf([green, single, blue])).toBe(32 * 22_50 + 25_00);
});
