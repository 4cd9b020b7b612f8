/*
 * Browser tests take goods through the checkout to a payment, and check where the user lands, what
 * the mall has recorded and where the back button leads. All but the first begin with beginNew,
 * which registers a user and sets the uuid and mall that the later steps use. The function order
 * then opens the form and submit sends it. Routes drop, delay or rewrite single answers and are
 * set before the step that triggers the call. Counts of submissions and of cards in the order list
 * show whether one purchase led to one order.
 */
import { expect, test, type Page, type Request } from '@playwright/test';
import {
  button,
  choosePayment,
  loginByPassword,
  lostPayment,
  mallAs,
  onlyFirst,
  openAnew,
  openAs,
  orderGoods,
  paidUnheard,
  payBy,
  people,
  register,
  saveAddress,
  tapAnywhere,
  toast,
  toLogin,
  top,
  type Mall,
  type PayMethod,
} from '../app';
import type { OrderForm, SubmitMchEntry } from '@/resources/mall/orders/checkout';

/**
 * Both variables are set by openAsBuyer, so no test may use them earlier. Sharing them works
 * because a Playwright worker runs one test at a time.
 */
let uuid: string;
let mall: Mall;

/** Goods to order, each a line of an order with one piece. */
const rice = { id: 24, goods_attr_id: 59 };
const scarf = { id: 1, goods_attr_id: 1 };
const oranges = { id: 12, goods_attr_id: 41 };
const basket = { id: 35, goods_attr_id: 79 };
const eggs = { id: 16, goods_attr_id: 47 };
/**
 * The values of a line come after the defaults and replace them, so { ...oranges, num: 2 } orders
 * two pieces. The cast is needed because only some of the entry's fields are given.
 */
const entry = (mch_id: number, ...lines: object[]) =>
  ({
    mch_id,
    goods_list: lines.map((line) => ({ attrs: [], num: 1, cat_id: 0, ...line })),
  }) as unknown as SubmitMchEntry;

/**
 * The form is opened by a call inside the page rather than by taps through the shop. The total
 * appears once the form has its prices, so tests can go on from there.
 */
async function order(page: Page, entries: SubmitMchEntry[], sale?: string, more?: { secret: object }) {
  // The values travel as one array, because evaluate passes a single argument. With void, the
  // call's own result is neither awaited nor sent back to the test.
  await page.evaluate(([entries, sale, more]) => void window.vorn.openOrder(entries, sale, more as never), [
    entries,
    sale,
    more,
  ] as const);
  await expect(total(page)).toBeVisible();
}

const total = (page: Page) => top(page).locator('footer .sum');
const shop = (page: Page, name: string) => top(page).getByRole('region', { name });
const submit = (page: Page) => top(page).getByRole('button', { name: '提交订单' }).click();
const panel = (page: Page) => page.getByRole('dialog', { name: '支付方式' });
/**
 * The pattern can cover the query too, so lists with status=0 and status=1 count as different
 * pages.
 */
const isAt = (page: Page, route: RegExp) => expect(page).toHaveURL(route);

async function openAsBuyer(page: Page, phone: string) {
  ({ uuid } = await openAs(page, phone, 'pages/mall-index/mall-index'));
  mall = mallAs(page, uuid);
}
/** Registers a user with an address. */
async function beginNew(page: Page) {
  // The order matters: the address is saved with the uuid that openAsBuyer sets. Tests count on a
  // new user having no orders yet, and some need the phone number to log in again.
  const phone = await register(page);
  await openAsBuyer(page, phone);
  await saveAddress(page, uuid);
  return phone;
}

