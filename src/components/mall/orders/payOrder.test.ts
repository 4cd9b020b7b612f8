/*
 * Checks where `payOrder` leads the user after each outcome of a payment, and when a failed
 * request marks the order's ticket as refused. The mall's answer and the payment itself are
 * stubbed, while the choice of the next page runs for real and is read from the call of
 * `replacePage`.
 */
import { expect, test, vi } from 'vitest';
import { pay } from './appPayment/payment';
import { payOrder } from './payOrder';
import type { Page } from '@/core/ownPage';
import { replacePage, stack } from '@/core/pages';
import { refusedTickets } from '@/core/idempotency';
import { ask, ServerBusy, Refused } from '@/core/request';

vi.mock('./appPayment/payment', () => ({ pay: vi.fn(), toRecharge: {} }));
// `payOrder` compares thrown reasons with this object by identity, so an empty one matches none of
// the errors thrown here.
vi.mock('@/components/base/notedPayments', () => ({ LEFT_BEFORE_PAYMENT: {} }));
// Asks once instead of up to 60 times: an answer without `id` counts at once as a payment that was
// never prepared.
vi.mock('@/core/poll', () => ({ poll: (question: () => unknown) => question() }));
vi.mock('@/core/dialogs', () => ({ showToast: vi.fn() }));
// The error classes and `refusalText` stay real, as `payOrder` and the rows below depend on them.
vi.mock('@/core/request', async (load) => ({ ...(await load<object>()), ask: vi.fn() }));
vi.mock('@/core/pages', async (load) => ({
  ...(await load<object>()),
  replacePage: vi.fn(),
  keepRecord: vi.fn(),
}));

const page = { route: 'checkout', query: {} } as Page;
// `payOrder` refuses to go on unless its page is this very object.
stack.top = page;

/**
 * There is no `unsure` here, so an uncertain payment falls back to the list of orders.
 */
const after = {
  paid: ({ gift_id }: Record<string, unknown>) => ['share', { id: Number(gift_id) }] as [string, object],
  unpaid: ({ token }: Record<string, unknown>) => ['packing', { token: String(token) }] as [string, object],
};
const [ready, notYet] = [{ id: 7, gift_id: 3 }, {}];
/**
 * Both tabs of the list share the route `UNPAID`, and only the route is compared, not the tab.
 */
const [UNPAID, RESULT] = ['pages/order/index/index', 'pages/order-submit/pay-result'];

test.each([
  ['after a payment its result shows', {}, ready, true, RESULT],
  ['after a payment in a sale the page of the sale shows', { after }, ready, true, 'share'],
  ['without a payment the unpaid orders show', {}, ready, false, UNPAID],
  ['without a payment in a sale the page of the sale shows', { after }, ready, false, 'packing'],
  ['if the mall prepares no payment, the order can be paid later', {}, notYet, true, UNPAID],
  ['also in a sale', { after }, notYet, true, 'packing'],
  ['an uncertain payment leads to all orders', { after }, { ...ready, isUnsure: true }, false, UNPAID],
  [
    'a payment that is too late leads to the page that the mall names',
    { after },
    { ...ready, late: 'group' },
    false,
    'group',
  ],
  ['the server may name the page of the orders', {}, { id: 7, order_page_url: 'own' }, false, 'own'],
])('%s', async (_, how, told, isPaid, page) => {
  vi.mocked(ask).mockResolvedValueOnce(told);
  // Has no effect in the rows with `notYet`: without an `id`, `pay` isn't called.
  if (isPaid) vi.mocked(pay).mockResolvedValue({ errMsg: '' });
  else
    vi.mocked(pay).mockRejectedValue({
      errMsg: '支付取消',
      result_page_url: Object(told).late,
      isUnsure: Object(told).isUnsure,
    });
  await payOrder({ token: 'T' }, stack.top!, how as object);
  expect(vi.mocked(replacePage).mock.lastCall![1]).toBe(page);
});

// The class of the error isn't enough: a refusal because of the login says nothing about the
// order, so the ticket stays valid.
test.each([
  ['the mall refuses to name a payment', new Refused('库存不足'), true],
  ['the mall has broken down', new ServerBusy('请稍后重试'), false],
  ['the login has run out', new Refused('请先登录'), false],
  ['the page was left', undefined, false],
])('tells whether the order exists if %s', async (_, error, isNone) => {
  if (error) vi.mocked(ask).mockRejectedValueOnce(error);
  else vi.mocked(ask).mockResolvedValueOnce({});
  // The same object must be looked up afterwards. The copied page differs from `stack.top`, which
  // makes the last row throw although the mall has answered.
  const submitted = { token: 'T' };
  await expect(payOrder(submitted, { ...page })).rejects.toThrow();
  expect(refusedTickets.has(submitted)).toBe(isNone);
});
