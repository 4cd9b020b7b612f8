/*
 * Builds refund requests from small parts and checks three things about them: the office's steps,
 * the dialog for accepting, and the message for a wrong amount. Later parts overwrite earlier
 * ones, so a case lists only what differs from a pending request whose order was sent by courier.
 */
import { expect, test } from 'vitest';
import {
  agreementFor,
  refundFault,
  refundSteps,
  type Agreement,
  type OfficeRefund,
  type RefundStep,
} from './refund';

const [money, back, other] = [{ type: 3 }, { type: 1 }, { type: 2 }] as const;
/**
 * The index is the `send_type`, so `rider` gets 2.
 */
const [byPost, pickup, rider] = [0, 1, 2].map((send_type) => ({ order: { send_type } }));
const agreed = { status: 2 };
/**
 * One empty parcel is enough, because `refundSteps` only looks at the length of `detailExpress`.
 */
const isBack = { status: 2, is_send: 1, detailExpress: [{}] };
/**
 * There is no `type` here, so each case has to add `money`, `back` or `other`.
 */
const asked = { status: 1, is_send: 0, is_confirm: 0, detailExpress: [], ...byPost };
/**
 * Copies into a new object, so that no case changes `asked` for the next one.
 */
const request = (...parts: object[]) => Object.assign({}, asked, ...parts) as OfficeRefund;

// The order of the steps counts too, as `toEqual` compares arrays by position.
test.each<[name: string, parts: object[], steps: RefundStep[]]>([
  ['only money', [money], ['拒绝', '同意']],
  ['a return', [back], ['拒绝', '同意']],
  ['agreed to, and nobody has said that it was sent', [back, agreed], ['取消售后', '确认收货']],
  ['an exchange that is there, by whichever parcel', [other, agreed, { is_send: 1 }], ['取消售后', '发货']],
  ['a return that has come back', [back, isBack], ['取消售后', '查看物流', '确认收货']],
  ['a return that the office has', [back, isBack, { is_confirm: 1 }], ['取消售后', '查看物流', '退款']],
  ['an exchange that has come back', [other, isBack], ['取消售后', '查看物流', '发货']],
  ['the same, picked up', [other, isBack, pickup!, { detailExpress: [] }], ['取消售后', '确认收货']],
  ['paid back', [back, isBack, { is_confirm: 1, is_refund: 1 }], ['查看物流']],
  ['an exchange that was sent', [other, isBack, { is_confirm: 1 }], ['查看物流']],
  ['refused', [back, { status: 3 }], []],
])('%s: what the office can do', (_, parts, steps) => {
  expect(refundSteps(request(...parts))).toEqual(steps);
});

test.each<[parts: object[], addresses: number, asks: Agreement]>([
  [[money], 0, 'refundOnly'],
  [[money, pickup!], 0, 'refundOnly'],
  [[back, pickup!], 0, 'cityRefund'],
  [[other, rider!], 1, 'cityRefund'],
  [[back], 1, 'openAddress'],
  [[other], 0, 'noAddress'],
])('accepting a request opens the right dialog', (parts, addresses, asks) => {
  expect(agreementFor(request(...parts), addresses)).toBe(asks);
});

test.each([
  ['0.00', '44.00', '44.00', '退款金额不能为0元。不退款请取消售后，并说明原因'],
  ['0.01', '44.00', '44.00', false],
  ['44.01', '10.00', '44.00', '最多可退款44.00元'],
  // The order was paid with points alone, which are refunded.
  ['0.00', '0.00', '0.00', false],
  // The maximum isn't known to the app, only to the server.
  ['50.00', '44.00', undefined, false],
])('a refund of %s yuan, with %s requested and a maximum of %s', (price, asked, most, fault) => {
  expect(refundFault(price, asked, most)).toBe(fault);
});
