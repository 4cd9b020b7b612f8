/*
 * Plays a buyer against an office over the same order, each in a browser context of their own.
 * `buyOranges` creates the order by requests, and hands back what the tests need to pay for it or
 * to act as its buyer later. Several steps let one side act while a popup is open on the other, to
 * check that the office can't decide on an outdated state. The last test checks that one shop
 * can't reach the orders of another.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  isAt,
  mallAs,
  openAs,
  openOfficeAs,
  orderGoods,
  people,
  register,
  saveAddress,
  toast,
  top,
} from '../app';

const DETAIL = 'pages/order/order-detail/order-detail';

/** Registers a user who has ordered oranges and hasn't paid yet. The simulated office leaves this order alone. */
async function buyOranges(page: Page, { mch_id, ...goods } = { mch_id: 0, id: 12, goods_attr_id: 41 }) {
  const phone = await register(page);
  // This has to come before the order is placed, or the simulated office could handle it before
  // the test does.
  await page.request.post('/local/office', { form: { phone } });
  const { uuid } = await openAs(page, phone, 'pages/mall-index/mall-index');
  const mall = mallAs(page, uuid);
  await saveAddress(page, uuid);
  // The shop's id is passed beside the list of goods, not within it, which is why it is split off
  // from the parameter.
  const payment = await orderGoods(mall, [goods], { mch_id });
  const pay = async (id: number) => {
    // The way of paying is set to the balance before the payment itself is made.
    await mall('workshop/payment', { road: 'balance' });
    await mall('payment/pay_buy_balance', { id, pay_password: '' });
  };
  // The user is new, so the first order in the list is the one just placed.
  const [order] = (await mall('order/list', { status: 0, page: 1 })).list;
  return { mall, pay, payment, order: order as { id: number; order_no: string } };
}

/**
 * Orders are told apart by their number, as buyers and goods look the same in all of these tests.
 */
const card = (page: Page, no: string) => top(page).locator('article').filter({ hasText: no });
const tap = (page: Page, no: string, action: string) =>
  card(page, no).getByRole('button', { name: action, exact: true }).click();
const popup = (page: Page, name: string) => page.getByRole('dialog', { name });

test('an office finds an order, lowers its price, adds a remark and cancels it', async ({
  page,
  browser,
}) => {
  const { order, mall, pay, payment } = await buyOranges(page);
  const { order_no: no, id } = order;
  const office = await (await browser.newContext()).newPage();
  await openAs(office, people.admin, 'pages/app_admin/order/order');

  await top(office).getByRole('button', { name: '搜索' }).click();
  await top(office).getByRole('searchbox').fill(no);
  await top(office).getByRole('searchbox').press('Enter');
  await expect(card(office, no)).toContainText('周小满 13900001357');
  await expect(card(office, no)).toContainText('待付款');

  await tap(office, no, '修改价格');
  await popup(office, '修改价格').getByLabel('商品总价').fill('');
  await popup(office, '修改价格').getByRole('button', { name: '确定' }).click();
  await expect(popup(office, '修改价格').getByRole('alert')).toHaveText('请填写商品总价');
  await popup(office, '修改价格').getByLabel('商品总价').fill('20.5');
  await popup(office, '修改价格').getByLabel('运费').fill('2');
  // The popup adds up the new price and the postage: 20.5 + 2 = 22.50.
  await expect(popup(office, '修改价格')).toContainText('22.50');
  await popup(office, '修改价格').getByRole('button', { name: '确定' }).click();
  await expect(card(office, no)).toContainText(/22\.50\s*\(含运费￥2\.00\)/);

  // A payment that was opened for the old price is refused.
  await expect(pay(payment)).rejects.toThrow('订单金额有变动，请重新付款');
  expect((await mall('order/detail', { id })).detail.is_pay).toBe(0);
  // Asks for the payment again, which gives one for the new total, and this one is accepted.
  await pay((await mall('order/list_pay_data', { id })).id);
  await page.goto(`/#/${DETAIL}?id=${id}`);
  await expect(top(page)).toContainText('合计: ¥22.50');

  await office.goBack();
  // The order has been paid meanwhile, so it is now among those waiting to be shipped.
  await top(office).getByRole('tab', { name: '待发货' }).click();
  await expect(card(office, no).getByRole('button', { name: '发货' })).toBeVisible();
  await tap(office, no, '备注');
  await popup(office, '备注').getByRole('textbox').fill('晚上七点后在家');
  await popup(office, '备注').getByRole('button', { name: '确定' }).click();
  await expect(card(office, no)).toContainText('商家备注 晚上七点后在家');

  await card(office, no).getByText('合计').click();
  await isAt(office, 'pages/app_admin/order-detail/order-detail');
  await expect(top(office)).toContainText('商家备注 晚上七点后在家');
  await top(office).getByRole('button', { name: '更多' }).click();
  await top(office).getByRole('button', { name: '取消订单' }).click();
  await popup(office, '取消订单').getByRole('textbox').fill('橘子不够新鲜');
  await popup(office, '取消订单').getByRole('button', { name: '取消订单' }).click();
  await expect(top(office)).toContainText('已取消');
  await office.goBack();
  // The list is still on 待发货, where a cancelled order no longer belongs.
  await expect(card(office, no)).toBeHidden();

  await page.reload();
  // The buyer reads the reason for the cancellation, but not the remark, which is for the office.
  await expect(top(page)).toContainText('商家留言：橘子不够新鲜');
  await expect(top(page)).not.toContainText('七点');
});

