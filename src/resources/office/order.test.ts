/*
 * Checks which tags and buttons the office shows for an order in a given state, and which of the
 * buttons stay visible when space is short. Each order starts as a paid one that hasn't been sent;
 * a row changes only the fields that matter to it and lists the steps that the server allows. The
 * expected tags and actions are texts separated by spaces, so their order is checked as well.
 */
import { expect, test } from 'vitest';
import { visibleActions, orderActions, orderTags, type OfficeOrder, type OfficeStep } from './order';
import type { CurrentPeriod } from '../mall/orders/period';

/**
 * The steps become `action_status`, with 1 for each; a step that isn't listed is absent rather
 * than 0. It is set after `changes`, so a row can't pass an `action_status` of its own that way.
 */
const order = (changes: Partial<OfficeOrder>, ...steps: OfficeStep[]) =>
  ({
    sign: '',
    status: 1,
    status_text: '待领取',
    new_status: 0,
    is_pay: 1,
    pay_type: 1,
    send_type: 0,
    is_send: 0,
    is_confirm: 0,
    is_sale: 0,
    cancel_status: 0,
    have_refund: 0,
    address: '滨江花园',
    plugin_data: {},
    detailExpress: [],
    customization_status: 0,
    ...changes,
    action_status: Object.fromEntries(steps.map((step) => [step, 1])),
  }) as unknown as OfficeOrder;

const parcels = [{ send_type: 1 }] as OfficeOrder['detailExpress'];
/**
 * Both fields belong together: parcels without `is_send` mean an order sent in part, tagged 部分发货.
 */
const sent = { is_send: 1, detailExpress: parcels } as const;
/**
 * The steps allowed before anything is sent; rows spread them into `order`.
 */
const fresh = ['is_express_send', 'is_edit_address', 'is_coerce_cancel'] as const;
/** An order with four deliveries, as the office sees it that has to handle this one. */
const weekly = (now: Partial<CurrentPeriod>, more: Partial<OfficeOrder> = {}) => ({
  sign: 'weekly_buy',
  ...more,
  plugin_data: {
    extra: { weekly_buy: { week_number: 4, express_list: [], now_express: { is_delay: 0, ...now } } },
  } as never,
});

// Rows next to each other often differ in one fact. Cash at the door (`pay_type` 2, not paid)
// keeps 修改价格, which the paid order lacks, though both wait to be sent. With several periods, the
// first can still be cancelled as a whole by 取消订单, while later ones offer 停止配送, and the tag names
// the period, as in 第2期待发货. Each order has the `status_text` 待领取, so a row with another tag shows
// that this text isn't simply passed on.
test.each<[what: string, order: OfficeOrder, tags: string, actions: string]>([
  [
    'unpaid',
    order({ status: 0, is_pay: 0 }, 'is_edit_address', 'is_coerce_cancel'),
    '待付款',
    '取消订单 备注 修改价格 修改地址',
  ],
  ['paid', order({}, ...fresh), '待发货', '取消订单 备注 修改地址 发货'],
  [
    'to be paid at the door',
    order({ is_pay: 0, pay_type: 2 }, ...fresh),
    '待发货',
    '取消订单 备注 修改价格 修改地址 发货',
  ],
  [
    'picked up, without an address',
    order({ send_type: 1, address: '' }, 'is_store_send'),
    '待发货',
    '备注 发货 核销',
  ],
  ['for a day to come', order({ send_type: 1, why_not: '2026-12-30起可以使用' }), '待领取', '备注'],
  [
    'on its way to where it is picked up',
    order({ sign: 'community', send_type: 1, plugin_data: { community: { is_arrived: 0 } } as never }),
    '待领取',
    '备注',
  ],
  [
    'that was picked up',
    order({ send_type: 1, is_send: 1, is_confirm: 1, clerk: { id: 1, name: '苏晴' } }),
    '已收货',
    '备注',
  ],
  [
    'picked up for the second time of four, on its day',
    order(weekly({ week_number: 2, is_can_send: 1 }, { send_type: 1, clerk: { id: 1, name: '苏晴' } })),
    '第2期待发货',
    '停止配送 备注 顺延 核销',
  ],
  [
    'sent in part',
    order({ detailExpress: parcels }, 'is_express_send'),
    '部分发货',
    '备注 修改物流 查看物流 发货',
  ],
  ['on its way', order(sent, 'is_confirm_order'), '待收货', '确认收货 备注 修改物流 查看物流'],
  [
    'with a rider from outside',
    order({ ...sent, send_type: 2, have_refund: 1 }, 'is_confirm_order'),
    '待收货',
    '确认收货 备注 查看售后 查看物流',
  ],
  [
    'received before the cash is there',
    order({ ...sent, is_pay: 0, pay_type: 2, is_confirm: 1 }, 'is_confirm_order'),
    '待付款',
    '备注 确认收货',
  ],
  ['received', order({ ...sent, is_confirm: 1, have_refund: 1 }), '已收货', '备注 查看售后'],
  ['finished', order({ ...sent, is_confirm: 1, is_sale: 1, have_refund: 1 }), '已完成', '备注'],
  ['asked to be cancelled', order({ cancel_status: 2 }), '待退款', '备注 拒绝取消 同意取消'],
  ['cancelled', order({ cancel_status: 1, new_status: 2, is_sale: 1 }), '已关闭 已取消', '备注'],
  // Some servers allow it nevertheless.
  ['a gift that waits for who gets it', order({ sign: 'gift' }, 'is_coerce_cancel'), '待领取', '备注'],
  [
    'the first of four periods, on its day',
    order(weekly({ week_number: 1, is_can_send: 1 }), ...fresh),
    '第1期待发货',
    '取消订单 备注 顺延 修改地址 发货',
  ],
  [
    'a later one, whose parcel isn’t there yet',
    order(weekly({ week_number: 2 }, { detailExpress: parcels })),
    '第2期待发货',
    '停止配送 备注 顺延 查看物流',
  ],
  [
    'a later one, put off',
    order(weekly({ week_number: 2, is_delay: 1 }), 'is_express_send'),
    '第2期待发货',
    '停止配送 备注 取消顺延 查看物流',
  ],
  [
    'the last one on its way',
    order(weekly({ week_number: 4, is_send: 1 }, sent), 'is_confirm_order'),
    '第4期待收货',
    '确认收货 备注 修改物流 查看物流',
  ],
])('an order %s', (_, one, tags, actions) => {
  // Only the texts of the tags are compared. A cancelled order needs two separate tags, 已关闭 and
  // 已取消, not one text with a space.
  expect(orderTags(one).map(({ text }) => text)).toEqual(tags.split(' '));
  expect(orderActions(one, true)).toEqual(actions.split(' '));
});

test('if the buttons don’t fit, only the last two are visible', () => {
  const four = ['取消订单', '备注', '修改地址', '发货'] as const;
  expect(visibleActions([...four])).toEqual(four);
  // The second argument leaves less room: the same four buttons that fit above are cut to the last
  // two.
  expect(visibleActions([...four], true)).toEqual(['修改地址', '发货']);
  // The third argument takes 发货 out, and the three that remain all fit.
  expect(visibleActions([...four], false, true)).toEqual(['取消订单', '备注', '修改地址']);
  // Five buttons are too many even without the second argument, so the first three are hidden.
  expect(visibleActions(['确认收货', '备注', '查看售后', '修改物流', '查看物流'])).toEqual([
    '修改物流',
    '查看物流',
  ]);
});
