/*
 * Covers payment at a shop's counter from both sides: the clerk charges the code on a customer's
 * phone, or the customer pays by the code that the shop has put up. Much of it is about answers
 * that come late or not at all, where both sides must still learn whether the money has arrived,
 * and nobody may pay twice by mistake. Customer and clerk have separate browser contexts, and the
 * code's digits or link pass between them. A payment that the phone didn't see finished is looked
 * for after the app is opened anew, on the page that `openAnew` answers.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import {
  answered,
  choosePayment,
  fault,
  isAt,
  loginByPassword,
  lostPayment,
  mallAs,
  onlyFirst,
  open,
  openAnew,
  openAs,
  paidElsewhere,
  paidUnheard,
  people,
  register,
  settled,
  toFront,
  toLogin,
  top,
} from '../app';

const PAY_CODE = 'plugins/teller/index/index';
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });
const newBrowser = async (browser: Browser) => (await browser.newContext()).newPage();
/**
 * The notice for a code that was already charged with 12.50, the sum used by the tests that expect
 * it. Date and time depend on the run.
 */
const usedCode = /该付款码已于\d+月\d+日\d\d:\d\d收款12.50元，再次收款请顾客刷新付款码/;
const digits = (page: Page) => top(page).getByText(/^\d{4} \d{4} \d{4}$/);

/** Registers a user with some balance. */
async function openWithMoney(page: Page, route?: string) {
  const account = await openAs(page, await register(page), route);
  // The customer confirms nothing when a clerk charges them, so the money has to be there
  // beforehand.
  await mallAs(page, account.uuid)('workshop/payment', { road: 'balance' });
  return account;
}

/** The link in the payment code that a clerk has put up. */
async function shopCode(page: Page, price: string) {
  const { uuid } = await openAs(page, people.clerk);
  // An empty price leaves the sum to the customer, while "30.00" fixes it.
  const { qr_code } = await mallAs(page, uuid)('scan_code_pay/qr_code', { price, is_clerk_enter: '1' });
  // The path of the code's picture becomes a link into the app: "/local/qr/a?b" turns into
  // "/#/a?b". Callers that need only the route take the part after "/#/".
  return qr_code.file_path.replace('/local/qr/', '/#/') as string;
}

test('a clerk charges a customer by the code on their phone, and both see the result', async ({
  browser,
}) => {
  const [customer, clerk] = [await newBrowser(browser), await newBrowser(browser)];
  await openWithMoney(customer, 'pages/user-center/user-center');
  await button(customer, '付款码').first().click();
  const pay_code = (await digits(customer).textContent())!;

  await openAs(clerk, people.clerk, `plugins/clerk/charge/charge?pay_code=${pay_code.replaceAll(' ', '')}`);
  const sum = top(clerk).getByRole('textbox', { name: '收款金额' });
  await expect(sum).toBeFocused();
  // A third decimal is refused, and the same form then takes 12.5, which is shown as 12.50.
  await sum.fill('0.001');
  await button(clerk, '确认收款').click();
  await fault(clerk, '金额应大于0，最多两位小数');
  await sum.fill('12.5');
  await button(clerk, '确认收款').click();
  for (const [page, title] of [
    [clerk, '收款成功'],
    [customer, '付款成功'],
  ] as const) {
    // The customer taps nothing here, so their page has to find out by itself. The longer timeout
    // gives it time.
    await expect(top(page).getByRole('heading', { name: title })).toBeVisible({ timeout: 15_000 });
    await expect(top(page)).toContainText('¥12.50');
  }
  // Opened again, the page doesn't offer to charge again, and doesn't look like a new payment.
  await clerk.reload();
  await expect(top(clerk)).toContainText(usedCode);
  await expect(top(clerk)).not.toContainText('收款成功');
  await button(customer, '查看订单').click();
  await expect(top(customer)).toContainText('到店付款');
  await expect(top(customer)).toContainText('合计: ¥12.50');
});

