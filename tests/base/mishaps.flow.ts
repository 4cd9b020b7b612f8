/*
 * Drives the app in a browser through lost connections, refused logins, damaged links and badly
 * timed taps, and checks that input and the user's place survive. Most tests log in through
 * `openAs`, then register a route handler that aborts, alters or holds a request. Handlers and
 * waits for requests must be in place before the tap that triggers them, or the request slips
 * past. What counts afterwards is the page that is shown and, for forms and photos, how many
 * requests were sent.
 */
import { expect, test, type Locator, type Page, type Route } from '@playwright/test';
import {
  agree,
  answered,
  button,
  isAt,
  loginByPassword,
  onlyFirst,
  open,
  openAs,
  people,
  register,
  settled,
  toast,
  toLogin,
  top,
} from '../app';
import { exampleFor, queryOf } from '../examples';
import { appName } from '@/resources/base/operator';

const my = 'pages/my/my';
const settings = 'pages/setting/index/index';
const form = 'pages/user-recycling-func/recycler-apply/recycler-apply';
const result = 'pages/result/index/index';

const applicant = (page: Page) => top(page).getByLabel('姓名');

/** Fills in an application. The returned function tells how often it has reached the server. */
async function fillForm(page: Page) {
  let sent = 0;
  // Playwright emits `requestfinished` once a response has arrived in full. Requests that were
  // aborted or made offline emit `requestfailed` instead and aren't counted.
  page.on('requestfinished', (request) => void (request.url().endsWith('/wx/recovery') && sent++));
  await applicant(page).fill('周小满');
  await top(page).getByLabel('手机号').fill('13912345678');
  await top(page).getByLabel('身份证').fill('11010119900307002X');
  // A function rather than a number, because the count goes on changing after the form is filled
  // in.
  return () => sent;
}

test('input survives a network failure', async ({ page }) => {
  await openAs(page, await register(page), form);
  const sent = await fillForm(page);
  // A script that failed to load earlier is no reason to reload the app.
  await page.route('**/assets/mall-index-*', (route) => route.abort());
  // A new hash changes the page within the running document, so the filled-in form isn't lost by a
  // reload here.
  await page.evaluate(() => (location.hash = '/pages/mall-index/mall-index'));
  await page.getByRole('alertdialog').getByRole('button', { name: '复制错误' }).click();
  await expect(page.getByRole('alertdialog')).toBeHidden();
  await onlyFirst(page, '**/wx/recovery');
  await button(page, '申请').click();
  await page.getByRole('alertdialog').getByRole('button', { name: '刷新页面' }).click();
  await toast(page, '刚才的操作可能已成功，请确认后再试');
  await expect(applicant(page)).toHaveValue('周小满');
  await button(page, '申请').dblclick();
  await isAt(page, result);
  // The total covers the failed attempt and both clicks of the double click. A form that was sent
  // by each click would give 2.
  expect(sent()).toBe(1);
});

test('if the server can’t tell what has arrived, the app only asks before it resends a form that may have', async ({
  page,
}) => {
  await openAs(page, await register(page), form);
  const sent = await fillForm(page);
  // With this answer the app can't learn from the server whether an earlier form has arrived.
  await page.route('**/sent', (route) => route.fulfill({ status: 404, json: { message: '接口不存在' } }));
  const failure = page.getByRole('alertdialog', { name: '网络错误' });
  const question = page
    .getByRole('alertdialog')
    .filter({ hasText: '上一次可能已经成功，仍要再提交一次吗？' });
  // Doesn't fill in the form again, so it also relies on the input being restored after the
  // reload.
  const again = async (words: string) => {
    await failure.getByRole('button', { name: '刷新页面' }).click();
    await toast(page, words);
    await button(page, '申请').click();
  };

  // This attempt doesn't get as far as the server, so it leaves the count at 0.
  await page.context().setOffline(true);
  await button(page, '申请').click();
  await expect(failure).toBeVisible();
  // The first answer after that is empty.
  await onlyFirst(page, '**/wx/recovery', async (route) => {
    // `route.fetch` passes the form on to the server, but the page gets an empty body. The form
    // has thus arrived without the app being able to tell.
    await route.fetch();
    await route.fulfill({ status: 200, body: '' });
  });
  await page.context().setOffline(false);
  await button(page, '申请').click();

  await again('刚才的操作可能已成功，请确认后再试');
  await question.getByRole('button', { name: '取消' }).click();
  await expect(question).toBeHidden();
  // The 1 is the request with the empty answer. Cancelling the question must not add another.
  expect(sent()).toBe(1);
  await button(page, '申请').click();
  await question.getByRole('button', { name: '仍要提交' }).click();
  await isAt(page, result);
  // The request with the empty answer and the one that the user has just confirmed.
  expect(sent()).toBe(2);
});

