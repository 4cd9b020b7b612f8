/*
 * Checks the two pages that show a user's account, MINE and CENTER, as a resident, a visitor and
 * newly registered users see them. The helpers at the top look up buttons in the top page by their
 * accessible names and compare addresses. Tests of an operator's settings answer the config
 * request themselves through replaceCenter, which has to be called before the page is opened. The
 * last test prepares an account by direct requests and puts it into the browser's storage before
 * the first page loads.
 */
import { expect, test, type Page } from '@playwright/test';
import { agree, newPhone, open, openAs, people, register, smsCode, toast, top } from '../app';
import { inFull } from '../inFull';
import { appName } from '@/resources/base/operator';

const MINE = 'pages/my/my';
const CENTER = 'pages/user-center/user-center';

const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });
/**
 * The name is matched at its end, because the figure is read as part of the button's name and
 * stands before the label.
 */
const count = (page: Page, name: string) => button(page, new RegExp(`${name}$`)).locator('.figure');
/**
 * Takes the first match, as Playwright refuses to click when a locator finds several elements.
 */
const tap = (page: Page, name: string | RegExp) => button(page, name).first().click();
const arrives = (page: Page, address: RegExp) => expect(page).toHaveURL(address);

/** Replaces the demo mall's user center by one of another operator. */
const replaceCenter = (page: Page, user_center?: object) =>
  page.route(/r=api\/user\/config/, (route) =>
    route.fulfill({ json: { code: 0, data: { config: { user_center } } } }),
  );

// Registers the same test once for each of the two pages, with the route in the title to tell them
// apart.
for (const route of [MINE, CENTER])
  test(`a resident's orders, money and menu are shown on ${route}`, async ({ page }) => {
    await openAs(page, people.resident, route);
    await expect(count(page, '余额')).toHaveText(/\d\.\d\d$/);
    // Waits for a digit before the text is read below. innerText doesn't wait for a value, and an
    // empty text would become 0 in Number.
    await expect(count(page, '待付款')).toHaveText(/\d/);
    const waiting = await count(page, '待付款').innerText();
    await tap(page, '待付款');
    await arrives(page, /order\/index\/index\?status=1$/);
    // The figure must equal the number of orders that can be paid: with "3" on the button, three
    // pay buttons are expected. Without exact, names that merely contain 付款 would be counted as
    // well.
    await expect(top(page).getByRole('button', { name: '付款', exact: true })).toHaveCount(Number(waiting));
    await page.goBack();
    await tap(page, '售后');
    await arrives(page, /order\/refund\/index$/);
    await page.goBack();
    await tap(page, /\d\s*商城积分$/);
    await arrives(page, /integral-detail$/);
    await page.goBack();
    await tap(page, '充值有礼');
    await arrives(page, /balance\/recharge$/);
  });

test('a visitor gets the login prompt, is logged in on the page, and leaves no data after the logout', async ({
  page,
}) => {
  await open(page, MINE);
  await expect(count(page, '卡券')).toHaveText('0');
  // This button works without a login, unlike the four in the loop below.
  await tap(page, '客服');
  await arrives(page, /web\/web/);
  await page.goBack();
  const prompt = page.getByRole('dialog', { name: '登录提示' });
  // Closing the prompt must leave the visitor on the same page, since the next button is tapped
  // there without opening it again.
  for (const name of ['待付款', '余额', '商城地址', '充值有礼']) {
    await tap(page, name);
    await prompt.getByRole('button', { name: '关闭' }).click();
  }

  await open(page, CENTER);
  await tap(page, '登录/注册');
  const sheet = page.getByRole('dialog', { name: `欢迎登录${appName}` });
  await agree(sheet);
  await sheet.getByRole('button', { name: '本机号码一键登录' }).click();
  await expect(top(page).getByText('注册时间：')).toBeVisible();
  // The address still ends with CENTER, so the login took place in the sheet and led to no other
  // page.
  await arrives(page, new RegExp(`${CENTER}$`));
  await expect(count(page, '余额')).toHaveText(/\d\.\d\d$/);
  await expect(count(page, '待付款')).toBeVisible();

  await open(page, 'pages/setting/index/index');
  await tap(page, '退出登录');
  await page.getByRole('dialog').getByRole('button', { name: '退出登录' }).click();
  await toast(page, '退出登录');
  // The logged-in balance had two decimals; the plain 0 shows that the amount is gone. The figure
  // of unpaid orders disappears altogether. CENTER is opened afterwards to see that it has
  // forgotten the user, too.
  await expect(count(page, '余额')).toHaveText('0');
  await expect(count(page, '待付款')).toBeHidden();
  await open(page, CENTER);
  await expect(button(page, '登录/注册')).toBeVisible();
  await expect(button(page, /我的足迹/).first()).toContainText('0');
});

