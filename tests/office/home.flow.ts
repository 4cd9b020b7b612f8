/*
 * Tests the home and settings pages of both offices, that of a merchant's shop and that of the
 * mall itself. Many tests run in parallel on the same shop and mall, so several of them answer a
 * request in the browser through `page.route` instead of changing what the server holds. Such a
 * handler can also hold back the answer while the test goes on using the page, which is how input
 * during a save is checked.
 */
import { expect, test } from '@playwright/test';
import { answered, button, copied, fault, isAt, openAs, openOfficeAs, people, tap, toast, top } from '../app';
import { shownToKeep } from '../poster';

test("a merchant sees today's figures, and turns on messages about new orders", async ({ page, context }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await openOfficeAs(page, people.merchant);
  await expect(top(page).getByRole('region', { name: '今日成交(元)' })).toContainText(/\d+\.\d\d/);

  // Reads the number anew at each call, so `expect.poll` can repeat it until the page has caught
  // up.
  const left = async () =>
    Number(
      (await top(page)
        .getByText(/^还能收 \d+ 条$/)
        .textContent())!.match(/\d+/)![0],
    );
  // Parallel tests place orders in this shop, which use these messages up.
  const added = page.waitForResponse(/add_form_id/);
  await tap(page, '增加');
  const { data } = await (await added).json();
  // The page is compared with the number in the server's answer. Adding to an earlier reading
  // could fail, as other tests use messages up in the meantime.
  await expect.poll(left).toBe(Number(data.form_id_count));

  await top(page).getByRole('button', { name: '电脑后台' }).click();
  await page.getByRole('button', { name: '复制网址' }).click();
  await toast(page, '复制成功');
  await copied(page, new URL('/service/office', page.url()).href);

  const computer = await context.newPage();
  await computer.goto('/service/office');
  const code = await computer.locator('code').textContent();
  await page.bringToFront();
  await page.getByRole('button', { name: '扫码登录' }).click();
  // There is no camera to scan with, so the code shown in the other tab is typed in.
  await top(page).getByPlaceholder('或输入二维码的内容').fill(code!);
  await tap(page, '确定');
  await isAt(page, 'plugins/mch/mch/web-login/web-login');
  await page.goBack();

  await tap(page, '数据');
  await top(page).getByRole('tab', { name: '近30天' }).click();
  await expect(top(page).getByRole('listitem')).toHaveCount(10);
  await page.goBack();

  await tap(page, '店铺码');
  await tap(page, '保存图片');
  expect(await shownToKeep(page)).not.toHaveLength(0);
});

test('without a login to the shop, its home shows the login page', async ({ page }) => {
  await openAs(page, people.resident, 'plugins/mch/mch/myshop/myshop');
  await isAt(page, 'plugins/mch/mch/login/login');
});

test('a shop that the mall has closed shows a message, and then its login page', async ({ page }) => {
  // Only the status in the answer is altered. The shop stays open on the server, where other tests
  // use it.
  await page.route(/manage_index/, async (answered) => {
    const answer = await answered.fetch();
    const body = await answer.json();
    body.data.detail.status = '0';
    await answered.fulfill({ json: body });
  });
  await openOfficeAs(page, people.merchant);
  const messageDialog = page.getByRole('alertdialog').filter({ hasText: '店铺已被关闭！请联系管理员' });
  await messageDialog.getByRole('button', { name: '确定' }).click();
  await isAt(page, 'plugins/mch/mch/login/login');
  // The login page of a closed shop still offers the way to its balance.
  await expect(top(page).getByRole('button', { name: /^账户余额/ })).toBeVisible();
});