test('a form is sent after its expired login was renewed', async ({ page }) => {
  const phone = await register(page);
  await openAs(page, phone, form);
  await fillForm(page);
  // The inner quotes belong to the stored value, which is JSON text.
  await page.evaluate(() => localStorage.setItem('accessToken', '"expired"'));
  await button(page, '申请').click();
  await toast(page, '登录已过期');
  await page.getByRole('dialog', { name: '登录提示' }).getByRole('button', { name: '去登录' }).click();
  // Adds the phone number to the request on its way out, so that the one-tap login finds the user
  // registered above. The page itself doesn't see the changed address.
  await page.route('**/local/operator', (route) =>
    route.continue({ url: `${route.request().url()}?phone=${phone}` }),
  );
  const sheet = page.getByRole('dialog', { name: `欢迎登录${appName}` });
  await agree(sheet);
  await sheet.getByRole('button', { name: '本机号码一键登录' }).click();
  await toast(page, '登录成功');
  // Nobody has tapped "申请" again, so the result page shows that the app itself sent the waiting
  // form after the login.
  await isAt(page, result);
});

test('if only the mall refuses a login, the user stays logged in, and a tap offers to log in again', async ({
  page,
}) => {
  const phone = await register(page);
  await openAs(page, phone, 'workshop/widgets/widgets');
  const prompt = page.getByRole('dialog', { name: '登录提示' });
  // Refuses only addresses that contain "r=api" and, later on, "workshop". Other requests still
  // reach the server, which accepts the login.
  await page.route(/r=api.*workshop/, (route) => route.fulfill({ json: { code: -1, msg: '请先登录' } }));
  await button(page, '无需付款').click();
  await expect(prompt).toBeVisible();
  await prompt.getByRole('button', { name: '关闭' }).click();
  await page.evaluate((route) => (location.hash = `/${route}`), my);
  // The name shown ends in the last four digits of the phone number: 13912345678 would give
  // "居民5678".
  await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
  // Requests that a page sends by itself don't show the prompt.
  await expect(prompt).toBeHidden();
});

test('a page also opens from a damaged link', async ({ page }) => {
  await openAs(page, people.resident);
  // Decoded, %7B is "{" and %5B is "[", which are incomplete JSON, while %7B%7D is "{}", which is
  // valid but lacks every field. The form must open in both cases; the rules page shows an error
  // instead.
  for (const [route, heading] of [
    ['pages/recycled-goods/recycle-form/recycle-form?goodsData=%7B', '添加物品'],
    ['pages/recycled-goods/recycle-form/recycle-form?goodsData=%7B%7D', '添加物品'],
    ['pages/rules/index?url=x&keys=%5B&data=%7B', '页面地址有误'],
  ] as const) {
    await open(page, route);
    await expect(top(page).getByText(heading)).toBeVisible();
  }
});

test('an enquiry can be sent even if its poster fails to load', async ({ page }) => {
  const answers: Record<string, (route: Route) => Promise<void>> = {
    // The HTTP status is 200 here and only the body reports an error, whereas `lost` gives no
    // answer at all.
    refused: (route) => route.fulfill({ json: { code: 500, message: '暂无海报' } }),
    lost: (route) => route.abort(),
  };
  for (const [investId, answer] of Object.entries(answers)) {
    // The handler of the previous round stays registered, but Playwright asks the latest one
    // first.
    await page.route('**/other/selectHash', answer);
    await open(page, `pages/investment/investment?investId=${investId}`);
    await top(page).getByLabel('联系人姓名').fill('周小满');
    await top(page).getByLabel('联系人电话').fill('13912345678');
    // Starts to wait before the tap, and recognises the enquiry by the name in its body instead of
    // by its address.
    const sent = page.waitForResponse(
      (response) => response.request().postData()?.includes('周小满') === true,
    );
    await button(page, '提交资料').click();
    expect((await sent).ok()).toBe(true);
    await toast(page, '提交成功');
  }
});

