/*
 * Tests the gift box through storage: goods records are built with small overrides, put into the
 * box, and the stored lines are read back. One test covers merging and limits, one the removal of
 * paid pieces, and a table the comparison of a stored line with today's goods. The tests share the
 * storage, so it is emptied before each of them.
 */
import { beforeEach, expect, test } from 'vitest';
import { removeOrdered, noteOf, putIntoBox, withTodaysPrice, type BoxLine } from './box';
import { clearStorage, getStorageSync, setStorageSync } from '@/core/storage';
import type { GoodsAttr, GoodsToPick } from '@/resources/mall/goods/goods';

/**
 * `id` is also the `attr_id` of the colour, which is how `putIntoBox` finds the picture of a kind
 * in `attr_groups`.
 */
const kind = (id: number, more: Partial<GoodsAttr> = {}): GoodsAttr => ({
  id,
  goods_id: 7,
  stock: 5,
  price: '59.00',
  price_member: '55.00',
  attr_list: [{ attr_group_id: 1, attr_group_name: '颜色', attr_id: id, attr_name: `颜色${id}` }],
  ...more,
});
const bouquet = (more: Partial<GoodsToPick> = {}) =>
  ({
    id: 7,
    name: '郁金香花束',
    cover_pic: 'bouquet.png',
    type: 'goods',
    unit: '束',
    min_number: 1,
    level_show: 0,
    is_negotiable: 0,
    buy_goods_auth: true,
    is_finish_sell: false,
    sell_time: 0,
    limit_buy: { status: 0, rest_number: 0, text: '' },
    attr: [kind(1), kind(2)],
    goods_num: 10,
    attr_groups: [
      {
        attr_group_id: 1,
        attr_group_name: '颜色',
        attr_list: [
          { attr_id: 1, attr_name: '颜色1', pic_url: '' },
          { attr_id: 2, attr_name: '颜色2', pic_url: 'yellow.png' },
        ],
      },
    ],
    ...more,
  }) as GoodsToPick;

const box = (): BoxLine[] => getStorageSync('GIFT_CART');
const put = (id: number, pieces: number, goods = bouquet()) => putIntoBox(goods, kind(id), pieces);
beforeEach(clearStorage);

test('pieces of one kind share a line, up to the stock; other kinds have their own', () => {
  put(1, 2);
  put(2, 1);
  put(1, 1);
  expect(box().map(({ attr, number, pic_url }) => [attr.id, number, pic_url])).toEqual([
    [1, 3, 'bouquet.png'],
    [2, 1, 'yellow.png'],
  ]);
  // 3 + 4 would be 7, but the stock is 5.
  put(1, 4);
  expect(box()[0]!.number).toBe(5);
  // The user's limit of 2 counts here, though 5 are in stock.
  put(2, 4, bouquet({ limit_buy: { status: 1, rest_number: 2, text: '限购2束' } }));
  expect(box()[1]!.number).toBe(2);
});

test('paid pieces leave the box once, also long after they were ordered; pieces added since then stay', () => {
  put(1, 2);
  put(2, 1);
  setStorageSync('GIFT_WRAPPING', { bless_word: '生日快乐', ordered: { 1: 2, 2: 1 } });
  put(1, 1);
  // The first round leaves 3 - 2 = 1 piece of kind 1 and none of kind 2. It also drops `ordered`
  // from the choices, so the second round subtracts nothing.
  for (const _ of ['paid', 'opened later']) {
    removeOrdered();
    expect(box().map(({ attr, number }) => [attr.id, number])).toEqual([[1, 1]]);
    expect(getStorageSync('GIFT_WRAPPING').bless_word).toBe('生日快乐');
  }
  // This order takes the last piece, so the choices go too, with the greeting.
  setStorageSync('GIFT_WRAPPING', { bless_word: '生日快乐', ordered: { 1: 1 } });
  removeOrdered();
  expect([box(), getStorageSync('GIFT_WRAPPING')]).toEqual([[], '']);
});

test.each<[what: string, goods: GoodsToPick | string | undefined, cost: string, says: string]>([
  ['unknown goods stay as they were', undefined, '59.00', ''],
  ['the same price has no note', bouquet(), '59.00', ''],
  ['a lower price has no note', bouquet({ attr: [kind(1, { price: '49.00' })] }), '49.00', ''],
  [
    'a higher price has a note',
    bouquet({ attr: [kind(1, { price: '69.00' })] }),
    '69.00',
    '已涨价，放入时¥59.00',
  ],
  ['members pay the member price', bouquet({ level_show: 1 }), '55.00', ''],
  ['fewer are left', bouquet({ attr: [kind(1, { stock: 2 })] }), '59.00', '最多可买2束'],
  ['none are left', bouquet({ attr: [kind(1, { stock: 0 })] }), '59.00', '已售罄'],
  ['the kind was deleted', bouquet({ attr: [kind(2)] }), '59.00', '该规格已下架'],
  ['the goods were deleted', '商品已下架', '59.00', '商品已下架'],
  ['the goods are off the shelf', bouquet({ is_finish_sell: true }), '59.00', '该商品已下架'],
])('a line of the box shows price and state of today: %s', (_, goods, cost, says) => {
  put(1, 3);
  // The line was added at 59.00 with 3 pieces. A stock of 2 still allows the minimum of 1, so
  // `invalid` stays empty and the message comes from `noteOf`.
  const line = withTodaysPrice(box()[0]!, goods);
  expect([line.price, line.invalid || noteOf(line, [line])]).toEqual([cost, says]);
});
