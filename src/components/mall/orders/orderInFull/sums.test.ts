/*
 * Checks the parts of an order's price that `sumsOf` lists, written out as one line of text. Each
 * row of the table changes a few fields of one ordinary order, and the joined result is compared
 * as a whole. So a wrong sequence, label or sign fails just as a wrong amount does.
 */
import { expect, it } from 'vitest';
import { sumsOf } from './sums';
import type { MallOrder } from '@/resources/mall/orders/order';
import type { WeeklyBuy } from '@/resources/mall/plugins/weeklyBuy';

/**
 * Discounts of '0.00' give no part, so the unchanged order shows just goods and freight. The merge
 * is shallow: a row's `plugin_data` replaces this whole object.
 */
const plain = {
  sign: '',
  goods_type: 'goods',
  plugin_data: {},
  total_goods_original_price: '20.00',
  express_price: '10.00',
  member_deduction_price_count: '0.00',
  integral_deduction_price: '0.00',
  coupon_discount_price: '0.00',
  full_reduce_price: '0.00',
  back_price: '0.00',
} as MallOrder;
/**
 * `express_price` stays 10.00 unless a row changes it: with freight for each of 3 periods, 10 / 3
 * becomes ￥3.33x3期.
 */
const weekly = (periods: Partial<WeeklyBuy>) => ({
  sign: 'weekly_buy',
  plugin_data: { extra: { weekly_buy: { express_list: [], ...periods } as unknown as WeeklyBuy } },
});

// Deductions keep the server's spelling: '-5' becomes +￥5, not +￥5.00. An `exchange_count` of 0
// still changes the goods' label, but null doesn't.
it.each<[what: string, order: Partial<MallOrder>, sums: string]>([
  ['ordinary goods', {}, '商品总价￥20.00 运费￥10.00'],
  ['nothing to send', { goods_type: 'ecard' }, '商品总价￥20.00'],
  [
    'every discount, in their order',
    {
      member_deduction_price_count: '1.00',
      integral_deduction_price: '2.00',
      full_reduce_price: '4.00',
      coupon_discount_price: '3.00',
      back_price: '5.00',
      plugin_data: {
        discount_list: [
          { id: 1, label: '首单', value: 7 },
          { id: 2, label: '包装', value: -2 },
          { id: 3, label: '活动', value: 0 },
        ],
      },
    },
    '商品总价￥20.00 运费￥10.00 会员折扣-￥1.00 积分抵扣-￥2.00 优惠券抵扣-￥3.00 首单-￥7 包装+￥2 活动 满减优惠-￥4.00 订单改价-￥5.00',
  ],
  ['a price that the shop has raised', { back_price: '-5' }, '商品总价￥20.00 运费￥10.00 订单改价+￥5'],
  [
    'a sale without a second currency',
    { plugin_data: { exchange_count: null } },
    '商品总价￥20.00 运费￥10.00',
  ],
  ['nothing in the second currency', { plugin_data: { exchange_count: 0 } }, '兑换金额￥20.00 运费￥10.00'],
  [
    'a part in the second currency',
    { plugin_data: { exchange_count: 30, price_name: '积分' } },
    '兑换积分30 兑换金额￥20.00 运费￥10.00',
  ],
  [
    'freight for each period',
    weekly({ freight_type: 0, origin_week_number: 3 }),
    '商品总价￥20.00 运费￥3.33x3期',
  ],
  [
    'no freight for any period',
    { ...weekly({ freight_type: 0, origin_week_number: 3 }), express_price: '0.00' },
    '商品总价￥20.00 运费￥0.00',
  ],
  [
    'freight for all periods at once',
    weekly({ freight_type: 1, origin_week_number: 3 }),
    '商品总价￥20.00 运费￥10.00',
  ],
  [
    'an order as an office gets it',
    { total_goods_original_price: undefined, total_goods_price: '18.00', back_price: undefined },
    '商品总价￥18.00 运费￥10.00',
  ],
  ['a pre-sale', { sign: 'advance' }, ''],
])('tells the price of %s', (_, order, sums) => {
  // An empty amount leaves the bare label, as 活动 for the value 0; an order without parts gives ''.
  expect(
    sumsOf({ ...plain, ...order })
      .map((sum) => sum.join(''))
      .join(' '),
  ).toBe(sums);
});