test('neither closing the list of stores nor hiding the keyboard charges the customer', async ({
  page,
  browser,
}) => {
  const customer = await newBrowser(browser);
  await openWithMoney(customer, PAY_CODE);
  const pay_code = (await digits(customer).textContent())!.replaceAll(' ', '');
  await openAs(page, people.admin, `plugins/clerk/charge/charge?pay_code=${pay_code}`);
  const sum = top(page).getByRole('textbox', { name: '收款金额' });
  await sum.fill('12.5');
  const stores = page.getByRole('dialog', { name: '收款门店' });
  // Four ways to close the list: its button, a click beside it, the Escape key and a step back.
  // The list is opened again for each of them.
  for (const close of [
    () => stores.getByRole('button', { name: '关闭' }).click(),
    () => page.locator('.van-overlay:visible').click({ position: { x: 200, y: 20 } }),
    () => page.keyboard.press('Escape'),
    () => page.goBack(),
  ]) {
    await button(page, '收款门店').click();
    // Focus in the heading shows that the list is open and ready. A key or a step back that came
    // earlier could miss it and act on the page below.
    await expect(stores.getByRole('heading')).toBeFocused();
    await settled(page);
    await close();
    await expect(stores).toBeHidden();
  }
  // On a phone, Enter in this field puts the keyboard away. It may take the focus, but mustn't
  // send the form.
  await sum.press('Enter');
  await expect(sum).not.toBeFocused();
  // Right after the key, a wrong charge wouldn't show yet, so the checks that nothing happened
  // come after this wait.
  await answered(page);
  await expect(button(page, '确认收款')).toBeEnabled();
  await expect(top(page)).not.toContainText('收款成功');
  await expect(sum).toHaveValue('12.5');
});

test('a clerk whose answer was lost is told that the money has arrived', async ({ browser }) => {
  const [customer, clerk] = [await newBrowser(browser), await newBrowser(browser)];
  await openWithMoney(customer, PAY_CODE);
  const pay_code = (await digits(customer).textContent())!.replaceAll(' ', '');
  await openAs(clerk, people.clerk, `plugins/clerk/charge/charge?pay_code=${pay_code}`);
  await top(clerk).getByRole('textbox', { name: '收款金额' }).fill('12.5');
  // The slash may be plain or encoded, and \b keeps out longer names such as "payment".
  await onlyFirst(clerk, /teller(%2F|\/)pay\b/, async (route) => {
    // The request reaches the server and the charge takes place. Only then is the connection
    // broken off, so the clerk's page sees a failure although the money has moved.
    await route.fetch();
    await route.abort();
  });
  await button(clerk, '确认收款').click();
  await expect(top(clerk)).toContainText(usedCode);
  // With the button gone, the clerk can't charge a second time for the same purchase.
  await expect(button(clerk, '确认收款')).toBeHidden();
});

test("a store's takings are updated while its clerk looks at them", async ({ browser }) => {
  const [customer, clerk] = [await newBrowser(browser), await newBrowser(browser)];
  await openWithMoney(customer, PAY_CODE);
  const pay_code = (await digits(customer).textContent())!.replaceAll(' ', '');
  const { uuid } = await openAs(clerk, people.clerk, 'plugins/clerk/statics/statics');
  const store = top(clerk).getByRole('region', { name: '全店收款' });
  const before = await store.innerText();
  // The charge is made by request with the clerk's token, so nothing on the open page tells it to
  // load again.
  await mallAs(clerk, uuid)('teller/pay', { pay_code, price: '12.5' });
  // `before` was read as inner text, so the comparison must use that too. The plain text content
  // could differ in spacing alone and pass at once.
  await expect(store).not.toHaveText(before, { useInnerText: true, timeout: 15_000 });
});

test('a clerk who has gone back is told that the money has arrived', async ({ browser }) => {
  const [customer, clerk] = [await newBrowser(browser), await newBrowser(browser)];
  await openWithMoney(customer, PAY_CODE);
  const pay_code = (await digits(customer).textContent())!.replaceAll(' ', '');
  await openAs(clerk, people.clerk, 'plugins/clerk/index/index');
  // Changing the hash leaves the clerk's index page as the previous entry, to which the step back
  // returns.
  await clerk.evaluate((code) => (location.hash = `/plugins/clerk/charge/charge?pay_code=${code}`), pay_code);
  await top(clerk).getByRole('textbox', { name: '收款金额' }).fill('12.5');
  let release = () => {};
  // The function given to a Promise runs at once, so `release` is already the real one when it is
  // called below.
  const gone = new Promise<void>((resolve) => (release = resolve));
  // The charge is held until `release` is called, so the clerk has surely left the page before the
  // answer comes.
  await clerk.route(/teller(%2F|\/)pay\b/, (route) => gone.then(() => route.continue()));
  await button(clerk, '确认收款').click();
  await expect(clerk.getByText('收款中...')).toBeVisible();
  await clerk.goBack();
  await isAt(clerk, 'plugins/clerk/index/index');
  release();
  // The message is looked for in the whole page, as it must appear wherever the clerk is by now.
  await expect(clerk.getByRole('alertdialog', { name: '收款成功' })).toContainText('¥12.50');
});