test("photos are uploaded two at a time, and one that was deleted before its turn isn't", async ({
  page,
}) => {
  await openAs(page, await register(page), 'pages/activity/create-activity/create-activity');
  // A request whose route is neither continued nor aborted stays pending, so this list holds the
  // uploads in progress.
  const held: Route[] = [];
  let sent = 0;
  // The slash may be plain or, inside a query, encoded as %2F.
  await page.route(/upload(%2F|\/)file/, (route) => {
    sent++;
    held.push(route);
  });
  const chooser = page.waitForEvent('filechooser');
  await button(page, '添加照片').click();
  await (await chooser).setFiles(Array.from({ length: 4 }, () => 'server/images/activities/tea.png'));
  await expect.poll(() => held.length).toBe(2);
  // Photos 1 and 2 are being held, so photo 3 is still waiting for its turn.
  await button(page, '删除照片3').click();
  // Finishing one upload frees a place, which photo 4 must take: 2 requests become 3.
  await held.shift()!.continue();
  await expect.poll(() => sent).toBe(3);
  for (const route of held) await route.continue();
  await expect(top(page).getByText('上传中')).toHaveCount(0);
  await answered(page);
  // Four photos chosen less one deleted. Checked again at the end, since a late upload of photo 3
  // would make it 4.
  expect(sent).toBe(3);
});

test('waiting photos are uploaded after an expired login was renewed', async ({ page }) => {
  const phone = await register(page);
  const activity = 'pages/activity/create-activity/create-activity';
  await openAs(page, phone, activity);
  await page.evaluate(() => localStorage.setItem('accessToken', '"expired"'));
  const held: Route[] = [];
  let isHolding = true;
  await page.route(/upload(%2F|\/)file/, (route) => (isHolding ? void held.push(route) : route.continue()));
  const chooser = page.waitForEvent('filechooser');
  await button(page, '添加照片').click();
  await (await chooser).setFiles(Array.from({ length: 4 }, () => 'server/images/activities/tea.png'));
  await expect.poll(() => held.length).toBe(2);
  // Must change before the first refusal, because uploads that follow the new login have to pass
  // without being held.
  isHolding = false;
  await held[0]!.continue();
  await toLogin(page);
  // The second refusal must not open the prompt again, over the login page.
  await held[1]!.continue();
  await answered(page);
  await loginByPassword(page, phone);
  await isAt(page, activity);
  await expect(top(page).getByText('上传中')).toHaveCount(0);
  // No photo may be left pending or marked as failed, including the two whose uploads were
  // refused.
  await expect(top(page).getByText('上传失败')).toHaveCount(0);
});

test('a user who leaves while a form is being sent returns to the page that they went to', async ({
  page,
}) => {
  await openAs(page, await register(page), my);
  await button(page, '设置').click();
  await isAt(page, settings);
  await page.evaluate((route) => (location.hash = `/${route}`), form);
  await isAt(page, form);
  await fillForm(page);
  // Does nothing until the handler below replaces it, so the test waits for the request before it
  // calls this.
  let answer = () => {};
  await page.route('**/wx/recovery', async (route) => {
    await new Promise<void>((resolve) => (answer = resolve));
    await route.continue();
  });
  const requestSent = page.waitForRequest('**/wx/recovery');
  await button(page, '申请').click();
  await requestSent;
  await page.goBack();
  // The form asks for confirmation before it is left.
  await page.getByRole('button', { name: '离开' }).click();
  await isAt(page, settings);
  answer();
  await isAt(page, result);
  // The result has opened on top of the settings, so going back must lead there and not to the
  // abandoned form.
  await page.goBack();
  await isAt(page, settings);
});

test("the second tap of a double tap doesn't reach what the first one has opened", async ({ page }) => {
  await openAs(page, people.resident, my);
  // Taps the same point twice, 100 ms apart, and then waits for the page to settle.
  const twice = async (control: Locator) => {
    await settled(page);
    const { x, y, width, height } = (await control.boundingBox())!;
    // Taps by a script in the page, so that the pause is exact on a busy machine, too.
    await page.evaluate(
      async ([x, y]) => {
        const how = { bubbles: true, cancelable: true, detail: 1, clientX: x, clientY: y };
        // Looks up the element anew for each tap, so the second one hits whatever the first has
        // put at that point.
        const tap = () => document.elementFromPoint(x, y)!.dispatchEvent(new MouseEvent('click', how));
        tap();
        await new Promise((resolve) => setTimeout(resolve, 100));
        tap();
      },
      [x + width / 2, y + height / 2] as const,
    );
    await settled(page);
  };
  await twice(button(page, '临时码'));
  await expect(page.getByRole('dialog', { name: '临时码生成' })).toBeVisible();
  await twice(button(page, '关闭'));
  // Closing the dialog and opening the settings both change what lies under the finger.
  await twice(button(page, '设置'));
  await isAt(page, settings);
  await top(page)
    .getByRole('button', { name: /^收货地址/ })
    .click();
  await isAt(page, 'pages/shop/address-list/address-list');
  // If both taps counted, the app would go back two pages, past the settings.
  await twice(button(page, '返回'));
  await isAt(page, settings);
});