test('goods of two shops with a coupon and points show the same total on all pages', async ({ page }) => {
  await openAsBuyer(page, people.resident);
  for (const { id, goods_attr_id } of [scarf, rice])
    await mall('cart/add', { goods_id: id, attr: goods_attr_id, num: 1 });
  const { list } = await mall('cart/list');
  // The cart is grouped by shop, and this takes the id of a shop's first line. The order carries
  // these ids, and the last check expects the cart to be empty after the purchase.
  const inCart = (mch: number) =>
    list.find(({ mch_id }: { mch_id: number }) => mch_id === mch).goods_list[0].id as number;
  await order(page, [entry(0, { ...scarf, cart_id: inCart(0) }), entry(1, { ...rice, cart_id: inCart(1) })]);
  await expect(total(page)).toContainText('146.90');

  await shop(page, '邻里商城').getByRole('button', { name: '优惠券' }).click();
  await page.getByRole('checkbox', { name: '老邻居感谢券' }).click();
  await page.getByRole('button', { name: '关闭' }).click();
  await shop(page, '邻里商城').getByRole('switch').click();
  // A hundred points are worth 1 yuan. The coupon takes 10 off 146.90, which leaves 136.90, and
  // 500 points would lower that to 131.90.
  const points = Number((await mall('user/user_info')).integral) / 100;
  await expect(total(page)).toContainText((136.9 - points).toFixed(2));
  // Only one shop's part can use the coupon.
  await shop(page, '邻里粮油').getByRole('button', { name: '优惠券' }).click();
  await expect(page.getByRole('checkbox').first()).toBeVisible();
  await expect(page.getByRole('checkbox', { name: '老邻居感谢券' })).toBeHidden();
  await page.getByRole('button', { name: '关闭' }).click();
  await shop(page, '邻里粮油').getByRole('button', { name: '到店自提' }).click();
  // Pickup at the second shop takes off another 12.00, from 136.90 to 124.90 before points. The
  // same text is then expected in the payment panel, in the payment itself and on the result page.
  const sum = (124.9 - points).toFixed(2);
  await expect(total(page)).toContainText(sum);

  await submit(page);
  await expect(panel(page)).toContainText(sum);
  await choosePayment(page, '微信支付');
  await expect(page.getByText(`向邻里商城支付 ¥${sum}`)).toBeVisible();
  await page.getByRole('button', { name: '确认付款' }).click();
  await isAt(page, /pay-result/);
  await expect(top(page).getByText('订单提交成功')).toBeVisible();
  await expect(top(page)).toContainText(sum);
  await expect(top(page)).toContainText('20积分');
  // One step back leads to the mall's start page, so neither the form nor the payment is left in
  // the history.
  await page.goBack();
  await isAt(page, /mall-index/);
  expect((await mall('cart/list')).list).toEqual([]);
});

test('every payment method leads on to a result, and never back to the form', async ({ page }) => {
  await beginNew(page);
  // This demo call adds money to the balance.
  await mall('workshop/payment', { road: 'balance' });
  // Each row names a method, the taps that complete it and the page that should follow. The failed
  // payment ends in the order list instead of the result page, as its order exists but is unpaid.
  const roads: [method: PayMethod, taps: string[], follows: RegExp][] = [
    ['账户余额', ['暂不设置', '确定'], /pay-result/],
    ['货到付款', [], /pay-result/],
    ['支付宝', ['确认付款'], /pay-result/],
    ['微信支付', ['模拟付款失败'], /order\/index\/index\?status=1/],
  ];
  for (const [method, taps, follows] of roads) {
    await order(page, [entry(0, oranges)]);
    await submit(page);
    await choosePayment(page, method);
    for (const name of taps) await tapAnywhere(page, name);
    await isAt(page, follows);
    await page.goBack();
    await isAt(page, /mall-index/);
  }

  await order(page, [entry(0, oranges)]);
  await submit(page);
  // Closing the panel doesn't undo the order, so the user comes to the list where it can still be
  // paid.
  await panel(page).getByRole('button', { name: '关闭' }).click();
  await toast(page, '支付取消');
  await isAt(page, /order\/index\/index\?status=1/);
  await page.goBack();

  await order(page, [entry(0, oranges)]);
  await submit(page);
  // Going back from the recharge page leads to the order list, because the form had already been
  // left when that page opened.
  await tapAnywhere(page, '去充值');
  await isAt(page, /balance\/recharge/);
  await page.goBack();
  await isAt(page, /order\/index\/index\?status=1/);
});

test('one order, however often it is sent, and the page is loaded anew', async ({ page }) => {
  await beginNew(page);
  // The requests themselves are counted, since the list of orders wouldn't show a repeated
  // submission that the mall had merged with the first.
  const submissions: string[] = [];
  page.on('request', (request) => {
    if (/order(%2F|\/)submit/.test(request.url())) submissions.push(request.url());
  });
  await order(page, [entry(0, oranges)]);
  // If the user presses Enter in the address bar, the browser deletes the history entry's state.
  await page.evaluate(() => history.replaceState(null, ''));
  // All ten clicks run in a single call inside the page. Separate clicks by Playwright would each
  // wait until the button can be clicked, and so would be too slow to test this.
  await top(page)
    .getByRole('button', { name: '提交订单' })
    .evaluate((button: HTMLElement) => Array.from({ length: 10 }, () => button.click()));
  await expect(panel(page)).toBeVisible();
  await page.reload();
  await isAt(page, /order\/index\/index/);
  await expect(top(page).locator('article.card')).toHaveCount(1);
  await expect(panel(page)).toBeHidden();
  // The count comes last so that a submission caused by the reload would be noticed as well.
  expect(submissions).toHaveLength(1);
});