test("a shop's hours are chosen range by range, and buyers see when it opens again", async ({ page }) => {
  await openOfficeAs(page, people.merchant);
  await tap(page, '店铺设置');
  const isOpen = top(page).getByRole('switch', { name: '营业中' });
  // The switch is turned off, a date is confirmed, and the switch is turned on again. The settings
  // end up as they began, which the page has to recognise.
  await isOpen.click();
  await top(page)
    .getByRole('button', { name: /^恢复营业/ })
    .click();
  await page.getByRole('dialog', { name: '恢复营业的日期' }).getByRole('button', { name: '确定' }).click();
  await isOpen.click();
  // Nothing was changed, so the page doesn't ask.
  await tap(page, '返回');
  await tap(page, '店铺设置');

  await top(page).getByLabel('联系电话').fill('12');
  await tap(page, '保存');
  await fault(page, '请输入正确的联系电话');
  await top(page).getByLabel('联系电话').fill('010-01234506');
  // The shop is closed without a date this time. The save is refused, and the input stays unsaved,
  // so going back asks.
  await isOpen.click();
  await tap(page, '保存');
  await fault(page, '请选择恢复营业的日期');
  await tap(page, '返回');
  await page.getByRole('alertdialog').getByRole('button', { name: '继续编辑' }).click();
  await isOpen.click();

  await top(page)
    .getByRole('button', { name: /^营业时间/ })
    .click();
  const sheet = page.getByRole('dialog', { name: '选择时间段' });
  await tap(page, '增加时间段');
  await sheet.getByRole('button', { name: '确认' }).click();
  await expect(button(page, '08:00:00-20:00:00')).toBeVisible();
  // The sheet proposes the same hours again, 08:00 to 20:00, which overlap with the first range.
  // It stays open after the refusal and has to be cancelled.
  await tap(page, '增加时间段');
  await sheet.getByRole('button', { name: '确认' }).click();
  await toast(page, '营业时间段不能重叠');
  await sheet.getByRole('button', { name: '取消' }).click();
  await expect(button(page, '删除时间段2')).toBeHidden();
  await tap(page, '删除时间段1');
  await tap(page, '保存');
  await toast(page, '保存成功');
  const hours = top(page).getByRole('button', { name: /^营业时间/ });
  // Without any range, the shop counts as open all day.
  await expect(hours).toContainText('全天');

  // A range that is removed while the settings are being saved comes back.
  await hours.click();
  await tap(page, '增加时间段');
  await sheet.getByRole('button', { name: '确认' }).click();
  await page.route(/open_time/, async (route) => {
    // Reading the hours still reaches the server. The save is answered here, after the range has
    // been removed, so the hours of the shop don't change for other tests.
    if (route.request().method() === 'GET') return route.fallback();
    await tap(page, '删除时间段1');
    await route.fulfill({ json: { code: 0, msg: '', data: null } });
  });
  await tap(page, '保存');
  await expect(hours).toContainText('08:00');
});

test('settings changed during a save are unsaved, and the page asks before it is left', async ({ page }) => {
  await openAs(page, people.admin, 'pages/app_admin/setting/setting');
  const mobile = top(page).getByLabel('联系电话');
  const question = page.getByRole('alertdialog');
  const leave = () => top(page).getByRole('button', { name: '首页' }).click();
  /**
   * Saves the settings and does something before the answer comes. The server isn't changed, as parallel tests read the
   * number.
   */
  async function saveDuring(meanwhile: () => Promise<unknown>) {
    // Resolves once the answer has been given, which is after `meanwhile` is done.
    const saved = new Promise<void>((resolve) => {
      // The slash in the address may be encoded, so both spellings are matched.
      void page.route(/app_admin(%2F|\/)config/, async (route) => {
        if (route.request().method() === 'GET') return route.fallback();
        await meanwhile();
        await route.fulfill({ json: { code: 0, msg: '', data: null } });
        resolve();
      });
    });
    await tap(page, '保存');
    await saved;
    await answered(page);
  }
  await mobile.fill('010-01234560');
  // The number ending in 60 is sent, and 61 is typed before the answer. The save must not count 61
  // as saved, so leaving asks.
  await saveDuring(() => mobile.fill('010-01234561'));
  await leave();
  await question.getByRole('button', { name: '继续编辑' }).click();
  // Of several matching routes Playwright runs the newest first, so this save gets its own handler
  // and not that of the first call. The question appears while the save is running, and goes away
  // by itself once the answer shows that nothing is unsaved.
  await saveDuring(async () => {
    await leave();
    await expect(question).toBeVisible();
  });
  await expect(question).toBeHidden();
  await isAt(page, 'pages/app_admin/setting/setting');
});

test("the mall's operator sees what is waiting, and sets the phone number of all pages", async ({ page }) => {
  await openAs(page, people.admin, 'pages/app_admin/index/index');
  // The number of waiting withdrawals depends on other tests, so any number will do.
  await expect(top(page).getByRole('button', { name: /^提现审核，\d+条待处理$/ })).toBeVisible();
  await top(page).getByRole('button', { name: '设置' }).click();
  await isAt(page, 'pages/app_admin/setting/setting');
  await expect(top(page).getByLabel('联系电话')).toHaveValue('010-01234567');
  // Saves the number that is already there, so tests that read it in parallel aren't disturbed.
  await tap(page, '保存');
  await toast(page, '保存成功');
});
