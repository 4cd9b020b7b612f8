/*
 * Tries the shared widgets on one workshop page that shows them side by side: dialogs, pickers,
 * filters, the scanner, the header, tab bars and banners. Each test opens that page afresh and
 * works on its own. Besides the values that the widgets hand back, the tests follow the keyboard
 * focus and the browser's history, because a popup must return the focus to its row and use up one
 * step back before its page does.
 */
import { expect, test } from '@playwright/test';
import { copied, isAt, open, openAs, people, tapAnywhere, toast, top } from '../app';

const SHEET = 'workshop/widgets/widgets';

test('the layout shows error reports, coupons and loading overlays over the page', async ({
  page,
  context,
}) => {
  // Without these permissions the browser can refuse the page access to the clipboard, to which
  // the error report is copied.
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await open(page, SHEET);
  const frame = top(page).locator('.frame');

  await tapAnywhere(page, '错误报告');
  const report = page.getByRole('alertdialog', { name: '出错了' });
  await report.getByRole('button', { name: '复制错误' }).click();
  await expect(report).toBeHidden();
  await copied(page, '找不到这件商品（404）');

  await tapAnywhere(page, '优惠券');
  const coupons = page.getByRole('dialog', { name: '新人礼包已到账' });
  await expect(coupons).toContainText('满59元可用');
  await coupons.getByRole('button', { name: '知道了' }).click();
  await expect(coupons).toBeHidden();

  // A loading overlay closes with its page.
  await tapAnywhere(page, '全屏加载');
  // Looks inside the frame while the page is open, but on the whole page after leaving it: the
  // overlay must not remain over the next page either.
  await expect(frame.getByText('加载中...')).toBeVisible();
  await page.evaluate(() => (location.hash = '#/pages/guide/guide'));
  await isAt(page, 'pages/guide/guide');
  await expect(page.getByText('加载中...')).toBeHidden();
});

test("pasted HTML doesn't extend beyond the page, and its lines don't overlap", async ({ page }) => {
  await open(page, SHEET);
  const text = top(page).locator('.text').filter({ hasText: '粘贴的大字' });
  const { right } = await text.evaluate((box) => box.getBoundingClientRect());
  // Measures every element inside the pasted text. The one that reaches furthest to the right may
  // end at most where the box itself ends.
  const ends = await text.evaluate((box) =>
    [...box.querySelectorAll('*')].map((one) => one.getBoundingClientRect().right),
  );
  expect(Math.max(...ends)).toBeLessThanOrEqual(right);
  // The computed line height comes as a text like "36px", from which parseFloat takes 36. The word
  // "normal" would give NaN and fail the comparison.
  const line = await text
    .getByText('粘贴的大字')
    .evaluate((one) => parseFloat(getComputedStyle(one).lineHeight));
  expect(line).toBeGreaterThan(30);
});

