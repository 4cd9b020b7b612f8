/*
 * Plays recyclers from their application to the payment of a pickup, often with a resident or a
 * second recycler acting at the same time. `newPerson` gives each of them a browser context and an
 * `ask` bound to their token, and `newRecycler` builds on it. Pages are tapped for the steps under
 * test, while `ask` prepares data or changes a pickup behind an open page. Several tests hold
 * back, lose or alter answers, so those routes must be set before the tap that sends the request.
 * Money is checked to the cent through `balance`.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import {
  answered,
  button,
  fault,
  isAt,
  lostPayment,
  mallAs,
  newPhone,
  onlyFirst,
  open,
  openAs,
  paidElsewhere,
  paidUnheard,
  payBy,
  register,
  settled,
  toast,
  toFront,
  top,
} from '../app';
import { inFull } from '../inFull';

const pages = 'pages/recycler-about';
const idNumber = '11010119860512003X';

/**
 * Takes the first match, as several buttons may share a name or match the pattern.
 */
const tap = (page: Page, name: string | RegExp) => button(page, name).first().click();
/**
 * The address tells the cards apart, which is why each pickup gets a different one. `:visible`
 * leaves out hidden articles.
 */
const card = (page: Page, address: string) =>
  top(page).locator('article:visible').filter({ hasText: address });

/**
 * Returns the whole JSON answer, so callers pick `data` themselves where the server wraps its
 * answer in it.
 */
async function ask(page: Page, token: string, path: string, data: object = {}) {
  return (await page.request.post(path, { headers: { token }, data: inFull(path, data) })).json();
}

/** Registers a user in a browser of their own. */
async function newPerson(browser: Browser, route?: string) {
  const page = await (await browser.newContext()).newPage();
  const { uuid: token, phone } = await openAs(page, await register(page), route);
  return { page, token, phone, ask: (path: string, data?: object) => ask(page, token, path, data) };
}
type Person = Awaited<ReturnType<typeof newPerson>>;

/**
 * Being a recycler takes more than applying: the code must reach 1, so the status is polled until
 * then. Pages for recyclers opened earlier could still meet an applicant.
 */
async function newRecycler(browser: Browser) {
  const person = await newPerson(browser, 'pages/result/index/index');
  await person.ask('/wx/recovery', { username: '陈大勇', phone: person.phone, identity: idNumber });
  const code = async () => (await person.ask('/wx/recoveryUser')).data.recoveryCode;
  await expect.poll(code).toBe(1);
  return person;
}

/** Pickups are booked for tomorrow, as today's times may be over. */
const tomorrow = new Date(Date.now() + 86_400_000).toISOString().slice(0, 10);

async function book(resident: Person, change: object = {}) {
  // The last 8 digits of a new phone number make the address distinct, so `card` finds this pickup
  // among those of other tests.
  const detailed = `滨江花园${newPhone().slice(-8)}室`;
  const item = { name: '旧报纸', section: '5-10kg', weight: '10', price: '9', images: '' };
  // `change` comes last and so can override a default or add fields, such as `regular` for a
  // periodic pickup.
  const { data } = await resident.ask('/recycleOrder/addOrder', {
    receiverContact: '林晓梅',
    receiverMobile: '13800006021',
    receiverAddress: '滨江花园',
    detailed,
    longitude: '116.397',
    latitude: '39.909',
    remark: '到了请按门铃',
    recycleOrderitmEntities: [item],
    recycleImgEntities: [],
    subscribeTime: `${tomorrow} 10:00`,
    subscribeendTime: `${tomorrow} 12:00`,
    ...change,
  });
  return { id: data.id as number, detailed };
}

/**
 * This endpoint answers the bare number, without a `data` field around it.
 */
const balance = ({ ask }: Person) => ask('/wxPay/balance');

async function pay({ page }: Person, amount: string) {
  // The payment dialog must already be open; this helper doesn't open it.
  const popup = page.getByRole('dialog', { name: '支付环保金' }).filter({ visible: true });
  await popup.getByLabel('支付金额').fill(amount);
  // `exact` is needed because 支付 is also a part of longer button names.
  await popup.getByRole('button', { name: '支付', exact: true }).click();
}

/**
 * Stops at the payment page, before anything is confirmed, so that the caller can first arrange
 * how the answer gets lost.
 */
