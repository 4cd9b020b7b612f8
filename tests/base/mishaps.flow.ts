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

/** Fills in an application, and counts how often it reaches the server. */
async function fillForm(page: Page) {
  let sent = 0;
  page.on('requestfinished', (request) => void (request.url().endsWith('/wx/recovery') && sent++));
  await applicant(page).fill('周小满');
  await top(page).getByLabel('手机号').fill('13912345678');
  await top(page).getByLabel('身份证').fill('11010119900307002X');
  return () => sent;
}

test('what has been typed outlives a network that fails', async ({ page }) => {
  await openAs(page, await register(page), form);
  const sent = await fillForm(page);
  // A piece of the app that was missed earlier is no reason to load all anew.
  await page.route('**/assets/mall-index-*', (route) => route.abort());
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
  expect(sent()).toBe(1);
});

test('only what may have arrived asks before it is sent again, where the server can’t say', async ({
  page,
}) => {
  await openAs(page, await register(page), form);
  const sent = await fillForm(page);
  await page.route('**/sent', (route) => route.fulfill({ status: 404, json: { message: '接口不存在' } }));
  const failure = page.getByRole('alertdialog', { name: '网络错误' });
  const question = page
    .getByRole('alertdialog')
    .filter({ hasText: '上一次可能已经成功，仍要再提交一次吗？' });
  const again = async (words: string) => {
    await failure.getByRole('button', { name: '刷新页面' }).click();
    await toast(page, words);
    await button(page, '申请').click();
  };

  await page.context().setOffline(true);
  await button(page, '申请').click();
  await expect(failure).toBeVisible();
  // The first answer after that says nothing.
  await onlyFirst(page, '**/wx/recovery', async (route) => {
    await route.fetch();
    await route.fulfill({ status: 200, body: '' });
  });
  await page.context().setOffline(false);
  await button(page, '申请').click();

  await again('刚才的操作可能已成功，请确认后再试');
  await question.getByRole('button', { name: '取消' }).click();
  await expect(question).toBeHidden();
  expect(sent()).toBe(1);
  await button(page, '申请').click();
  await question.getByRole('button', { name: '仍要提交' }).click();
  await isAt(page, result);
  expect(sent()).toBe(2);
});

test('a login that expires half-way is renewed on the spot', async ({ page }) => {
  const phone = await register(page);
  await openAs(page, phone, form);
  await fillForm(page);
  await page.evaluate(() => localStorage.setItem('accessToken', '"expired"'));
  await button(page, '申请').click();
  await toast(page, '登录已过期');
  await page.getByRole('dialog', { name: '登录提示' }).getByRole('button', { name: '去登录' }).click();
  await page.route('**/local/operator', (route) =>
    route.continue({ url: `${route.request().url()}?phone=${phone}` }),
  );
  const sheet = page.getByRole('dialog', { name: `欢迎登录${appName}` });
  await agree(sheet);
  await sheet.getByRole('button', { name: '本机号码一键登录' }).click();
  await toast(page, '登录成功');
  await isAt(page, result);
});

test('a login that the mall alone takes no more stays, and a tap offers the next one', async ({ page }) => {
  const phone = await register(page);
  await openAs(page, phone, 'workshop/widgets/widgets');
  const prompt = page.getByRole('dialog', { name: '登录提示' });
  await page.route(/r=api.*workshop/, (route) => route.fulfill({ json: { code: -1, msg: '请先登录' } }));
  await button(page, '无需付款').click();
  await expect(prompt).toBeVisible();
  await prompt.getByRole('button', { name: '关闭' }).click();
  await page.evaluate((route) => (location.hash = `/${route}`), my);
  await expect(top(page).getByText(`居民${phone.slice(-4)}`)).toBeVisible();
  // What a page loads by itself asks for nothing.
  await expect(prompt).toBeHidden();
});

test('a damaged link opens its page all the same', async ({ page }) => {
  await openAs(page, people.resident);
  for (const [route, heading] of [
    ['pages/recycled-goods/recycle-form/recycle-form?goodsData=%7B', '添加物品'],
    ['pages/recycled-goods/recycle-form/recycle-form?goodsData=%7B%7D', '添加物品'],
    ['pages/rules/index?url=x&keys=%5B&data=%7B', '页面地址有误'],
  ] as const) {
    await open(page, route);
    await expect(top(page).getByText(heading)).toBeVisible();
  }
});

test('an enquiry needs no poster', async ({ page }) => {
  const answers: Record<string, (route: Route) => Promise<void>> = {
    refused: (route) => route.fulfill({ json: { code: 500, message: '暂无海报' } }),
    lost: (route) => route.abort(),
  };
  for (const [investId, answer] of Object.entries(answers)) {
    await page.route('**/other/selectHash', answer);
    await open(page, `pages/investment/investment?investId=${investId}`);
    await top(page).getByLabel('联系人姓名').fill('周小满');
    await top(page).getByLabel('联系人电话').fill('13912345678');
    const sent = page.waitForResponse(
      (response) => response.request().postData()?.includes('周小满') === true,
    );
    await button(page, '提交资料').click();
    expect((await sent).ok()).toBe(true);
    await toast(page, '提交成功');
  }
});

