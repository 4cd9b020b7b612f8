/*
 * Takes refunds, returns and exchanges through the pages, from the request to the simulated shop's
 * last answer. The tests share the variable mall, which calls the server as one user: buy sets it
 * for a fresh buyer and findSeed for the demo resident, so one of them has to run before balance
 * or order is used. Tests that move money start with buy, since a new user's balance is known.
 * Where the shop must act first, openSent and waitForState wait for it.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  button,
  comesLater,
  fault,
  isAt,
  logIn,
  type Mall,
  mallAs,
  onlyFirst,
  open,
  openAs,
  orderGoods,
  payOutside,
  people,
  register,
  reload,
  saveAddress,
  tap,
  top,
} from '../app';
import { scanParcel } from '../barcode';

/**
 * Reassigned by buy and findSeed. It keeps calling as that user even if the page logs in as
 * someone else later.
 */
let mall: Mall;
const balance = async () => (await mall('user/user_info')).balance;

const oranges = { id: 12, goods_attr_id: 41 };
/**
 * Bought together with the oranges, it gives an order two lines, so that one can be refunded and
 * the other exchanged.
 */
const scarf = { id: 1, goods_attr_id: 1 };
/** Registers a user who buys one piece of each of these goods, and opens the order's page. */
async function buy(page: Page, road: 'balance' | 'alipay', lines: object[], way: object = {}) {
  const { uuid } = await openAs(page, await register(page), 'pages/mall-index/mall-index');
  mall = mallAs(page, uuid);
  await saveAddress(page, uuid);
  // The id from orderGoods serves for paying. The id of the order itself is read from the list
  // afterwards, where the new user's single order comes first.
  const id = await orderGoods(mall, lines, way);
  if (road === 'balance') {
    // This demo call adds money to the balance.
    await mall('workshop/payment', { road });
    await mall('payment/pay_buy_balance', { id, pay_password: '' });
  } else await payOutside(page, mall, id);
  const [order] = (await mall('order/list', { status: 0, page: 1 })).list;
  return order.id as number;
}

const DETAIL = 'pages/order/refund-detail/refund-detail';

/**
 * The button and the sheet that it opens bear the same label. The choice counts once it is
 * confirmed, and the last check makes sure that the button shows it before the test goes on.
 */
async function choose(page: Page, label: string, text: string) {
  await top(page).getByRole('button', { name: label }).click();
  const sheet = page.getByRole('dialog', { name: label });
  // The option may lie outside the visible part of the wheel.
  await sheet.getByRole('option', { name: text, exact: true }).dispatchEvent('click');
  await sheet.getByRole('button', { name: '确定' }).click();
  await expect(top(page).getByRole('button', { name: label })).toContainText(text);
}

const order = (id: number) => mall(`order/detail&id=${id}`);
/** Waits until the simulated shop has brought the refund to this state. */
const waitForState = (page: Page, state: string) =>
  comesLater(page, top(page).getByRole('heading', { name: state }));

/** Opens an order once it was shipped. */
async function openSent(page: Page, id: number) {
  // The simulated shop ships some time after the payment, so the order is asked for repeatedly
  // before the page is opened.
  await expect.poll(async () => (await order(id)).detail.is_send).toBe(1);
  await page.goto(`/#/pages/order/order-detail/order-detail?id=${id}`);
  await isAt(page, 'pages/order/order-detail/order-detail');
}