test('one order, though the app crashes right after it was sent', async ({ page }) => {
  // A crash doesn't trigger these events.
  await page.addInitScript(() => {
    // An init script runs before the app's own scripts, so these listeners come first and keep the
    // events from the app's listeners. Whatever is to survive has to be stored before the page
    // goes away.
    for (const leaving of ['beforeunload', 'pagehide', 'visibilitychange'])
      addEventListener(leaving, (event) => event.stopImmediatePropagation(), true);
  });
  await beginNew(page);
  await order(page, [entry(0, oranges)]);
  // The promise resolves when the server has answered, but the route is neither fulfilled nor
  // aborted. The page therefore still waits for its answer when the reload ends it.
  const hasArrived = new Promise<void>((resolve) =>
    onlyFirst(page, /order(%2F|\/)submit/, async (route) => resolve(void (await route.fetch()))),
  );
  // Typing key by key triggers an input event for each character, as a user would. The remark
  // later identifies the order in the mall's list.
  await top(page).getByLabel('备注').pressSequentially('放在门口');
  await submit(page);
  await hasArrived;
  await page.reload();
  // The panel opens without another tap on the submit button, so the reloaded page has picked up
  // the order by itself.
  await expect(panel(page)).toBeVisible();
  const { list } = await mall('order/list', { status: 0, page: 1 });
  expect(list.map(({ remark }: { remark: string }) => remark)).toEqual(['放在门口']);
});

test('one order, though its answer was lost', async ({ page }) => {
  await beginNew(page);
  // The bodies are read asynchronously, so promises are collected here and awaited in tokens. A
  // body that can't be read counts as undefined instead of failing the test.
  const submissions: Promise<{ data: { token: string } }>[] = [];
  page.on('response', (response) => {
    if (/order(%2F|\/)submit/.test(response.url())) submissions.push(response.json().catch(() => undefined));
  });
  const tokens = async () => new Set((await Promise.all(submissions)).map((answer) => answer?.data.token));
  await order(page, [entry(0, oranges)]);
  const lost: string[] = [];
  // The token is taken from the server's answer before the page is cut off from it, as the page
  // itself never sees it.
  await onlyFirst(page, /order(%2F|\/)submit/, async (route) => {
    lost.push((await (await route.fetch()).json()).data.token);
    await route.abort();
  });
  await submit(page);
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button', { name: '刷新页面' }).click();
  await submit(page);
  await expect(panel(page)).toBeVisible();
  // The set holds the tokens the page received, and lost holds the one it didn't. They're equal
  // only if the second submission was answered with the first order's token and not with that of a
  // new order.
  expect([...(await tokens())]).toEqual(lost);
});

test('an order that may have been placed is only sent again if the user confirms', async ({ page }) => {
  await beginNew(page);
  await page.route(/\/sent/, (route) => route.fulfill({ status: 404, json: { message: '接口不存在' } }));
  let submissions = 0;
  // The first submission reaches the server but is answered with 504, so an order exists that the
  // page doesn't know of. Later ones pass through unchanged.
  await page.route(/order(%2F|\/)submit/, async (route) => {
    submissions++;
    if (submissions > 1) return route.fallback();
    await route.fetch();
    await route.fulfill({ status: 504, body: '' });
  });
  await order(page, [entry(0, oranges)]);
  await submit(page);
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button', { name: '刷新页面' }).click();
  await toast(page, '刚才的操作可能已成功，请确认后再试');
  const question = page.getByRole('alertdialog').filter({ hasText: '上一次可能已经成功' });
  // The count is still 1 at the start of both rounds: tapping submit only asks the question, and
  // 取消 sends nothing. Only 仍要提交 raises it to 2.
  for (const name of ['取消', '仍要提交']) {
    expect(submissions).toBe(1);
    await submit(page);
    await question.getByRole('button', { name }).click();
  }
  await expect(panel(page)).toBeVisible();
  expect(submissions).toBe(2);
});

test('a user who orders again on another page is told of the order whose answer was lost', async ({
  page,
}) => {
  await beginNew(page);
  const submission = /order(%2F|\/)submit/;
  // This loses the answer to an order, leaves the form and sends the same goods from a new one. It
  // stops after the second submission, since the reaction depends on whether the server can tell
  // what has arrived.
  const lose = async () => {
    await onlyFirst(page, submission, async (route) => void (await route.fetch(), await route.abort()));
    await order(page, [entry(0, oranges)]);
    await submit(page);
    await page
      .getByRole('alertdialog', { name: '网络错误' })
      .getByRole('button', { name: '刷新页面' })
      .click();
    await page.goBack();
    await isAt(page, /mall-index/);
    await order(page, [entry(0, oranges)]);
    await submit(page);
  };
  await lose();
  // The server knows of the first order here, so the second tap only brings this notice. The next
  // one places another order, which makes two cards in the list.
  await toast(page, '上次已提交成功。还要提交，请再点一次');
  await submit(page);
  await expect(panel(page)).toBeVisible();
  await panel(page).getByRole('button', { name: '关闭' }).click();
  await expect(top(page).locator('article.card')).toHaveCount(2);
  await page.goBack();

  // Now the server can't say what has arrived, so the user gets a question instead of the notice.
  // Declining it must not open a payment.
  await page.route(/\/sent/, (route) => route.fulfill({ status: 404, json: { message: '接口不存在' } }));
  await lose();
  await page
    .getByRole('alertdialog')
    .filter({ hasText: '上一次可能已经成功' })
    .getByRole('button', { name: '取消' })
    .click();
  await expect(panel(page)).toBeHidden();
});

