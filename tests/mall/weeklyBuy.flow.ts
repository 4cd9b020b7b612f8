/*
 * Buys flowers and nuts that are delivered in several periods, and follows the orders through
 * changed dates, postponement, delivery and refund. Most steps start with buyer, which gives a new
 * user an address and money, and returns mall for direct requests and money for the current
 * balance. chooseFlowers leads to the checkout, and buyFlowers adds the payment and returns the
 * order's id. Deliveries are triggered by posts to /local/period, outside the page.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  answered,
  isAt,
  mallAs,
  onlyFirst,
  open,
  openAs,
  payBy,
  payOutside,
  people,
  register,
  saveAddress,
  tap,
  top,
} from '../app';

/** Registers a user with an address and 200 yuan. */
async function buyer(page: Page) {
  const { uuid } = await openAs(page, await register(page), 'plugins/weekly_buy/index/index');
  const mall = mallAs(page, uuid);
  await saveAddress(page, uuid, {
    type: 1,
    location: '和平路',
    longitude: 116.4,
    latitude: 39.91,
    detail: '36号',
  });
  // The recharge only creates a payment; payOutside has to settle it before the balance can pay
  // for flowers.
  const { pay_id } = await mall('recharge/balance_recharge', { id: 0, pay_price: '200' });
  await payOutside(page, mall, pay_id);
  // Asks the server on every call, so that balances before and after an order can be compared.
  const money = async () => Number((await mall('user/user_info')).balance);
  return { mall, money };
}

/** Chooses flowers for four weeks, and opens the checkout. */
async function chooseFlowers(page: Page) {
  const flowers = top(page).getByRole('article').filter({ hasText: '每周鲜花' });
  await flowers.getByRole('button', { name: '购买' }).click();
  await tap(page, '立即购买');
  const picker = page.getByRole('dialog', { name: '选择规格' });
  // As long as nothing is chosen, the sum is zero.
  await expect(picker).toContainText('小计：¥0.00');
  await picker.getByRole('button', { name: '混搭花束', exact: true }).click();
  await picker.getByRole('button', { name: '8期', exact: true }).click();
  // The price of one delivery depends on their number: eight cost 29.90 each, which makes 239.20,
  // and four cost 32.00 each, which makes 128.00.
  await expect(picker).toContainText('小计：¥239.20');
  await picker.getByRole('button', { name: '4期', exact: true }).click();
  await picker.getByRole('button', { name: '周五', exact: true }).click();
  await expect(picker).toContainText('¥32.00× 4期');
  await expect(picker).toContainText('小计：¥128.00');
  await picker.getByRole('button', { name: '立即购买' }).click();
  await expect(top(page)).toContainText('¥32.00 x 4期');
  await expect(top(page).locator('footer .sum')).toContainText('128.00');
}

/** Buys the flowers, and answers the order. */
async function buyFlowers(page: Page, { mall }: Awaited<ReturnType<typeof buyer>>, way = '快递') {
  await chooseFlowers(page);
  await tap(page, way);
  await tap(page, '提交订单');
  await payBy(page, '账户余额');
  await expect(top(page).getByText('订单提交成功')).toBeVisible();
  // The first order in the list is the one just placed, because the buyer was registered for this
  // test and has no other.
  return (await mall('order/list', { status: 0, page: 1 })).list[0].id as number;
}

for (const clock of ['right', 'slow'])
  test(`a checkout that was opened before midnight first says that the flowers come later, by a clock that is ${clock}`, async ({
    page,
  }) => {
    await buyer(page);
    // Puts a day that exists in no calendar into the first preview, so it can't equal the real
    // date by chance. Later previews pass unchanged and bring the real one.
    await onlyFirst(page, /weekly_buy(%2F|\/)order_preview/, async (route) => {
      const response = await route.fetch();
      await route.fulfill({ response, body: (await response.text()).replace(/\d+月\d+日起/, '2月30日起') });
    });
    await chooseFlowers(page);
    await expect(top(page)).toContainText('2月30日起');
    // The checkout is already open when the page's clock jumps ahead by 24 hours. In the slow case
    // the clock stays as it was, and the notice must appear all the same.
    if (clock === 'right')
      await page.evaluate(() => {
        // Keeps the original function; calling Date.now inside its own replacement would never
        // end.
        const now = Date.now;
        Date.now = () => now() + 24 * 3_600_000;
      });
    // The first attempt must stop at the notice and show the new date. The second one, with the
    // date seen, goes on to the payment.
    await tap(page, '提交订单');
    await expect(top(page).getByRole('alert')).toHaveText('配送时间有变动，请确认后再提交');
    await expect(top(page)).not.toContainText('2月30日起');
    await tap(page, '提交订单');
    await payBy(page, '账户余额');
    await expect(top(page).getByText('订单提交成功')).toBeVisible();
  });