test('the older form follows its switches, and shows its blocks below the resident, too', async ({
  page,
}) => {
  const entry = (name: string, link_url: string) => ({ name, link_url, icon_url: '', open_type: 'navigate' });
  // This form is one object with a key for each block, while the tests below pass a list of blocks
  // with ids. The switches come as the number 1 and as the text '1', and both must turn a block
  // on. The 0 of account_bar hides the balance.
  await replaceCenter(page, {
    is_foot_bar_status: 1,
    foot_bar: [{ name: '我的收藏', icon_url: '' }],
    account_bar: { status: 0 },
    is_order_bar_status: '1',
    order_bar: [entry('待评价', '/pages/order/index/index?status=4')],
    is_menu_status: 1,
    menu_title: '',
    menu_style: '1',
    menus: [
      entry('入驻商', '/pages/shop/shop'),
      { ...entry('客服', '/pages/about/index/index'), group: '帮助' },
    ],
  });
  await openAs(page, await register(page), CENTER);
  await expect(button(page, /我的收藏/)).toBeVisible();
  await expect(button(page, /余额$/)).toBeHidden();
  // With a list, toHaveText compares all headings in order, so one heading more or less would
  // fail. The second heading comes from the group of the last menu entry.
  await expect(top(page).getByRole('heading')).toHaveText(['我的订单', '帮助']);
  await tap(page, '客服');
  await arrives(page, /about\/index\/index$/);
  await page.goBack();
  await tap(page, '入驻商');
  await arrives(page, /shop\/shop$/);

  // The replaced answer is still in force, yet the same names lead elsewhere on this page: 入驻商 to
  // mch/login/login instead of shop/shop, and 客服 to web/web instead of about/index/index.
  await open(page, MINE);
  await expect(button(page, '我的成员')).toBeVisible();
  await expect(top(page).getByRole('heading', { name: '菜单栏' })).toBeVisible();
  await expect(button(page, /我的收藏/)).toBeHidden();
  await tap(page, '入驻商');
  await arrives(page, /mch\/login\/login$/);
  await page.goBack();
  await tap(page, '客服');
  await arrives(page, /web\/web/);
});

test('an operator chooses colours and blocks, and blocks of other pages are ignored', async ({ page }) => {
  await replaceCenter(page, [
    { id: 'background', data: { backgroundColor: '#102030' } },
    { id: 'account', data: { mode: 1, integral: 1, integral_color: '#ffeedd', integer_page_url: '' } },
    { id: 'video', data: { url: '/film.mp4' } },
    { id: 'search', data: { placeholder: '搜索' } },
  ]);
  await open(page, CENTER);
  // Browsers report computed colours as decimal rgb: ff, ee and dd are 255, 238 and 221. In the
  // same way #102030 becomes 16, 32, 48.
  await expect(button(page, /积分$/)).toHaveCSS('background-color', 'rgb(255, 238, 221)');
  await expect(top(page).locator('.page')).toHaveCSS('background-color', 'rgb(16, 32, 48)');
  // Stands after the colours, which prove that the blocks are drawn. On a page that is still
  // empty, a count of 0 would pass at once.
  await expect(top(page).locator('video, input')).toHaveCount(0);
});