test('one order, though its payment’s answer was lost, and the server can’t tell what has arrived', async ({
  page,
}) => {
  await beginNew(page);
  await page.route(/\/sent/, (route) => route.fulfill({ status: 404, json: { message: '接口不存在' } }));
  // The order itself is answered here, and only the request for its payment data fails.
  await onlyFirst(page, /order(%2F|\/)pay_data/);
  await order(page, [entry(0, oranges)]);
  await submit(page);
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button', { name: '刷新页面' }).click();
  // The changed remark makes the form differ from the one that was sent. Even so, the next tap
  // must lead to the existing order and not create a second one.
  await top(page).getByLabel('备注').fill('放在门口');
  await submit(page);
  await toast(page, '您的订单已经提交');
  await isAt(page, /order\/index\/index\?status=1/);
  await expect(top(page).locator('article.card')).toHaveCount(1);
});

test('an order whose payment the mall refuses counts as none, also after a reload', async ({ page }) => {
  await beginNew(page);
  const keys: (string | undefined)[] = [];
  page.on('request', (request) => {
    // For other requests the expression is false, so the key is read from submissions only. The
    // order is sent as JSON in the form_data field of the body.
    const form = /order(%2F|\/)submit/.test(request.url()) && new URLSearchParams(request.postData()!);
    if (form) keys.push((JSON.parse(form.get('form_data')!) as OrderForm).key);
  });
  // Each call refuses the next request for payment data only, so it is repeated wherever another
  // refusal is needed.
  const refuse = () =>
    onlyFirst(page, /order(%2F|\/)pay_data/, (route) =>
      route.fulfill({ json: { code: 1, msg: '库存不足' } }),
    );
  await order(page, [entry(0, oranges)]);
  await refuse();
  await submit(page);
  await toast(page, '库存不足');
  // This time the answer is lost instead of refused, so the page has to remember the order. After
  // the reload it asks again, gets the refusal, and shows the form as if nothing had been ordered.
  await onlyFirst(page, /order(%2F|\/)pay_data/);
  await submit(page);
  await expect(page.getByRole('alertdialog', { name: '网络错误' })).toBeVisible();
  await refuse();
  await page.reload();
  await toast(page, '库存不足');
  await expect(total(page)).toContainText('37.90');
  await top(page).getByLabel('备注').fill('放在门口');
  await submit(page);
  await expect(panel(page)).toBeVisible();
  // Three taps on submit gave three submissions, so the reload sent none. The keys all differ,
  // because after a refusal the next attempt counts as a new order and not as a repetition.
  expect([keys.length, new Set(keys).size]).toEqual([3, 3]);

  // An order with a payment exists, and is listed.
  await page.reload();
  await isAt(page, /order\/index\/index\?status=0/);
  await expect(panel(page)).toBeHidden();
});

test('an order that may be paid already only asks for money again if its buyer wants that', async ({
  page,
}) => {
  const phone = await beginNew(page);
  await order(page, [entry(0, oranges)]);
  await submit(page);
  await choosePayment(page, '支付宝');
  // The promise is created before the tap that pays and awaited after it, so the reload can't come
  // too early.
  const paid = paidUnheard(page);
  await tapAnywhere(page, '确认付款');
  await paid;
  await page.reload();
  await isAt(page, /order\/index\/index\?status=0/);

  const back = await openAnew(page, 'pages/order-submit/order-submit');
  await expect(top(back)).toContainText('没有要提交的商品，提交过的在订单里');
  await toast(back, '¥37.90：结果确认中，请稍后查看');
  await tapAnywhere(back, '查看订单');
  await expect(panel(back)).toBeHidden();
  // The unclear payment is questioned both when paying and when cancelling, and 再想想 leaves the
  // order as it is. Once the user has chosen 仍要付款, the last tap opens the panel without asking
  // again.
  const pay = () => button(back, '付款').click();
  await pay();
  await expect(lostPayment(back)).toContainText('¥37.90：结果确认中，可能已经付过。仍要付款吗？');
  await tapAnywhere(back, '再想想');
  await toast(back, '支付取消');
  await button(back, '取消').click();
  await tapAnywhere(back, '取消订单');
  await expect(lostPayment(back)).toContainText('¥37.90：结果确认中，可能已经付过。仍要取消吗？');
  await tapAnywhere(back, '再想想');
  await pay();
  await tapAnywhere(back, '仍要付款');
  await expect(panel(back)).toBeVisible();
  await panel(back).getByRole('button', { name: '关闭' }).click();
  await pay();
  await expect(panel(back)).toBeVisible();

  // Clearing the storage also removes the login, so the app asks for it on the way to the orders.
  // The order must still be found, as it is kept by the mall and not by the browser.
  await back.evaluate(() => localStorage.clear());
  const forgotten = await openAnew(back, 'pages/order-submit/order-submit');
  await tapAnywhere(forgotten, '查看订单');
  await tapAnywhere(forgotten, '去登录');
  await tapAnywhere(forgotten, '账号登录/注册');
  await loginByPassword(forgotten, phone);
  await expect(top(forgotten).locator('article.card')).toHaveCount(1);
});