async function buyFund(page: Page) {
  await open(page, `${pages}/voucher-center/voucher-center`);
  await tap(page, '30环保金 30元');
  await tap(page, '充值');
}

test('a resident books a pickup, and the recycler recharges and pays exactly the amount', async ({
  browser,
}) => {
  const [resident, recycler] = await Promise.all([newPerson(browser), newRecycler(browser)]);
  const home = { userName: '林晓梅', phone: '13800006021', address: '滨江花园', detailed: newPhone() };
  await resident.ask('/recycle/addAddress', { ...home, longitude: '116.397', latitude: '39.909' });
  // The new address is read back because the next request needs its id.
  const [{ id: address }] = (await resident.ask('/recycle/address')).data;
  await resident.ask('/recycle/tolerant', { id: address });

  await open(resident.page, 'pages/recycled-goods/add-goods/add-goods');
  await tap(resident.page, '外套');
  await tap(resident.page, '5-10kg');
  await tap(resident.page, '立即回收');
  await tap(resident.page, /预约时间/);
  await resident.page.getByRole('button', { name: '明天' }).click();
  await resident.page.getByRole('button', { name: '关闭' }).filter({ visible: true }).click();
  await tap(resident.page, '提交订单');
  await expect(top(resident.page).getByText('下单成功')).toBeVisible();
  await open(resident.page, 'pages/user-recycling-func/recycle-order/recycle-order');
  await tap(resident.page, /衣物/);

  const { page } = recycler;
  await open(page, `${pages}/recycle-index/recycle-index`);
  const pickup = card(page, home.detailed);
  // Checks time, distance, kind of goods and price in the order in which the card shows them.
  await expect(pickup).toContainText(/预约时间.*\dk?m.*衣物（外套）\(5-10kg\).*6\.00元/);
  await pickup.getByRole('button', { name: '立即接单' }).click();
  await expect(top(page)).toContainText(`接单成功林晓梅 ${home.detailed}`);
  await tap(page, '去查看');
  await expect(top(page).getByRole('heading', { name: '回收中' })).toBeVisible();
  await expect(top(page).getByText('林晓梅：138****6021')).toBeVisible();

  await tap(page, '完成订单');
  await expect(page.getByRole('dialog', { name: '支付环保金' })).toContainText(home.detailed);
  // Three decimals are refused by the form itself. 30.55 is a proper amount, but the recycler has
  // 0, so that payment fails and must leave both balances at 0.
  await pay(recycler, '30.555');
  await fault(page, '请输入正确的金额');
  await pay(recycler, '30.55');
  await expect(top(page).getByText('支付失败')).toBeVisible();
  expect([await balance(resident), await balance(recycler)]).toEqual([0, 0]);

  await tap(page, '前往充值');
  await tap(page, '充值');
  // No amount is chosen yet, so the recharge must not start.
  await toast(page, '请选择充值金额');
  await tap(page, '50环保金 50元');
  // Some servers also answer payments that were never paid.
  let unpaid = 0;
  await page.route(/getPayRecord/, async (route) => {
    const response = await route.fetch();
    // Adds a record of 50, the same amount as the recharge, but without a payment time. Each
    // answer gets a new `orderId`, so it always looks like a recent payment, and the page must
    // still report failure.
    const { data, ...rest } = await response.json();
    const more = { orderId: `${++unpaid}`, money: 50, payTime: null };
    await route.fulfill({ response, json: { ...rest, data: [...data, more] } });
  });
  await tap(page, '充值');
  await page.getByRole('button', { name: '付款失败' }).click();
  await expect(top(page).getByText('充值失败')).toBeVisible();
  // From here on the server's real answers count again.
  await page.unroute(/getPayRecord/);
  await tap(page, '返回重试');
  // If a link leads the user away, no page of the payment follows.
  await tap(page, '充值');
  await expect(page.getByRole('button', { name: '确认付款' })).toBeVisible();
  await page.evaluate(() => void (location.hash = '#/pages/about/index/index'));
  await isAt(page, 'pages/about/index/index');
  // The first check could pass before the payment has ended. Waiting here and checking again would
  // reveal a late jump to a result page.
  await answered(page);
  await isAt(page, 'pages/about/index/index');
  await page.goBack();
  await top(page).getByRole('radio', { name: '支付宝' }).click();
  await tap(page, '充值');
  await page.getByRole('button', { name: '确认付款' }).click();
  await expect(top(page).getByText('充值成功')).toBeVisible();

  await tap(page, '返回订单');
  await tap(page, '完成订单');
  await expect(top(page).getByRole('radio', { name: '环保金： 50' })).toBeVisible();
  await pay(recycler, '30.55');
  await expect(top(page).getByText('支付成功')).toBeVisible();
  // The recharge of 50 less the payment of 30.55 leaves 19.45, and the resident has exactly the
  // 30.55.
  expect([await balance(resident), await balance(recycler)]).toEqual([30.55, 19.45]);

  await open(resident.page, 'pages/user-recycling-func/protection-fund/protection-fund');
  await expect(top(resident.page).getByText('¥30.55')).toBeVisible();
  await tap(resident.page, '返回');
  await expect(top(resident.page).getByRole('heading', { name: '已回收' })).toBeVisible();

  await open(page, `${pages}/recycle-my/recycle-my`);
  // The same figures again: one pickup taken, one this month, 30.55 spent today and 19.45 left.
  await expect(top(page)).toContainText(/1接单数.*1本月订单30\.55今日支出19\.45环保金/);
  await tap(page, '收支明细');
  await expect(top(page).getByText('暂无记录')).toBeVisible();
  await top(page).getByRole('tab', { name: '充值' }).click();
  // The locator must match a single article, so the failed and the abandoned recharge may not be
  // listed beside the successful one.
  await expect(top(page).locator('article')).toContainText(/充值成功¥50\.00充值单号/);

  // The phone may close the app during a payment.
  await buyFund(page);
  // Begun before the tap and awaited after it, so the payment can't slip through unnoticed. The
  // reload then stands for the app being closed.
  const paid = paidElsewhere(page);
  await page.getByRole('button', { name: '确认付款' }).click();
  await paid;
  await page.reload();
  await expect(lostPayment(page)).toContainText('¥30.00：已到账');
  await lostPayment(page).getByRole('button', { name: '查看' }).click();
  await expect(top(page)).toContainText('充值成功环保金已到账');
  // 19.45 was left, and the recharge of 30 makes it 49.45.
  expect(await balance(recycler)).toBe(49.45);
});