test("missing settings have defaults: the steps of orders, and the user's name", async ({ page }) => {
  await replaceCenter(page, [
    { id: 'user', data: {} },
    { id: 'order', data: { mode: 1 } },
    { id: 'banner', data: { banners: [{ picUrl: '/images/mall/menu/recharge.png', title: '充值有礼' }] } },
    { id: 'goods', data: { showCat: true, list: [{ id: 1, name: '藤篮', cover_pic: '', price: 25.9 }] } },
  ]);
  // Lets the server answer and changes just two things: options is taken out by the destructuring,
  // and platform becomes 'app'. The remaining data stays real, so the login works as usual.
  await page.route(/user_info/, async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    const { options: _options, ...data } = json.data;
    await route.fulfill({ response, json: { ...json, data: { ...data, platform: 'app' } } });
  });
  await openAs(page, await register(page), CENTER);
  await expect(top(page).getByText('注册时间：')).toBeVisible();
  // Checked after the registration date is visible, as a button also counts as hidden while the
  // user is still loading.
  await expect(button(page, '更新资料')).toBeHidden();
  await expect(button(page, '充值有礼').locator('img')).toHaveAttribute('src', /recharge/);
  await expect(top(page).getByRole('article')).toContainText('¥25.90');
  // The order block names no steps, so this button comes from the defaults. It leads to the order
  // list with status 5, not to the refund page as in the first test.
  await tap(page, '售后');
  await arrives(page, /order\/index\/index\?status=5$/);
});

test('a mall without settings has the default user center', async ({ page }) => {
  // Without an argument user_center is undefined, and JSON leaves such keys out: the page receives
  // an empty config.
  await replaceCenter(page);
  await openAs(page, await register(page), CENTER);
  await expect(top(page).getByText('注册时间：')).toBeVisible();
  await expect(button(page, '待付款')).toBeVisible();
  await tap(page, '我的表单');
  await arrives(page, /diy\/list\/list$/);
});

test('name and picture are restored from the WeChat account', async ({ page }) => {
  const phone = newPhone();
  // Built from the new phone number, so that each run has an account of its own.
  const key = `outside ${phone}`;
  const { request } = page;
  // The steps depend on each other: the vouched account gives a code, the code gives a token and
  // an id, and the token allows binding the phone with the code sent to it.
  const vouched = await request.post('/local/outside', { form: { provider: 'weixin', key } });
  const { code } = (await vouched.json()).data;
  const { token, id } = (
    await (await request.post('/wx/loginbypt', { data: inFull('/wx/loginbypt', { code }) })).json()
  ).data;
  await request.get(`/send/${phone}`);
  const bound = { phone, code: await smsCode(page, phone), openid: key };
  await request.post('/wx/phonebinding', { headers: { token }, data: bound });
  // Runs in the browser before the page's own scripts, so the stored login is there when the app
  // starts. The function can't see variables of the test, which is why the three values are passed
  // as an argument. They are written as JSON, so even a plain text is stored with quotes.
  await page.addInitScript(
    ([key, token, id]) => {
      const stored = { outsideAccount: key, accessToken: token, userInfo: { id, nickName: '' } };
      for (const [name, value] of Object.entries(stored)) localStorage.setItem(name, JSON.stringify(value));
    },
    [key, token, id],
  );
  await open(page, CENTER);
  const refresh = async (answer: string) => {
    await tap(page, '更新资料');
    await page
      .getByRole('dialog', { name: `允许${appName}` })
      .getByRole('button', { name: answer })
      .click();
  };
  // The first answer picks an account other than the one bound above and must be refused; the
  // second one is accepted.
  await refresh('以“林晓梅”登录');
  await toast(page, '请使用您登录时的账号');
  await refresh('以“青山”登录');
  await toast(page, '资料已更新');
  await expect(top(page).getByText('青山')).toBeVisible();
  await open(page, MINE);
  await expect(top(page).getByText('青山')).toBeVisible();
});