test('goods are returned with a scanned number, and exactly their share is refunded', async ({ page }) => {
  const id = await buy(page, 'balance', [oranges]);
  // What is left after paying is the base for the last check of this test: 2.00 + 29.90 = 31.90.
  expect(await balance()).toBe('2.00');
  await openSent(page, id);
  await tap(page, '申请售后');
  await top(page).getByRole('button', { name: '退货退款' }).click();
  // One attempt with an empty form has to report both missing entries.
  await tap(page, '提交');
  await fault(page, '请选择退款原因');
  await fault(page, '请填写退款金额');
  await choose(page, '退款原因', '质量问题');
  const amount = top(page).getByLabel('退款金额');
  await expect(top(page)).toContainText('最多可退款29.90');
  // The freight isn't refunded.
  await amount.fill('37.90');
  await fault(page, '最多可退款29.90元');
  await amount.fill('29.90');
  await tap(page, '提交');
  await isAt(page, DETAIL);
  // Going back leads to the order, which must now show the request and link to the same detail
  // page.
  await page.goBack();
  await expect(top(page)).toContainText('已申请售后');
  await tap(page, '售后详情');
  await isAt(page, DETAIL);

  await waitForState(page, '待寄回商品');
  await tap(page, '提交');
  await fault(page, '请填写快递单号');
  await choose(page, '快递公司', '山雀速运');
  await scanParcel(page, 'SQ20418837205');
  // The scanned number isn't sent yet, so it has to survive the reload as a draft.
  await reload(page);
  await expect(top(page).getByLabel('快递单号')).toHaveValue('SQ20418837205');
  await tap(page, '提交');
  await expect(top(page).getByRole('button', { name: '物流' })).toBeVisible();

  await waitForState(page, '退款成功');
  // The balance grows by the 29.90 of the goods, while the 8.00 between 37.90 and 29.90 stays
  // paid.
  expect(await balance()).toBe('31.90');
});

test('a refund request whose answer was lost exists once, and an exchange refunds no money', async ({
  page,
}) => {
  const id = await buy(page, 'alipay', [oranges, scarf]);
  await openSent(page, id);
  // Matches one button for each line that can still be requested, so its count tells how many are
  // left: two at first, one after the refund.
  const entry = button(page, '申请售后');
  await entry.first().click();
  await top(page).getByRole('button', { name: '仅退款' }).click();
  await choose(page, '货物状态', '已收到货');
  await choose(page, '退款原因', '商品破损');
  await top(page).getByLabel('退款金额').fill('10');
  // The server handles the request, but the page sees a network error. Sending the form again must
  // therefore lead to the existing request instead of making a second one.
  await onlyFirst(page, /refund_submit/, async (route) => {
    await route.fetch();
    await route.abort();
  });
  await tap(page, '提交');
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button', { name: '刷新页面' }).click();
  // The form isn't filled in again after the refresh, so its entries must have been kept.
  await tap(page, '提交');
  await isAt(page, DETAIL);
  // A refund without a return sends nothing back.
  await waitForState(page, '退款成功');
  await expect(top(page)).toContainText('¥10.00');
  await page.goBack();

  // The order is updated when the user returns to it.
  await expect(entry).toHaveCount(1);
  await entry.click();
  await top(page).getByRole('button', { name: '换货' }).click();
  await top(page).getByLabel('换货原因').fill('想换成朱红的');
  // An exchange moves no money, so the form has no amount to fill in.
  await expect(top(page).getByLabel('退款金额')).toBeHidden();
  await tap(page, '提交');
  await isAt(page, DETAIL);
  await waitForState(page, '待寄回商品');
  await choose(page, '快递公司', '四季物流');
  await top(page).getByLabel('快递单号').fill('SJ-30571');
  await tap(page, '提交');
  await waitForState(page, '换货成功');
  await expect(top(page).getByRole('button', { name: '物流' })).toHaveCount(2);
  await expect(top(page)).not.toContainText('金额');
  // One refund and one exchange make two. Had the repeated submission created its own request,
  // there would be three.
  expect((await mall('order/list', { status: 5, page: 1 })).list).toHaveLength(2);

  // The other piece can be returned as well, and its parcel is tracked from the order.
  await page.goBack();
  await entry.click();
  // The finished exchange stays reachable through the link to the last request.
  await top(page).getByRole('button', { name: '上次申请' }).click();
  await expect(top(page).getByRole('heading', { name: '换货成功' })).toBeVisible();
});