test('photos go up two at a time, and none that was deleted before its turn', async ({ page }) => {
  await openAs(page, await register(page), 'pages/activity/create-activity/create-activity');
  const held: Route[] = [];
  let sent = 0;
  await page.route(/upload(%2F|\/)file/, (route) => {
    sent++;
    held.push(route);
  });
  const chooser = page.waitForEvent('filechooser');
  await button(page, '添加照片').click();
  await (await chooser).setFiles(Array.from({ length: 4 }, () => 'server/images/activities/tea.png'));
  await expect.poll(() => held.length).toBe(2);
  await button(page, '删除照片3').click();
  await held.shift()!.continue();
  await expect.poll(() => sent).toBe(3);
  for (const route of held) await route.continue();
  await expect(top(page).getByText('上传中')).toHaveCount(0);
  await answered(page);
  expect(sent).toBe(3);
});

test('photos that wait for their turn go on after a login that has run out', async ({ page }) => {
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
  isHolding = false;
  await held[0]!.continue();
  await toLogin(page);
  // The prompt doesn't come a second time, over the login itself.
  await held[1]!.continue();
  await answered(page);
  await loginByPassword(page, phone);
  await isAt(page, activity);
  await expect(top(page).getByText('上传中')).toHaveCount(0);
  await expect(top(page).getByText('上传失败')).toHaveCount(0);
});

test('who leaves while a form is sent keeps the page they went to', async ({ page }) => {
  await openAs(page, await register(page), my);
  await button(page, '设置').click();
  await isAt(page, settings);
  await page.evaluate((route) => (location.hash = `/${route}`), form);
  await isAt(page, form);
  await fillForm(page);
  let answer = () => {};
  await page.route('**/wx/recovery', async (route) => {
    await new Promise<void>((resolve) => (answer = resolve));
    await route.continue();
  });
  const asked = page.waitForRequest('**/wx/recovery');
  await button(page, '申请').click();
  await asked;
  await page.goBack();
  await page.getByRole('button', { name: '离开' }).click();
  await isAt(page, settings);
  answer();
  await isAt(page, result);
  await page.goBack();
  await isAt(page, settings);
});

test('the second tap of a double tap is not for what the first one has brought up', async ({ page }) => {
  await openAs(page, people.resident, my);
  const twice = async (control: Locator) => {
    await settled(page);
    const { x, y, width, height } = (await control.boundingBox())!;
    // In the page itself, so that the pause is as short on a busy machine.
    await page.evaluate(
      async ([x, y]) => {
        const how = { bubbles: true, cancelable: true, detail: 1, clientX: x, clientY: y };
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
  await twice(button(page, '设置'));
  await isAt(page, settings);
  await top(page)
    .getByRole('button', { name: /^收货地址/ })
    .click();
  await isAt(page, 'pages/shop/address-list/address-list');
  await twice(button(page, '返回'));
  await isAt(page, settings);
});

/** Screens, and what reaches them last on a slow line. */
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
for (const [route, last, record] of late)
  test(`what comes late to ${route} takes the place of nothing that can be tapped`, async ({ page }) => {
    const example = exampleFor(route);
    const { uuid } = await openAs(page, people[example.as ?? 'resident']);
    const query = await queryOf(example, page, { 'X-Access-Token': uuid });
    let answer = () => {};
    const held = new Promise<void>((resolve) => (answer = resolve));
    await page.route(last, async (route) => {
      await held;
      await route.fallback();
    });
    const asked = page.waitForRequest(last);
    await page.evaluate(
      ([route, query, record]) =>
        void window.vorn.openPage(route, Object.fromEntries(new URLSearchParams(query)), { record }),
      [route, query, record ?? example.record] as const,
    );
    const request = await asked;
    await isAt(page, route);
    await settled(page);
    await answered(page, last);
    // By where a finger would go down.
    const before = await top(page).evaluateHandle((front) =>
      [...front.querySelectorAll('button, label, input')]
        .map((control) => {
          const { x, y, width, height } = control.getBoundingClientRect();
          const isThere = () => control.contains(document.elementFromPoint(x + width / 2, y + height / 2));
          return { name: control.getAttribute('aria-label') ?? control.textContent, isThere };
        })
        .filter(({ isThere }) => isThere()),
    );
    expect(await before.evaluate((controls) => controls.length)).toBeGreaterThan(0);
    answer();
    await (await request.response())!.finished();
    await answered(page);
    const gone = await before.evaluate((controls) =>
      controls.filter(({ isThere }) => !isThere()).map(({ name }) => name),
    );
    expect(gone).toEqual([]);
  });

test('the back key closes a question before it leaves the page', async ({ page }) => {
  await openAs(page, people.resident, my);
  await button(page, '设置').click();
  await button(page, '退出登录').click();
  const question = page.getByRole('dialog', { name: '请选择' });
  await expect(question).toBeVisible();
  await page.goBack();
  await expect(question).toBeHidden();
  await isAt(page, settings);
});

test('whoever logs in or out in one tab does so in all', async ({ page, context }) => {
  await openAs(page, people.resident, my);
  const other = await context.newPage();
  await open(other, settings);
  await button(other, '退出登录').click();
  await other.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
  await expect(button(page, '点击登录')).toBeVisible();
});