test('an order is sent to the address on its page, even if the address was changed elsewhere', async ({
  page,
}) => {
  await beginNew(page);
  await order(page, [entry(0, oranges)]);
  const [address] = (await mall('user/address', { type: 0, page: 1 })).list;
  // The copied fields include the id, so this changes the existing address instead of adding one.
  // The open form still shows the old name.
  await saveAddress(page, uuid, { ...address, name: '林国强' });
  await submit(page);
  await toast(page, '收货地址有变动，请确认后再提交');
  await expect(top(page)).toContainText('林国强');
  // The first tap only loaded the new address. The order is sent now that the buyer has been able
  // to see it.
  await submit(page);
  await expect(panel(page)).toBeVisible();
});

test('a checkout that was stored by an earlier release can be sent', async ({ page }) => {
  await beginNew(page);
  await order(page, [entry(0, oranges)]);
  await top(page).getByLabel('备注').fill('放在门口');
  // The form is written to the history state some time after the input, so the test waits for it
  // before changing the entry.
  await page.waitForFunction(() => history.state.record.form);
  await page.evaluate(() => {
    // The rest of the state is put back unchanged, since the reloaded app needs it as well. The
    // form is a JSON string inside the record, so it has to be parsed and turned into a string
    // again.
    const { record, ...state } = history.state;
    const form = JSON.parse(record.form);
    // Without this field the entry has the shape that an earlier release stored. The browser keeps
    // the state over a reload, so the app has to read it in that shape.
    delete form.list[0].goods_list[0].cart_id;
    history.replaceState({ ...state, record: { ...record, form: JSON.stringify(form) } }, '');
  });
  await page.reload();
  await expect(top(page).getByLabel('备注')).toHaveValue('放在门口');
  await submit(page);
  await expect(panel(page)).toBeVisible();
});

test('an order that may be paid is found in the list of all orders, if the mall can’t tell its state', async ({
  page,
}) => {
  await beginNew(page);
  await page.route(/payment(%2F|\/)state/, (route) => route.fulfill({ status: 404, json: { code: 404 } }));
  // The server carries out the payment, but the page doesn't hear of it, and the route above keeps
  // it from asking for the state. It can call the order neither paid nor unpaid.
  await onlyFirst(page, /pay_buy_huodao/, async (route) => void (await route.fetch(), await route.abort()));
  await order(page, [entry(0, oranges)]);
  await submit(page);
  await payBy(page, '货到付款');
  await toast(page, '支付结果确认中，请稍后查看订单');
  // The list with status=1, where unpaid orders are expected in the other tests, could lack an
  // order that has been paid. Status 0 lists it in either case.
  await isAt(page, /order\/index\/index\?status=0/);
  await expect(top(page).locator('article.card')).toHaveCount(1);
});