/** The demo resident's first refund request in this state: the simulated shop leaves them alone. */
async function findSeed(page: Page, state: string) {
  mall = mallAs(page, (await logIn(page, people.resident)).uuid);
  // Asks for up to 50 requests at once, because the wanted state may be far down the list. If no
  // request has it, reading found.id throws and the test stops here.
  const { list } = await mall('order/list', { status: 5, page: 1, size: 50 });
  const found = list.find(({ status_text }: { status_text: string }) => status_text === state);
  // The request and the order line have different ids: the detail page takes the first, the pages
  // that start a new request take the second.
  return { id: found.id as number, line: found.detail[0].id as number };
}

test('a withdrawn refund can be requested again', async ({ page }) => {
  const { id, line } = await findSeed(page, '待商家审核');
  await openAs(page, people.resident, `${DETAIL}?id=${id}`);
  await tap(page, '撤销申请');
  await page.getByRole('alertdialog').getByRole('button', { name: '撤销申请' }).click();
  await expect(top(page).getByRole('heading', { name: '已撤销' })).toBeVisible();
  // Some servers still answer the withdrawn request.
  await page.route(/order(%2F|\/)apply_refund(&|$)/, async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    // Puts the withdrawn request into the real answer, together with the permission to request
    // again. The form must open in spite of the old request.
    Object.assign(json.data.detail, { refund: { id, status_text: '已撤销' }, is_show_apply_refund: true });
    await route.fulfill({ response, json });
  });
  await open(page, `pages/order/refund/refund?id=${line}&type=1`);
  await choose(page, '退款原因', '其他');
  await top(page).getByLabel('退款金额').fill('1');
  await tap(page, '提交');
  await expect(top(page)).toContainText('退款原因：其他');
  // A request with the reason 其他 and without a remark is refused by the simulated shop, which
  // gives the test a definite end.
  await waitForState(page, '商家已拒绝');
});

test('a whole order is cancelled before it is shipped, with a reason', async ({ page }) => {
  // An order that is picked up isn't shipped.
  const id = await buy(page, 'balance', [oranges], { send_type: 'offline' });
  // Read after paying, so that the difference at the end is the refund alone.
  const before = Number(await balance());
  await open(page, `pages/order/order-detail/order-detail?id=${id}`);
  await tap(page, '申请退款');
  await tap(page, '提交');
  await fault(page, '请选择退款原因');
  await choose(page, '退款原因', '其他');
  await tap(page, '提交');
  // The shop may have answered before this check runs, so either state is accepted here. The next
  // line then waits for the refusal.
  await expect(top(page).getByText(/待商家审核|商家已拒绝上次的申请/)).toBeVisible();
  await comesLater(page, '商家已拒绝上次的申请');

  // The refusal leaves the form usable. The same reason with a remark is accepted this time, and
  // the order is closed.
  await choose(page, '退款原因', '其他');
  await top(page).getByLabel('备注信息').fill('家里已经有了');
  await tap(page, '提交');
  await waitForState(page, '已关闭');
  await expect(top(page).getByRole('button', { name: /提交|撤销申请/ })).toHaveCount(0);
  // Sums of decimal fractions aren't exact in floating point, so the comparison allows a tiny
  // difference. The whole price of 29.90 comes back.
  expect(Number(await balance())).toBeCloseTo(before + 29.9);
});

test("users can't request refunds for other users' orders, or see their requests", async ({ page }) => {
  const { id, line } = await findSeed(page, '商家已拒绝');
  // The ids were found as the resident, and from here the page belongs to a new user who owns no
  // order.
  await openAs(page, await register(page));
  for (const route of [
    `${DETAIL}?id=${id}`,
    `pages/order/refund/select-refund-type?id=${line}`,
    `pages/order/refund/refund?id=${line}&type=3`,
    'pages/order/refund/order-refund?id=1',
  ]) {
    await open(page, route);
    await expect(top(page).getByRole('alert')).toContainText('不存在');
  }
});