/** Screens, with the request that is answered last on a slow network. */
const late: [route: string, last: RegExp, record?: object][] = [
  ['pages/cart/cart', /cart(%2F|\/)list/],
  ['pages/shop/vorn-mall-cart/vorn-mall-cart', /\/car\/getCar/],
  ['pages/shop/order/shop-order-confirmation', /\/recycle\/address/],
  ['pages/order-submit/pay-result', /order(%2F|\/)pay_result/, { paid: true }],
  ['pages/shop/shop-product-detail/shop-product-detail', /getGoodOne/],
  ['plugins/bargain/index/index', /bargain(%2F|\/)banner/],
  ['pages/balance/balance', /balance(%2F|\/)index/],
  ['pages/share/add/add', /share\/status\.png/],
  ['plugins/mch/shop/weitao-detail', /shop-posts\/.*\.png/],
  ['pages/recycler-about/voucher-center/voucher-center', /getAmountList/],
  ['pages/app_admin/cash/cash', /cash_list/],
];
// Holds back the slowest request of each screen, notes which controls can be tapped, then lets the
// answer in and checks that the same points still hit the same controls.
for (const [route, last, record] of late)
  test(`late content of ${route} covers nothing that can be tapped`, async ({ page }) => {
    const example = exampleFor(route);
    const { uuid } = await openAs(page, people[example.as ?? 'resident']);
    const query = await queryOf(example, page, { 'X-Access-Token': uuid });
    let answer = () => {};
    const released = new Promise<void>((resolve) => (answer = resolve));
    await page.route(last, async (route) => {
      await released;
      // Unlike `continue`, `fallback` lets handlers that were registered earlier deal with the
      // request first.
      await route.fallback();
    });
    const requestSent = page.waitForRequest(last);
    // `void` drops the result of `openPage`, so the test doesn't wait for a page whose request it
    // is holding itself. A record given in the list takes precedence over that of the example.
    await page.evaluate(
      ([route, query, record]) =>
        void window.vorn.openPage(route, Object.fromEntries(new URLSearchParams(query)), { record }),
      [route, query, record ?? example.record] as const,
    );
    const request = await requestSent;
    await isAt(page, route);
    await settled(page);
    await answered(page, last);
    // The controls that a finger would reach at their middle.
    const before = await top(page).evaluateHandle((front) =>
      [...front.querySelectorAll('button, label, input')]
        .map((control) => {
          // Measured once, before the late content. A button at y 600 with height 40 is probed at
          // 620; if content pushes it down by 100, the probe finds something else. Controls
          // outside the viewport are dropped, as nothing is found at their middle.
          const { x, y, width, height } = control.getBoundingClientRect();
          const isThere = () => control.contains(document.elementFromPoint(x + width / 2, y + height / 2));
          return { name: control.getAttribute('aria-label') ?? control.textContent, isThere };
        })
        .filter(({ isThere }) => isThere()),
    );
    // Without any controls the comparison at the end would pass while checking nothing.
    expect(await before.evaluate((controls) => controls.length)).toBeGreaterThan(0);
    answer();
    await (await request.response())!.finished();
    await answered(page);
    // The handle has kept the elements and their functions inside the page, so the old points are
    // probed again. Names are returned so that a failure tells which controls were covered.
    const gone = await before.evaluate((controls) =>
      controls.filter(({ isThere }) => !isThere()).map(({ name }) => name),
    );
    expect(gone).toEqual([]);
  });

test('"back" closes a question before it leaves the page', async ({ page }) => {
  await openAs(page, people.resident, my);
  await button(page, '设置').click();
  await button(page, '退出登录').click();
  const question = page.getByRole('dialog', { name: '请选择' });
  await expect(question).toBeVisible();
  await page.goBack();
  await expect(question).toBeHidden();
  // The step back is used up by the question, so the settings stay open.
  await isAt(page, settings);
});

test('logging in or out in one tab does so in all tabs', async ({ page, context }) => {
  await openAs(page, people.resident, my);
  // Tabs of one context share their cookies and local storage.
  const other = await context.newPage();
  await open(other, settings);
  await button(other, '退出登录').click();
  await other.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
  // The first tab was neither touched nor reloaded, so it must have noticed the logout by itself.
  await expect(button(page, '点击登录')).toBeVisible();
});