test('a recharge of the eco-fund that is confirmed late is only paid once', async ({ browser }) => {
  const recycler = await newRecycler(browser);
  const { page } = recycler;
  await buyFund(page);
  // The promise yields a function that lets the news of the payment arrive. It is called much
  // later, so the pages in between have to cope with an unknown result.
  const paid = paidUnheard(page);
  await page.getByRole('button', { name: '确认付款' }).click();
  const arrive = await paid;
  await expect(top(page)).toContainText('充值成功到账后会通知您');
  // A second purchase while the first is open must ask before it takes money again.
  await buyFund(page);
  await expect(lostPayment(page)).toContainText('¥30.00：结果确认中，可能已经付过。仍要付款吗？');
  await page.getByRole('button', { name: '再想想' }).click();
  await toast(page, '支付取消');
  await page.goBack();
  await expect(top(page)).toContainText('到账后会通知您');
  // The result of another payment doesn't answer this question.
  await page.unrouteAll();
  const { id } = await mallAs(page, recycler.token)('workshop/payment', { road: 'alipay' });
  // Not awaited yet: the call ends only after `payBy` has dealt with the payment page. The id is
  // passed as an argument because the function runs in the browser and can't see the test's
  // variables.
  const other = page.evaluate((id) => window.vorn.pay(id), id as number);
  await payBy(page, '支付宝');
  await other;
  await expect(top(page)).toContainText('到账后会通知您');
  const stack = page.locator('section[data-route]');
  // Counts the pages that are kept open, to compare once the result has been looked at.
  const before = await stack.count();
  await arrive();
  await toFront(page);
  await expect(lostPayment(page)).toContainText('¥30.00：已到账');
  await lostPayment(page).getByRole('button', { name: '查看' }).click();
  await expect(top(page)).toContainText('环保金已到账');
  // The previous page comes back, not a new one.
  await expect(stack).toHaveCount(before);
  await tap(page, '返回钱包');
  await isAt(page, /recycle-my/);
  // One recharge of 30 although the purchase was begun twice: the second was cancelled.
  await expect(top(page)).toContainText('30.00环保金');
});