test('goods brought by a rider, and others with them, go to the address on the page', async ({ page }) => {
  await beginNew(page);
  const place = { type: 1, location: '滨江花园', latitude: '39.909', longitude: '116.397' };
  const person = { name: '林国强', mobile: '13912345678', district_id: 110101, detail: '2单元1102室' };
  // The new user now has two addresses, and this id belongs to the second, the one with a location
  // on the map.
  const { id } = await saveAddress(page, uuid, { ...person, ...place });
  const formIn = (request: Request) =>
    JSON.parse(new URLSearchParams(request.postData()!).get('form_data')!) as OrderForm;
  // This mall answers the address for riders separately from the order's address.
  const book = (await mall('user/address', { type: 0, page: 1 })).list as { id: number }[];
  await page.route(/order(%2F|\/)preview/, async (route) => {
    const answer = await (await route.fetch()).json();
    const asked = formIn(route.request()).address_id;
    // A preview that names an address gets that one. Without a name it gets the address other than
    // the new one, so 周小满 appears first and 林国强 only after being chosen.
    const usual = book.find((one) => (asked ? one.id === asked : one.id !== id));
    answer.data.address = usual;
    // Shops whose goods are brought by a rider keep the address from the real answer, and the
    // others get the usual one. The page must not end up showing two different people.
    for (const shop of answer.data.mch_list) if (shop.delivery.send_type !== 'city') shop.address = usual;
    await route.fulfill({ json: answer });
  });

  await order(page, [entry(0, oranges), entry(1, rice)]);
  await expect(top(page)).toContainText('周小满');
  await shop(page, '邻里商城').getByRole('button', { name: '同城配送' }).click();
  await top(page).getByRole('button', { name: '添加收货地址' }).click();
  await top(page)
    .getByRole('button', { name: /^林国强/ })
    .click();
  await expect(top(page)).toContainText('林国强');
  await expect(top(page)).not.toContainText('周小满');
  // The address stays selected for each way of delivery.
  for (const way of ['快递', '同城配送']) {
    const chosen = shop(page, '邻里商城').getByRole('button', { name: way });
    await chosen.click();
    await expect(chosen).toHaveAttribute('aria-pressed', 'true');
    await expect(top(page)).toContainText('林国强');
  }
  // The wait starts before the tap, so that the request can't be missed.
  const sent = page.waitForRequest(/order(%2F|\/)submit/);
  await submit(page);
  const { address_id, list } = formIn(await sent);
  // The order has an address of its own and one for each of its two shops. All three must be the
  // chosen one, although only the first shop uses the rider.
  expect([address_id, ...list.map((entry) => entry.address_id)]).toEqual([id, id, id]);
  await expect(panel(page)).toBeVisible();
});

test('a pickup asks for its store, and an order is paid once the mall has confirmed it', async ({ page }) => {
  await beginNew(page);
  // This mall answers no ways of delivery, no store and no payments.
  await page.route(/order(%2F|\/)preview/, async (route) => {
    const answer = await (await route.fetch()).json();
    for (const shop of answer.data.mch_list) {
      delete shop.store;
      for (const way of shop.delivery.send_type_list) delete way.name;
    }
    await route.fulfill({ json: answer });
  });
  await page.route(/payment(%2F|\/)state/, (route) =>
    route.fulfill({ status: 404, json: { message: '接口不存在' } }),
  );
  const told: number[] = [];
  // The order counts as unpaid in the first two answers and as paid from the third on: told has
  // the length 0, 1 and 2 when they are made, which gives 0, 0 and 1.
  await page.route(/order(%2F|\/)detail/, async (route) => {
    const answer = await (await route.fetch()).json();
    answer.data.detail.is_pay = Number(told.length > 1);
    told.push(Number(answer.data.detail.is_pay));
    await route.fulfill({ json: answer });
  });

  await order(page, [entry(0, oranges)]);
  await tapAnywhere(page, '到店自提');
  await expect(top(page).getByText('请选择', { exact: true })).toBeVisible();
  await submit(page);
  // The missing store is reported in the form, and choosing one removes the message again.
  await expect(top(page).getByRole('alert')).toHaveText('请选择自提门店');
  await top(page).getByRole('button', { name: '自提门店' }).click();
  await top(page).locator('button.store').first().click();
  await expect(top(page).getByRole('alert')).toHaveCount(0);
  await submit(page);
  await payBy(page, '支付宝');
  await isAt(page, /pay-result/);
  // The page asked until the order was paid and then stopped. Fewer answers would mean that it had
  // shown the result too early.
  expect(told).toEqual([0, 0, 1]);
});

test('an order whose login has expired is restored after the next login, and placed by itself', async ({
  page,
}) => {
  const phone = await beginNew(page);
  let submitted = 0;
  // Only answers with code 0 are counted, because the submission with the expired login is
  // answered too but places nothing.
  page.on('response', async (response) => {
    if (!/order(%2F|\/)submit/.test(response.url())) return;
    if (Number((await response.json()).code) === 0) submitted++;
  });
  await order(page, [entry(0, { ...oranges, num: 2 })]);
  const remark = top(page).getByLabel('备注');
  await remark.fill('放在门口');
  // The stored value is JSON, hence the inner quotes. The form stays open, and the mall rejects
  // the login only when the order is sent.
  await page.evaluate(() => localStorage.setItem('accessToken', '"expired"'));
  await submit(page);
  await toLogin(page);
  await loginByPassword(page, phone);
  // The panel appears without another tap on submit. The sum of 59.80 shows that both pieces were
  // restored, not just the default of one.
  await expect(panel(page)).toContainText('59.80');
  await expect(remark).toHaveValue('放在门口');
  expect(submitted).toBe(1);
  await panel(page).getByRole('button', { name: '关闭' }).click();
  await isAt(page, /order\/index\/index\?status=1/);
  // The login pages must not remain in the history, so one step back from the list reaches the
  // start page.
  await page.goBack();
  await isAt(page, /mall-index/);
});

