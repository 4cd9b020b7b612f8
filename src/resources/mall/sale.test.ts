/*
 * Checks the texts and figures that lists show for goods on sale, looked up through the entry that
 * belongs to their `sign`.
 */
import { expect, test } from 'vitest';
import { saleLine, saleEntry, saleTag, soldShare } from './sale';

// Both spellings find one entry, as `saleEntry` turns hyphens into underscores; without a tag the
// result is empty, not undefined.
test.each([
  ['flash_sale', '限时抢购'],
  ['flash-sale', '限时抢购'],
  ['pintuan', '拼团'],
  ['integral_mall', ''],
  ['mch-goods', ''],
  ['', ''],
])('goods of the sale "%s" have the tag "%s"', (sign, tag) => expect(saleTag(sign)).toBe(tag));

const integralMallGoods = { integral_num: 360 };
// The value in `extra` wins over `integral_num`: 480, not 360.
test.each([
  [{ integral: 360 }, '360积分'],
  [{ integralMallGoods }, '360积分'],
  [{ integralMallGoods, extra: { value: '480', name: '积分' } }, '480积分'],
])('%j costs %s', (goods, cost) => expect(saleEntry('integral_mall')?.price?.(goods)).toBe(cost));

// Goods without the fields that their sale's text needs get an empty text.
test.each([
  [{ sign: 'pintuan', people_num: 3 }, '3人团'],
  [{ sign: 'advance', deposit: '10.00', swell_deposit: '30.50' }, '定金10抵30.5'],
  [{ sign: 'pick', rule_price: '99.00', rule_num: 3 }, '99元任选3件'],
  [{ sign: 'pick', rule_price: '99.90', rule_num: 2, unit: '双' }, '99.9元任选2双'],
  [{ sign: 'flash_sale', discount_type: 1 as const, min_discount: '8.50' }, '8.5折'],
  [{ sign: 'flash-sale', discount_type: 2 as const, min_discount: '5.00' }, '减5.00元'],
  [{ sign: 'flash_sale' }, ''],
  [{ sign: 'weekly_buy', type_name: '每周一次' }, '每周一次'],
  [{ sign: 'bargain' }, ''],
])('the text of the sale about %o: "%s"', (goods, line) => expect(saleLine(goods)).toBe(line));

// 30 / (30 + 70) gives 30 percent; with nothing sold the result is 0 without dividing, since 0 / 0
// would be NaN.
test.each([
  [30, 70, 30],
  [0, 0, 0],
  [5, 0, 100],
])('with %i sold and %i left the share is %i %', (sales, goods_stock, share) =>
  expect(soldShare({ sales, goods_stock })).toBe(share),
);