test('a popup takes the keyboard focus, and returns it', async ({ page }) => {
  await open(page, SHEET);
  const row = page.getByRole('button', { name: /^所在小区/ });
  await row.focus();
  await page.keyboard.press('Enter');
  const sheet = page.getByRole('dialog', { name: '选择小区' });
  // The heading gets the focus first. Shift+Tab then goes backwards from the start of the sheet,
  // and the element it reaches must still lie inside the sheet, not on the page behind it.
  await expect(sheet.getByRole('heading')).toBeFocused();
  await page.keyboard.press('Shift+Tab');
  await expect(sheet.locator(':focus')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(sheet).toBeHidden();
  await expect(row).toBeFocused();

  // Escape must close the menu too, though this one was opened by a tap and not from a focused
  // row.
  await tapAnywhere(page, '操作菜单');
  const ways = page.getByRole('dialog', { name: '头像' });
  await expect(ways).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(ways).toBeHidden();
});

test('"back" closes a popup before its page, but a typed address leaves both', async ({ page }) => {
  await open(page, 'pages/index/index');
  // Changing the hash adds a step to the history without loading the app again, so there is a page
  // below to which "back" could wrongly lead.
  await page.evaluate((route) => (location.hash = `/${route}`), SHEET);
  const row = page.getByRole('button', { name: /^所在小区/ });
  const sheet = page.getByRole('dialog', { name: '选择小区' });
  await row.click();
  // Waits for the focus, and not just for the sheet, so that the popup is fully open before "back"
  // is pressed.
  await expect(sheet.getByRole('heading')).toBeFocused();
  await page.goBack();
  await expect(sheet).toBeHidden();
  await isAt(page, SHEET);
  await row.click();
  await expect(sheet.getByRole('heading')).toBeFocused();
  // With the popup open, a new address must lead straight to its page. It may not be used up by
  // closing the popup.
  await page.evaluate(() => (location.hash = '/pages/owner/login/login'));
  await isAt(page, 'pages/owner/login/login');
});

test('rows open pickers for a text or a time', async ({ page }) => {
  await open(page, SHEET);
  await page.getByRole('button', { name: /^活动类型/ }).click();
  const kinds = page.getByRole('dialog', { name: '请选择活动类型' });
  await kinds.getByRole('option', { name: '热门' }).click();
  await kinds.getByRole('button', { name: '确定' }).click();
  // The row has the focus again, with its new value in its name. The Enter below relies on that to
  // open the picker once more.
  await expect(page.getByRole('button', { name: '活动类型 热门' })).toBeFocused();

  // The same by keys alone, as users of screen readers do.
  await page.keyboard.press('Enter');
  const chosen = kinds.getByRole('option', { selected: true });
  await expect(kinds.getByRole('heading')).toBeFocused();
  // Two Tabs lead from the heading into the wheel, and two arrows move from 热门 to 线上. `chosen` is
  // looked up anew at each check, so it follows the selection.
  for (const key of ['Tab', 'Tab', 'ArrowDown', 'ArrowDown']) await page.keyboard.press(key);
  await expect(chosen).toHaveText('线上');
  await expect(chosen).toBeFocused();
  await expect(chosen).toHaveCSS('outline-style', 'solid');
  // One Tab leaves the wheel for the button that confirms, and Enter presses it.
  for (const key of ['Tab', 'Enter']) await page.keyboard.press(key);
  await expect(page.getByRole('button', { name: '活动类型 线上' })).toBeFocused();

  await page.getByRole('button', { name: /^开始时间/ }).click();
  await page.getByRole('dialog', { name: '请选择开始时间' }).getByRole('button', { name: '确定' }).click();
  await expect(page.getByRole('button', { name: /^开始时间 \d{4}-\d\d-\d\d \d\d:\d\d$/ })).toBeVisible();
});

test('orders can be filtered by a named period, or by chosen days', async ({ page }) => {
  await open(page, SHEET);
  const row = page.getByRole('button', { name: /^下单时间/ });
  const sheet = page.getByRole('dialog', { name: '选择时间' });
  await row.click();
  await sheet.getByRole('button', { name: '今日' }).click();
  await expect(sheet).toBeHidden();
  // \1 repeats the day found first, so both ends must lie on the same day, as in 2027-01-05 00:00
  // 至 2027-01-05 23:59.
  await expect(row).toContainText(/(\d{4}-\d\d-\d\d) 00:00 至 \1 23:59\s*今日/);

  await row.click();
  await sheet.getByRole('button', { name: '自定义' }).click();
  await sheet.getByRole('button', { name: /^结束时间/ }).click();
  const wheels = page.getByRole('dialog', { name: '结束时间' });
  await wheels.getByRole('option', { name: '22时' }).click();
  await wheels.getByRole('button', { name: '确定' }).click();
  await sheet.getByRole('button', { name: '确定' }).click();
  // The wheel offers hours, and the chosen hour is included to its last minute: 22时 becomes 22:59.
  await expect(row).toContainText(/00:00 至 \S+ 22:59\s*自定义/);

  // Closing the sheet without confirming must leave the chosen period as it was.
  await row.click();
  await sheet.getByRole('button', { name: '关闭' }).click();
  await expect(sheet).toBeHidden();
  await expect(row).toContainText('自定义');
});

test('a code is scanned into its field', async ({ page }) => {
  await open(page, SHEET);
  await page.getByRole('button', { name: '扫一扫' }).click();
  // The scanner also accepts a code by keyboard, which spares the test a camera. Enter hands the
  // code to the field that opened the scanner.
  await page.getByPlaceholder('输入二维码').fill('SF1234567890');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('textbox', { name: '快递单号' })).toHaveValue('SF1234567890');
});

test('the header bar shares a page by its own address', async ({ page, context, baseURL }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await open(page, SHEET);
  await tapAnywhere(page, '分享');
  await toast(page, '链接已复制，快去发给好友吧');
  // The copied address must lead to this page, not to the start page of the app.
  await copied(page, `${baseURL}/#/${SHEET}`);
});

test("the app's tab bar opens other pages, and a bar in its own page's frame doesn't", async ({ page }) => {
  await open(page, SHEET);
  const bars = page.getByRole('navigation', { name: '主导航' });
  // The page shows two bars with the same name. The second one is part of the workshop's frame and
  // must not navigate, while the first is the app's own.
  await bars.nth(1).getByRole('button', { name: '首页' }).click();
  await isAt(page, SHEET);
  await bars.nth(0).getByRole('button', { name: '商城' }).click();
  await isAt(page, 'pages/mall-index/mall-index');
});

test('pictures report taps, and banners open their links', async ({ page }) => {
  await openAs(page, people.resident, SHEET);
  await page.locator('.strip .shown button').click();
  await toast(page, '打开活动');
  // Banners stop while a dialog is open, and the workshop shows two.
  for (const answer of ['复制错误', '再想想']) await page.getByRole('button', { name: answer }).click();
  const banner = page.locator('.banner').first();
  // If a banner is tapped as it begins to move, the picture counts that was mostly visible then.
  const next = await banner.evaluate(async (banner) => {
    // Waits frame by frame until the banner begins to move, then stops the movement 50 ms after
    // its start. The tap thus begins at a known point, however fast the machine is.
    const moves = () => banner.querySelector('.van-swipe__track')!.getAnimations();
    while (!moves().length) await new Promise(requestAnimationFrame);
    for (const move of moves()) {
      move.pause();
      move.currentTime = 50;
    }
    // Lets the movement jump to its end when the finger is lifted, so that another picture lies
    // there by the time the click is handled.
    banner.addEventListener('pointerup', () => moves().forEach((move) => move.finish()));
    // The banner's counter reads like 2/3. The digit before the slash picks the page that must
    // open, here pages/cats/cats.
    return banner.textContent!.match(/(\d)\/3/)![1];
  });
  await banner.tap();
  const left = { 1: 'pages/foot/index/index', 2: 'pages/cats/cats', 3: 'pages/cart/cart' }[next!]!;
  await isAt(page, left);
});