test("another user who logs in doesn't see an order whose login has expired, not even after a reload", async ({
  page,
}) => {
  await beginNew(page);
  await order(page, [entry(0, oranges)]);
  // The remark is something that only its author may see, so it must not appear for the next user.
  await top(page).getByLabel('备注').fill('门锁密码4711');
  await page.evaluate(() => localStorage.setItem('accessToken', '"expired"'));
  await submit(page);
  await toLogin(page);
  // The second user is registered first and then logs in on the page that the first user's order
  // had led to.
  await loginByPassword(page, await register(page));
  // The absence of text fields is checked besides the message, since a form left on the page could
  // still hold the remark.
  const isEmpty = async () => {
    await expect(top(page)).toContainText('没有要提交的商品，提交过的在订单里');
    await expect(top(page).getByRole('textbox')).toHaveCount(0);
  };
  await isEmpty();
  // The order could also be kept in the browser's storage or history, from where a reload would
  // bring it back.
  await page.reload();
  await isEmpty();
});

test('a higher price is shown before anything is ordered', async ({ page }) => {
  await beginNew(page);
  // The page has loaded the old, lower price.
  await onlyFirst(page, /order(%2F|\/)preview/, async (route) => {
    const response = await route.fetch();
    // Only the first preview is changed to 30.00. Sending the order loads the real price of 37.90,
    // and the page must stop there until the buyer taps again.
    const text = (await response.text()).replace(/"total_price":"37.90"/g, '"total_price":"30.00"');
    await route.fulfill({ response, body: text });
  });
  await order(page, [entry(0, oranges)]);
  await expect(total(page)).toContainText('30.00');
  await submit(page);
  await expect(top(page).getByText('价格有变动，请确认后再提交')).toBeVisible();
  await expect(total(page)).toContainText('37.90');
  await submit(page);
  await expect(panel(page)).toContainText('37.90');
});

test('a coupon that needs a larger order can be looked up', async ({ page }) => {
  await beginNew(page);
  // One piece costs 37.90, which is too little for this coupon. It should be listed among those
  // that can't be used instead of being left out.
  await mall('coupon/receive', { coupon_id: 3 });
  await order(page, [entry(0, oranges)]);
  await top(page).getByRole('button', { name: '暂无可用优惠券' }).click();
  await page.getByRole('tab', { name: '不可用优惠券(1)' }).click();
  await expect(page.getByRole('dialog', { name: '优惠券' })).toContainText('新客立减券');
});

test('a coupon that another phone has used comes off the order, which goes on', async ({ page }) => {
  await beginNew(page);
  await mall('coupon/receive', { coupon_id: 3 });
  // Two pieces make 59.80, enough for the coupon, which takes off 8.00 and leaves 51.80.
  const two = entry(0, { ...oranges, num: 2 });
  await order(page, [two]);
  await expect(total(page)).toContainText('59.80');
  await top(page).getByRole('button', { name: '优惠券' }).click();
  await page.getByRole('checkbox', { name: '新客立减券' }).click();
  await tapAnywhere(page, '确定');
  await expect(total(page)).toContainText('51.80');
  // A busy mall's error says nothing about the coupon.
  await onlyFirst(page, /order(%2F|\/)preview/, (route) =>
    route.fulfill({ status: 429, json: { code: 1, msg: '请求太频繁' } }),
  );
  const way = (name: string) => shop(page, '邻里商城').getByRole('button', { name });
  // Changing the delivery loads the prices again, and that request fails. The coupon and the
  // chosen way both have to stay, because the error doesn't say that either is invalid.
  await way('到店自提').click();
  await toast(page, '请求太频繁');
  await expect(total(page)).toContainText('51.80');
  await expect(way('到店自提')).toHaveAttribute('aria-pressed', 'true');
  await way('快递').click();

  // The id that an order needs belongs to the user's own copy of the coupon, so it is looked up
  // instead of using coupon_id 3.
  const usable = await mall('order/usable_coupon_list', {
    form_data: JSON.stringify({ ...two, send_type: '' }),
    is_cant_use_list: 0,
  });
  // This order is placed without the page and uses up the coupon, so the open form doesn't know
  // that it is gone.
  await orderGoods(mall, [{ ...oranges, num: 2 }], { user_coupon_id: usable.list[0].id });
  await submit(page);
  // The first tap removes the coupon and shows the full price of 59.80, and the second tap sends
  // the order at that price.
  await toast(page, '优惠券不可用，请重新选择');
  await expect(total(page)).toContainText('59.80');
  await submit(page);
  await expect(panel(page)).toContainText('59.80');
});