test('a payment code is renewed when it expires, also on a phone whose clock is fast', async ({ page }) => {
  // The clock is ten minutes fast and is set before the app loads. A page that compared the
  // server's time of expiry with this clock would take a new code for an old one.
  await page.clock.install({ time: Date.now() + 600_000 });
  await openAs(page, await register(page), PAY_CODE);
  const first = (await digits(page).textContent())!;
  // After four minutes the code is still the same, and after the fifth it must be another. The
  // simulated clock runs the page's timers without the real wait.
  await page.clock.runFor(4 * 60_000);
  await expect(digits(page)).toHaveText(first);
  await page.clock.runFor(60_000);
  await expect(digits(page)).not.toHaveText(first);
});

test('a customer scans the shop’s code, types the amount, and pays by each method', async ({ browser }) => {
  const [customer, clerk] = [await newBrowser(browser), await newBrowser(browser)];
  const code = await shopCode(clerk, '');
  await openAs(customer, await register(customer), 'pages/user-center/user-center');
  await button(customer, '扫码付款').click();
  await top(customer).getByPlaceholder('或输入二维码的内容').fill(code);
  await button(customer, '确定').click();
  // Nothing has been typed yet, so this click must bring the request for a sum, not the payment
  // methods.
  await button(customer, '确认付款').click();
  await fault(customer, '请输入金额');
  await top(customer).getByRole('textbox', { name: '付款金额' }).fill('8.8');
  await button(customer, '确认付款').click();
  await choosePayment(customer, '支付宝');
  // The wait is set up before the click that starts the payment and awaited after it, so the
  // payment can't slip past.
  const paid = paidElsewhere(customer);
  await customer.getByRole('button', { name: '确认付款' }).click();
  await paid;

  // The phone has closed the app: the home tab shows the result, once.
  const home = await openAnew(customer, 'pages/index/index');
  await expect(lostPayment(home)).toHaveAccessibleDescription(/^今天\d\d:\d\d的付款 ¥8.80：已到账$/);
  // Looking at the result settles the matter: the last check of this test finds no notice for it
  // any more.
  await lostPayment(home).getByRole('button', { name: '查看' }).click();
  await expect(top(home)).toContainText(/付款成功.* \d{4}-\d\d-\d\d \d\d:\d\d/);
  await expect(top(home)).toContainText('¥8.80');
  await button(home, '查看订单').click();
  await expect(top(home)).toContainText('到店付款');

  // The same code is for a new payment, and doesn't ask about the old one.
  await open(home, code.split('/#/')[1]!);
  await top(home).getByRole('textbox', { name: '付款金额' }).fill('8.8');
  await button(home, '确认付款').click();
  await expect(home.getByRole('dialog', { name: '支付方式' })).toContainText('8.80');
  await expect(lostPayment(home)).toBeHidden();
});

/** Pays at a counter and closes the page. The login has expired when the user opens the page again. */
async function comeBackLater(customer: Page, phone: string, counter: string) {
  await openAs(customer, phone, counter);
  await button(customer, '确认付款').click();
  await choosePayment(customer, '支付宝');
  const paid = paidElsewhere(customer);
  await customer.getByRole('button', { name: '确认付款' }).click();
  await paid;
  // The token is replaced, not removed, so the app starts with a login that no longer holds
  // instead of with none.
  await customer.evaluate(() => localStorage.setItem('accessToken', '"expired"'));
  return openAnew(customer, counter);
}