test('a pickup that was paid or taken on another phone shows its current state', async ({ browser }) => {
  const [resident, recycler, other] = await Promise.all([
    newPerson(browser),
    newRecycler(browser),
    newRecycler(browser),
  ]);
  const { page } = recycler;
  const [mine, lost] = [await book(resident), await book(resident)];
  await open(page, `${pages}/recycle-index/recycle-index`);
  await expect(card(page, lost.detailed)).toBeVisible();
  // The list on the first recycler's page is already drawn, so it still offers this pickup.
  await other.ask('/recycleOrder/upateOrder', { id: lost.id, orderStatus: 2 });
  // A double tap must not take the next pickup, which has moved up.
  const taken: unknown[] = [];
  // Notes the id of each take that the page sends, which later proves that the second touch sent
  // none.
  page.on('request', (sent) => sent.url().includes('upateOrder') && taken.push(sent.postDataJSON().id));
  const take = card(page, lost.detailed).getByRole('button', { name: '立即接单' });
  await take.scrollIntoViewIfNeeded();
  // The touches go to fixed coordinates, so the button must have stopped moving before it is
  // measured.
  await settled(page);
  const { x, y, width, height } = (await take.boundingBox())!;
  // Touches the same spot both times, whatever lies there by then. A click through a locator would
  // follow the button instead.
  const touch = () => page.touchscreen.tap(x + width / 2, y + height / 2);
  await touch();
  await expect(card(page, lost.detailed)).toContainText('订单已被接单');
  await touch();
  await answered(page);
  await expect(take).toHaveCount(0);
  // A single id: the second touch neither repeated the take nor hit the pickup `mine`.
  expect(taken).toEqual([lost.id]);
  await isAt(page, `${pages}/recycle-index/recycle-index`);
  // Leaving the hall and coming back refreshes the list, and the lost pickup disappears.
  await tap(page, '我的');
  await tap(page, '首页');
  await expect(card(page, mine.detailed)).toBeVisible();
  await expect(card(page, lost.detailed)).toHaveCount(0);

  // The recycler has the pickup, although the answer was lost.
  const unheard = await book(resident);
  await open(page, `${pages}/recycle-index/recycle-index`);
  // The request reaches the server and takes effect, but the page sees a network error. It must
  // find out the true state and lead to the pickup.
  await onlyFirst(page, '**/recycleOrder/upateOrder', async (route) => {
    await route.fetch();
    await route.abort();
  });
  await card(page, unheard.detailed).getByRole('button', { name: '立即接单' }).click();
  await isAt(page, `${pages}/order-detail/order-detail`);
  await expect(top(page).getByRole('heading', { name: '回收中' })).toBeVisible();
  await page.getByRole('button', { name: '刷新页面' }).click();
  await toast(page, '刚才的操作可能已成功，请确认后再试');
  // After the warning the page is usable again, with the pickup in the recycler's hands.
  await expect(button(page, '完成订单')).toBeVisible();
  await page.goBack();
  await isAt(page, `${pages}/recycle-index/recycle-index`);

  const ended = await book(resident);
  await open(page, `${pages}/order-detail/order-detail?type=2&id=${ended.id}`);
  await expect(top(page).getByText(ended.detailed)).toBeVisible();
  // Cancelled by the resident while the recycler is looking at it, so the tap that follows comes
  // too late.
  await resident.ask('/recycleOrder/upateOrder', { id: ended.id, orderStatus: '3' });
  await tap(page, '立即接单');
  await expect(top(page).getByText('订单已取消')).toBeVisible();
  await tap(page, '返回接单大厅');
  await isAt(page, `${pages}/recycle-index/recycle-index`);

  await recycler.ask('/recycleOrder/upateOrder', { id: mine.id, orderStatus: 2 });
  // With `confirmOrder=true` the payment dialog opens without a tap on 完成订单, so `pay` can follow
  // directly.
  await open(page, `${pages}/order-detail/order-detail?type=1&id=${mine.id}&confirmOrder=true`);
  await expect(top(page).getByRole('heading', { name: '回收中' })).toBeVisible();
  await recycler.ask('/recycleOrder/upateOrder', { id: mine.id, payMoney: '0' });
  // The pickup is now paid on the server, while the dialog still asks for it. Paying again must
  // end in 支付成功, not in an error. The amount 0 is allowed too.
  await recycler.ask('/recycleOrder/payMoneyOrder', { id: mine.id });
  await pay(recycler, '0');
  await expect(top(page).getByText('支付成功')).toBeVisible();
});