test('a late payment is only waited for on its own page', async ({ page }) => {
  await beginNew(page);
  // The delay is set on the local server and not in the page, so it also affects later requests
  // for payment data.
  const wait = (ms: number) => page.request.post('/local/pay-data', { form: { ms } });
  try {
    await wait(3000);
    await order(page, [entry(0, oranges)]);
    await submit(page);
    // The buyer who stays on the page gets the panel in spite of the delay. The second order is
    // left before that, so only a message may appear.
    await expect(panel(page)).toBeVisible();
    await panel(page).getByRole('button', { name: '关闭' }).click();
    await isAt(page, /order\/index\/index/);
    await page.goBack();

    await order(page, [entry(0, oranges)]);
    await submit(page);
    await page.waitForResponse(/pay_data/);
    await page.goBack();
    await toast(page, '订单已提交，请到我的订单付款');
    await expect(panel(page)).toBeHidden();
  } finally {
    // The delay would outlast this test, so it is removed even if a check fails.
    await wait(0);
  }

  // The same a moment later, while the payment methods are loading.
  await order(page, [entry(0, oranges)]);
  const methods = /payment(%2F|\/)get_payments/;
  // The listener is added after the form has opened, so that its navigation doesn't count. The
  // methods are held back until the page is left, and their answer always comes too late.
  const left = new Promise<void>((go) => page.once('framenavigated', () => go()));
  await onlyFirst(page, methods, async (route) => (await left, await route.continue()));
  const requestSent = page.waitForRequest(methods);
  await submit(page);
  // The page is left only once the request is under way, as leaving earlier would test the case
  // above again.
  await requestSent;
  await page.goBack();
  await toast(page, '订单已提交，请到我的订单付款');
  await expect(panel(page)).toBeHidden();
});

test('points from a purchase pay for goods in a sale, which has a prize and a result page of its own', async ({
  page,
}) => {
  await beginNew(page);
  await order(page, [entry(0, { ...basket, num: 2 })]);
  await submit(page);
  await payBy(page, '支付宝');
  for (const reward of ['100积分', '10元余额红包', '暖冬生鲜券'])
    await expect(top(page).getByRole('region', { name: '恭喜你获得' })).toContainText(reward);
  // After a large purchase the app invites the buyer to become a distributor.
  await tapAnywhere(page, '暂不申请');
  await page.goBack();
  await isAt(page, /mall-index/);

  // The prize is won before the order, and its id goes into the entry. The order is opened as a
  // sale of the kind workshop, which decides on the page that follows the result.
  const { prize_id } = await mall('workshop/prize');
  await order(page, [{ ...entry(0, eggs), prize_id }], 'workshop');
  // The price consists of points and money. The 100 points are those that the first purchase has
  // just brought.
  await expect(shop(page, '邻里商城')).toContainText('100积分+9.90元');
  await submit(page);
  await payBy(page, '支付宝');
  await isAt(page, /pay-result/);
  await tapAnywhere(page, '查看订单');
  await isAt(page, /workshop\/widgets/);
});

test('three nights are booked and shown in the order, and the order is found after a reload', async ({
  page,
}) => {
  await beginNew(page);
  const { attr } = await mall('goods/attr', { id: 7 });
  // Days without stock are removed first, so neighbours in this list may be further apart in the
  // calendar.
  const days = attr[0].date.filter(({ value }: { value: { stock: number } }) => value.stock > 0);
  // A stay needs days without a gap, so the entry three places on must be exactly three days
  // later. The 1st, 2nd, 3rd and 4th fit, but the 1st, 2nd, 4th and 5th span four days. The goods
  // must offer one such run.
  const at = days.findIndex(
    ({ date }: { date: { value: string } }, index: number) =>
      new Date(days[index + 3].date.value).getTime() - new Date(date.value).getTime() === 3 * 86_400_000,
  );
  // Three nights lie between four days, hence the entry three places after the first.
  const [before, after] = [days[at].date.value, days[at + 3].date.value];
  const date = JSON.stringify({ before, after, data: [] });
  const nights = { ...entry(0, { id: 7, goods_attr_id: attr[0].id }), date, stock: 1 };
  // The form's answers are personal data, which don't survive a reload.
  await order(page, [nights], 'form_order', { secret: {} });
  await expect(top(page)).toContainText(`${before} 至 ${after}`);
  await submit(page);
  await expect(panel(page)).toBeVisible();
  // The form can't be restored after this, but the order was already placed. The user comes to the
  // order list and pays from there.
  await page.reload();
  await isAt(page, /order\/index\/index/);
  await button(page, '付款').click();
  await payBy(page, '支付宝');
  await isAt(page, /pay-result/);
});