test('a user whose login has expired after a payment sees the page as a visitor, and the result after the login', async ({
  browser,
}) => {
  const [customer, clerk] = [await newBrowser(browser), await newBrowser(browser)];
  const counter = (await shopCode(clerk, '30.00')).split('/#/')[1]!;
  const phone = await register(customer);
  const back = await comeBackLater(customer, phone, counter);
  // None of these pages may ask for a login just because it is opened, or speak of the payment to
  // someone who isn't logged in. The coupon page comes last because the next step uses its button.
  for (const [route, way] of [
    [counter, '确认付款'],
    ['plugins/vip_card/buy/buy', '立即支付'],
    ['plugins/advance/detail/detail?id=4', /^支付定金/],
    ['plugins/integral_mall/coupon/coupon?id=2', '立即兑换'],
  ] as const) {
    await open(back, route);
    await expect(button(back, way)).toBeVisible();
    await expect(back.getByRole('dialog', { name: '登录提示' })).toBeHidden();
    await expect(lostPayment(back)).toBeHidden();
  }
  await button(back, '立即兑换').click();
  await toLogin(back);
  await loginByPassword(back, phone);
  await expect(lostPayment(back)).toContainText('¥30.00：已到账');
});

test("a user who logs in to pay sees the last payment's result first, and another user doesn't", async ({
  browser,
}) => {
  const clerk = await newBrowser(browser);
  const counter = (await shopCode(clerk, '30.00')).split('/#/')[1]!;
  for (const isSame of [true, false]) {
    const customer = await newBrowser(browser);
    const phone = await register(customer);
    // Both accounts are made beforehand, so the second pass can log in as someone other than the
    // payer on the same phone.
    const other = await register(customer);
    const back = await comeBackLater(customer, phone, counter);
    await button(back, '确认付款').click();
    await toLogin(back);
    await loginByPassword(back, isSame ? phone : other);
    if (isSame) {
      // The result comes before the payment methods, so the user can still notice that they have
      // paid.
      await expect(lostPayment(back)).toContainText('¥30.00：已到账');
      await lostPayment(back)
        .getByRole('button', { name: /知道了|仍要付款/ })
        .click();
    } else {
      // For another user the page starts empty.
      await expect.poll(() => back.evaluate(() => localStorage.getItem('payments'))).toBe(null);
      await button(back, '确认付款').click();
    }
    // Both passes end at the payment methods: the same user gets there on closing the notice, the
    // other by confirming once more.
    await expect(back.getByRole('dialog', { name: '支付方式' })).toContainText('30.00');
    await expect(lostPayment(back)).toBeHidden();
  }
});

test('a user whose payment is pending only pays again at the counter if they confirm', async ({
  browser,
}) => {
  const [customer, clerk] = [await newBrowser(browser), await newBrowser(browser)];
  const counter = (await shopCode(clerk, '30.00')).split('/#/')[1]!;
  await openAs(customer, await register(customer), counter);
  await button(customer, '确认付款').click();
  await choosePayment(customer, '支付宝');
  const paid = paidUnheard(customer);
  await customer.getByRole('button', { name: '确认付款' }).click();
  // The payment stays pending until `arrive` is called, which happens only near the end.
  const arrive = await paid;

  const back = await openAnew(customer, counter);
  // Expects the question whether to pay again and declines it, so no second payment is started.
  const thinkAgain = async () => {
    await expect(lostPayment(back)).toContainText('¥30.00：结果确认中，可能已经付过。仍要付款吗？');
    await back.getByRole('button', { name: '再想想' }).click();
  };
  await button(back, '确认付款').click();
  await thinkAgain();
  await open(back, 'pages/user-center/user-center');
  await button(back, '付款码').first().click();
  // Showing a payment code is also a way to pay, so it asks the same question.
  await expect(lostPayment(back)).toBeVisible();
  // The user looks into the payment app first.
  await toFront(back);
  // Coming back to the app mustn't put a second notice over the first.
  await expect(lostPayment(back)).toHaveCount(1);
  await thinkAgain();
  // Declining also stops the way to the payment code, and the user stays where they were.
  await isAt(back, 'pages/user-center/user-center');
  await arrive();
  // The notice can change only now, when the payment has arrived and the app is in front again.
  await toFront(back);
  await expect(lostPayment(back)).toContainText('¥30.00：已到账');
});

test('a coupon comes off a fixed sum, and none that is for a higher one', async ({ browser, page }) => {
  const code = await shopCode(await newBrowser(browser), '30.00');
  await openAs(page, people.resident);
  await open(page, code.split('/#/')[1]!);
  await expect(top(page)).toContainText('需付款 ¥30.00');
  await button(page, '优惠券').click();
  // This coupon is for a higher sum than 30.00, so clicking it must change nothing. The next one
  // takes off 3.00, which leaves 27.00.
  await button(page, '到店满减券').click();
  await button(page, '到店付款券').click();
  await expect(top(page)).toContainText('需付款 ¥27.00');
});