test('a buyer can withdraw a cancellation request, and reads why the shop refuses one', async ({
  page,
  browser,
}) => {
  const { order, mall, pay, payment } = await buyOranges(page);
  const office = await (await browser.newContext()).newPage();
  await openAs(office, people.admin, 'pages/app_admin/order/order');
  // The price of a paid order can't change.
  await tap(office, order.order_no, '修改价格');
  // The buyer pays while the popup is open. Confirming it then only closes it, and the order goes
  // on as paid.
  await pay(payment);
  await popup(office, '修改价格').getByRole('button', { name: '确定' }).click();
  await expect(popup(office, '修改价格')).toBeHidden();

  const callOff = () => mall('order/order_refund', { id: order.id, cause: '不想要了' });
  await callOff();
  // The request was made outside this page, so the list has to be loaded again to offer an answer
  // to it.
  await office.reload();
  await tap(office, order.order_no, '同意取消');
  // The buyer withdraws while the office is about to agree. The late agreement must not cancel the
  // order, which goes back to 待发货.
  await mall('order/order_refund_cancel', { id: order.id });
  await popup(office, '同意取消').getByRole('button', { name: '同意取消' }).click();
  await expect(popup(office, '同意取消')).toBeHidden();
  await expect(card(office, order.order_no)).toContainText('待发货');
  await callOff();
  await top(office).getByRole('tab', { name: '更多状态' }).click();
  await popup(office, '更多状态').getByRole('button', { name: '待退款' }).click();
  await tap(office, order.order_no, '拒绝取消');
  await expect(popup(office, '拒绝取消')).toContainText('不想要了');
  await popup(office, '拒绝取消').getByRole('textbox').fill('已经装车');
  await popup(office, '拒绝取消').getByRole('button', { name: '拒绝取消' }).click();
  // A refused request no longer waits for a refund, so the card leaves this filter. For the buyer
  // the order is back at 待发货, with the reason.
  await expect(card(office, order.order_no)).toBeHidden();
  await page.goto(`/#/${DETAIL}?id=${order.id}`);
  await expect(top(page)).toContainText('商家留言：已经装车');
  await expect(top(page)).toContainText('待发货');
});

test('a merchant can only manage the orders of their own shop', async ({ page, browser }) => {
  // One order is for the merchant's shop, number 3, and the other, with the default goods, isn't.
  const { order } = await buyOranges(page, { mch_id: 3, id: 166, goods_attr_id: 323 });
  const other = await buyOranges(await (await browser.newContext()).newPage());
  const office = await (await browser.newContext()).newPage();
  await openOfficeAs(office, people.merchant);
  await top(office).getByRole('button', { name: '处理订单' }).click();
  await expect(top(office).getByRole('tab', { name: '待发货' })).toHaveAttribute('aria-selected', 'true');
  // The page opens on the orders to be shipped, and this one is unpaid, so it shows up under 全部.
  await top(office).getByRole('tab', { name: '全部' }).click();
  await expect(card(office, order.order_no)).toContainText('待付款');
  await tap(office, order.order_no, '取消订单');
  await popup(office, '取消订单').getByRole('button', { name: '取消订单' }).click();
  // A cancellation without a reason is refused, and the popup stays open for it to be filled in.
  await toast(office, '请填写取消原因，买家会看到');
  await expect(popup(office, '取消订单')).toContainText('周小满 带叶蜜橘');
  await popup(office, '取消订单').getByRole('textbox').fill('今天没有货');
  await popup(office, '取消订单').getByRole('button', { name: '取消订单' }).click();
  await expect(card(office, order.order_no)).toContainText('已关闭');
  await expect(card(office, other.order.order_no)).toBeHidden();
  // The address names the merchant's own shop but an order of another. The page has to treat it as
  // one that doesn't exist.
  await office.goto(`/#/plugins/mch/mch/order-detail/order-detail?mch_id=3&id=${other.order.id}`);
  await expect(top(office).getByRole('alert')).toContainText('订单不存在');
});