test("a pickup that a recycler gives back is offered to others, and stays on the recycler's own list", async ({
  browser,
}) => {
  const [resident, recycler] = await Promise.all([newPerson(browser), newRecycler(browser)]);
  const { page } = recycler;
  const { id, detailed } = await book(resident, { regular: 1, subscribeend: '7' });
  await recycler.ask('/recycleOrder/upateOrder', { id, orderStatus: 2 });

  await open(page, `${pages}/order-list/order-list`);
  await tap(page, new RegExp(detailed));
  await expect(top(page).getByText('定期回收7天')).toBeVisible();
  await tap(page, '取消订单');
  // The question names the resident and the address, so the recycler can see which pickup is
  // meant.
  await expect(page.getByRole('alertdialog')).toContainText(`林晓梅 ${detailed}是否取消订单？`);
  await page.getByRole('alertdialog').getByRole('button', { name: '取消订单' }).click();
  await expect(top(page).getByRole('button', { name: '取消订单' })).toBeHidden();

  await tap(page, '返回');
  await top(page).getByRole('tab', { name: '回收中' }).click();
  // Given back, it no longer counts as being collected; it moves to 已取消 on this recycler's list.
  await expect(top(page).getByText('暂无更多订单数据')).toBeVisible();
  await top(page).getByRole('tab', { name: '已取消' }).click();
  await expect(card(page, detailed)).toContainText('已取消');
  // For the hall the same pickup is open again. `type=2` shows it as an offer, with the button to
  // take it.
  await open(page, `${pages}/order-detail/order-detail?type=2&id=${id}`);
  await expect(top(page).getByRole('button', { name: '立即接单' })).toBeVisible();
});

test('a resident applies to become a recycler', async ({ browser }) => {
  const applicant = await newPerson(browser, 'pages/user-recycling-func/recycler-apply/recycler-apply');
  const { page } = applicant;
  // An empty form must be stopped at its first field.
  await tap(page, '申请');
  await fault(page, '请输入姓名');
  await page.getByLabel('姓名').fill('陈大勇');
  await page.getByLabel('手机号').fill(applicant.phone);
  await page.getByLabel('身份证').fill(idNumber);
  await top(page)
    .getByRole('button', { name: /所在地区/ })
    .click();
  const sheet = page.getByRole('dialog', { name: '所在地区' });
  await sheet.getByRole('option', { name: '河北省' }).click();
  await sheet.getByRole('option', { name: '唐山市' }).click();
  await sheet.getByRole('button', { name: '确定' }).click();
  // Only province and city were tapped; the district 路南区 is filled in by the sheet.
  await expect(top(page).getByRole('button', { name: /所在地区/ })).toContainText('河北省 唐山市 路南区');
  await tap(page, '申请');
  await expect(top(page).getByText('申请成功平台将在1-3个工作日联系您')).toBeVisible();
  const record = { name: '陈大勇', phone: applicant.phone, identity: idNumber };
  // `toMatchObject` compares just these three fields and ignores whatever else the server stores.
  expect((await applicant.ask('/wx/recoveryUser')).data).toMatchObject(record);
});

test('a refused applicant sees the reason once the form has loaded, even on a slow network', async ({
  page,
}) => {
  await openAs(page, await register(page), 'pages/my/my');
  // Code 3 stands for a refusal, where `newRecycler` waits for 1.
  await page.route('**/wx/recoveryUser', (route) =>
    route.fulfill({ json: { code: 200, data: { recoveryCode: 3, name: '陈大勇' } } }),
  );
  // Holds the form's script back for 3 seconds, so the refusal can be known long before the form
  // exists. The message must still appear once the form is there.
  await page.route('**/assets/recycler-apply-*.js', (route) => setTimeout(() => void route.continue(), 3000));
  await tap(page, '回收员');
  await isAt(page, 'pages/user-recycling-func/recycler-apply/recycler-apply');
  await toast(page, '申请已拒绝，请重新申请');
});