test('flowers come for four weeks, one delivery is postponed, and the list has five entries', async ({
  page,
}) => {
  const me = await buyer(page);
  const before = await me.money();
  const order = await buyFlowers(page, me);
  const sendNext = () => page.request.post('/local/period', { data: { order } });

  await open(page, `pages/order/order-detail/order-detail?id=${order}&sign=weekly_buy`);
  await expect(top(page)).toContainText('每周一次，共4期');
  await tap(page, /^第2期/);
  // Postpones, takes it back and postpones again, so the delivery ends up postponed.
  for (const step of ['顺延', '取消顺延', '顺延']) await tap(page, step);
  await expect(top(page)).toContainText('已顺延');
  await page.goBack();
  // The postponed delivery keeps its entry and a new one is added: 4 + 1 = 5.
  await expect(top(page).getByRole('button', { name: /^第\d期/ })).toHaveCount(5);
  await expect(top(page)).toContainText('已顺延，可取消');

  await sendNext();
  await tap(page, /^第1期/);
  await expect(top(page)).toContainText('风铃快递');
  await tap(page, '确认收货');
  await expect(top(page)).toContainText('已收货');
  // One delivery was sent above and three follow here, which makes the four that were paid for.
  // They happen outside the page, hence the reload.
  for (let more = 3; more; more--) await sendNext();
  await page.reload();
  await tap(page, '更多期次');
  await page.getByRole('dialog').getByRole('button', { name: '第5期' }).click();
  await tap(page, '确认收货');
  await expect(top(page)).toContainText('已收货');
  await page.goBack();
  await expect(top(page).getByRole('heading', { name: '已完成' })).toBeVisible();
  // Four tracking numbers for five entries, as the postponed one was not sent.
  await expect(top(page).getByText('快递单号')).toHaveCount(4);
  // Four deliveries at 32.00 are 128: the postponement costs nothing. toBeCloseTo tolerates the
  // tiny errors of subtracting decimals.
  expect(before - (await me.money())).toBeCloseTo(128);
});

test('only riders of a delivery company are shown on a map', async ({ page }) => {
  const me = await buyer(page);
  const order = await buyFlowers(page, me, '同城配送');
  await page.request.post('/local/period', { data: { order } });
  const { detail } = await me.mall('order/detail', { id: order });
  const [first] = detail.plugin_data.extra.weekly_buy.express_list;
  let maps = 0;
  // Listens before the page is opened, so that early requests count, too. Number turns a match
  // into 1 and anything else into 0.
  page.on('request', (request) => (maps += Number(request.url().includes('city_map'))));
  await open(page, `plugins/weekly_buy/send/send?order_id=${order}&admin=0`);
  await expect(top(page).getByRole('button', { name: '确认收货' })).toBeVisible();
  await answered(page);
  // Holds in both directions: with send_type 1 there must be a map request, with another value
  // there must be none.
  expect(maps > 0).toBe(first.express.send_type === 1);
});

test('an order cancelled before its first delivery is refunded completely', async ({ page }) => {
  const me = await buyer(page);
  const before = await me.money();
  const order = await buyFlowers(page, me);
  await open(page, `pages/order/order-detail/order-detail?id=${order}&sign=weekly_buy`);
  await tap(page, '申请退款');
  await expect(page).toHaveURL(/order-refund/);
  await me.mall('order/order_refund', {
    id: order,
    cause: '不想要了',
    remark: '',
    mobile: '',
    pic_list: '[]',
  });
  // Asks for the balance repeatedly until the refund has arrived. It must equal the old balance
  // exactly.
  await expect.poll(me.money).toBe(before);
  await page.goBack();
  await expect(top(page).getByRole('button', { name: /^第1期/ })).toHaveText('第1期：已关闭');
  await expect(top(page)).not.toContainText('配送日期');
});

test('a day of the month is chosen on a page of its own, and stays chosen when the number changes', async ({
  page,
}) => {
  await openAs(page, people.resident, 'plugins/weekly_buy/index/index');
  await tap(page, /每日坚果大罐装/);
  await tap(page, '立即购买');
  const picker = page.getByRole('dialog', { name: '选择规格' });
  await picker.getByRole('button', { name: '立即购买' }).click();
  // Buying without a day is refused with this hint, and the picker stays open for the choice.
  await expect(page.getByRole('status').getByText('请选择配送日期')).toBeVisible();
  await picker.getByRole('button', { name: '选择配送日期' }).click();
  await tap(page, '31日');
  // The choice counts even if the user goes back before the page closes by itself.
  await page.goBack();
  await expect(picker.getByRole('button', { name: '31日' })).toBeVisible();
  // In a shorter month the first delivery can't fall on the 31st, so 30 and 28 are accepted as
  // well.
  await expect(picker).toContainText(/首次 \d+月(31|30|28)日/);
  const number = picker.getByRole('spinbutton');
  await number.fill('2');
  await picker.getByRole('button', { name: '立即购买' }).click();
  await isAt(page, 'pages/order-submit/order-submit');
  await page.goBack();
  await expect(picker).toBeHidden();
  await tap(page, '立即购买');
  // The locator is evaluated anew here, so it reads the reopened picker, not the field filled
  // before.
  await expect(number).toHaveValue('2');
  await expect(picker.getByRole('button', { name: '31日' })).toBeVisible();
});
