/*
 * Checks the pure helpers for gifts with tables of inputs and expected values: texts for a draw
 * and its result, the name, picture and options of a line, and the limits on ways to open a gift.
 * No server call is made.
 */
import { expect, test } from 'vitest';
import {
  withoutStateOfWholeGift,
  nameOf,
  openingText,
  optionsOf,
  pictureOf,
  receivedTexts,
  methodFault,
  type GiftChoice,
  type SharedGift,
} from './gift';

// One leading zero of the hour is dropped, so "00:00" becomes "0:00", while month and day keep
// theirs.
test.each([
  ['2024-10-10 09:05:00', '10月10日 9:05:00 开奖'],
  ['2024-03-05 14:10:00', '03月05日 14:10:00 开奖'],
  ['2024-03-05 00:00:00', '03月05日 0:00:00 开奖'],
])('%s is written %s', (time, text) => expect(openingText(time)).toBe(text));

/**
 * The cast allows gifts with only the fields that a case needs.
 */
const told = (list: Partial<GiftChoice>, more: Partial<SharedGift>) =>
  ({ list: { open_num: 5, open_time: '2024-10-10 09:05:00', ...list }, ...more }) as SharedGift;
const opens = '10月10日 9:05:00 开奖';

// `is_over` 2 and 3 win over every other field. The cast lets in `status` 2, which is truthy but
// must not count as received for a direct gift.
test.each<[Partial<GiftChoice>, Partial<SharedGift>, string, string[]]>([
  [{ type: 'num_open' }, { open_status: 0 }, '1', ['参与成功，等待开奖', '满5人开奖', '']],
  [{ type: 'time_open' }, { open_status: 0, status: 0 }, '1', ['参与成功，等待开奖', opens, '']],
  [{ type: 'time_open' }, { open_status: 1, status: 0 }, '1', ['很遗憾，你未中奖', '', '未中奖']],
  [{ type: 'num_open' }, { open_status: 1, status: 1 }, '1', ['恭喜你，中奖了', '', '中奖了']],
  [{ type: 'direct_open' }, { open_status: 1, status: 1 }, '1', ['礼物领取成功', '', '已领取']],
  [{ type: 'direct_open' }, { open_status: 1, status: 0 }, '1', ['礼物已被抢光', '', '已抢光']],
  [{ type: 'direct_open' }, { status: 2 as 0 }, '1', ['礼物已被抢光', '', '已抢光']],
  [{ type: 'num_open' }, { open_status: 0, is_over: 2 }, '1', ['礼物已退回', '', '已退回']],
  [{ type: 'direct_open' }, { status: 1, is_over: 3 }, '1', ['礼物已转赠', '', '已转赠']],
  [{ type: 'num_open' }, { win_goods_name: '郁金香' }, '0', ['郁金香', '', '']],
  [{ type: 'time_open' }, { win_goods_name: '郁金香' }, '0', ['郁金香', opens, '']],
])('%j with %j, opened by %s', (list, more, entry, [big, small, status]) =>
  expect(receivedTexts(told(list, more), entry)).toEqual({ big, small, status }),
);

test('goods that were passed on can be accepted even if the rest of the gift is taken', () => {
  const gone = told({}, { is_over: 1, is_join: 1 });
  expect(withoutStateOfWholeGift(gone)).toEqual(gone);
  // The answer has no `turn_no` although the link does, so its state describes the whole gift and
  // is cleared.
  expect(withoutStateOfWholeGift(gone, 'a1')).toMatchObject({ is_over: undefined, is_join: undefined });
  const itself = { ...gone, turn_no: 'a1' };
  expect(withoutStateOfWholeGift(itself, 'a1')).toEqual(itself);
});

const attr_list = [
  { attr_group_name: '颜色', attr_name: '粉白' },
  { attr_group_name: '规格', attr_name: '默认' },
];
const goods = { goodsWarehouse: { name: '郁金香', cover_pic: 'goods.png' } };
// The option "默认" is left out as nothing was chosen. In the last case `goods_info` is an array,
// not a JSON text, so the options come from `attr`.
test.each<[Parameters<typeof nameOf>[0], string[]]>([
  [{ name: '郁金香', cover_pic: 'kind.png', attr: '粉白' }, ['郁金香', 'kind.png', '粉白']],
  [{ goods }, ['郁金香', 'goods.png', '']],
  [
    { goods, goods_info: JSON.stringify({ attr_list, goods_attr: { pic_url: 'kind.png' } }) },
    ['郁金香', 'kind.png', '颜色：粉白'],
  ],
  [{ goods, attr: '粉白', goods_info: [{ attr_id: 1 }] }, ['郁金香', 'goods.png', '粉白']],
])('name, picture and options of a gift’s line are read from %j', (line, told) =>
  expect([nameOf(line), pictureOf(line), optionsOf(line)]).toEqual(told),
);

/**
 * Months count from 0, so 11 is December.
 */
const now = new Date(2026, 11, 24, 12).getTime();
// Both limits are tested at their edge: a draw at `now` is already too late, while exactly 30 days
// ahead, 23 January at 12:00, is allowed and a minute more is not.
test.each<[Partial<GiftChoice>, string | undefined]>([
  [{ type: 'direct_open' }, undefined],
  [{ type: 'num_open' }, '请填写开奖人数'],
  [{ type: 'num_open', open_num: 1.5 }, '请填写开奖人数'],
  [{ type: 'num_open', open_num: 1 }, undefined],
  [{ type: 'time_open' }, '请选择开奖时间'],
  [{ type: 'time_open', open_time: '2026-12-24 12:00:00' }, '开奖时间已过，请重新选择'],
  [{ type: 'time_open', open_time: '2027-01-23 12:00:00' }, undefined],
  [{ type: 'time_open', open_time: '2027-01-23 12:01:00' }, '开奖时间不能超过30天'],
])('%j needs %s', (choice, reason) =>
  expect(methodFault({ open_type: 0, ...choice } as GiftChoice, now)).toBe(reason),
);
