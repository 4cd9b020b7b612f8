/*
 * Plays through hasty taps: during an animation, twice in a row, or while another page, sheet or
 * row is taking the place of the first. Most tests measure a place on the screen first and then
 * tap that point through the touchscreen, because a locator's click would wait until its target is
 * still and uncovered. slowDown widens the gaps in which such taps can go wrong. Many checks
 * follow a fixed pause, since an expectation that nothing happens would otherwise pass before
 * anything could.
 */
import { expect, test, type Locator, type Page } from '@playwright/test';
import { answered, isAt, openAs, people, register, settled, swipe, tap, toFront, top } from '../app';

/** Slows the processor down: on slow phones users tap before a page is still. */
async function slowDown(page: Page) {
  const phone = await page.context().newCDPSession(page);
  await phone.send('Emulation.setCPUThrottlingRate', { rate: 6 });
}

/** Taps the middle of an element, and again after each of the `times` in ms. */
async function tapMiddle(page: Page, what: Locator, ...times: number[]) {
  // The box is measured once, before the first tap. Later taps hit the same point, whatever lies
  // there by then.
  const { x, y, width, height } = (await what.boundingBox())!;
  // The waits all start together, so each time counts from the first tap: 400, 800, 1200 gives
  // taps at about 0, 0.4, 0.8 and 1.2 seconds.
  const taps = [0, ...times].map(async (time) => {
    await page.waitForTimeout(time);
    await page.touchscreen.tap(x + width / 2, y + height / 2);
  });
  await Promise.all(taps);
}

test('confirming a picker while its wheel still turns takes the value at which it stops', async ({
  page,
}) => {
  await openAs(page, people.owner, 'pages/recycle-bin/site-management/site-management');
  await tap(page, '营业时间');
  await slowDown(page);
  // Waits for the sheet to settle before the swipe, but not after it: the next tap has to come
  // while the wheel is still turning.
  const roll = async (sheet: Locator) => {
    await settled(page);
    await swipe(page, sheet.getByRole('option', { selected: true }).first(), 'up');
    await page.waitForTimeout(300);
  };

  const begins = top(page).getByRole('button', { name: /^开始营业/ });
  const before = await begins.textContent();
  await begins.click();
  const times = page.getByRole('dialog', { name: '选择营业时间' });
  await roll(times);
  await tapMiddle(page, times.getByRole('button', { name: '确定' }));
  await expect(begins).not.toHaveText(before!);

  const days = top(page).getByRole('button', { name: '营业天数' });
  const daysBefore = await days.textContent();
  await days.click();
  await roll(page.getByRole('dialog', { name: '选择营业天数' }));
  // This sheet is left by a tap at a fixed point near the top of the screen instead of its button,
  // and the new value must be taken all the same.
  await page.touchscreen.tap(200, 100);
  await expect(days).not.toHaveText(daysBefore!);
});

test("a double tap that closes a dialog doesn't tap the page below", async ({ page }) => {
  await openAs(page, people.owner, 'plugins/community/index/index');
  await top(page).getByRole('tab', { name: '进行中' }).click();
  await tap(page, '当季鲜货团的商品');
  const goods = top(page).getByRole('switch', { name: /^奶油草莓/ });
  await expect(goods).toBeChecked();
  await tap(page, '推广到群聊');
  await settled(page);
  await slowDown(page);
  // Both taps aim at the switch that lies under the dialog, 150 ms apart. The first one closes the
  // dialog. If the second got through, the switch would change and 设置中 would appear.
  await tapMiddle(page, goods, 150);
  await expect(page.getByRole('dialog')).toBeHidden();
  await settled(page);
  await expect(page.getByText('设置中')).toBeHidden();
  await expect(goods).toBeChecked();
});

test("tapping on in the same rhythm doesn't submit the page that has opened meanwhile", async ({ page }) => {
  let sent = 0;
  // Counts the attempts to send a review and aborts each, so that none reaches the server. The
  // comma makes the handler return the promise of abort.
  await page.route('**/goodsComment/addGoodsComment', (route) => (sent++, route.abort()));
  await openAs(page, people.resident, 'pages/shop/order/pay-succeed-order-detail?orderId=1');
  const review = top(page).getByRole('button', { name: '评价', exact: true });
  await review.waitFor();
  await answered(page);
  // Four taps fall on the place of the first button while the review page opens. None of them may
  // send a review.
  await tapMiddle(page, review, 400, 800, 1200);
  await isAt(page, 'pages/shop/shop-comment/vorn-comments');
  expect(sent).toBe(0);
  // After a pause, one deliberate tap on the submit button must count, so the page may not ignore
  // taps for good.
  await page.waitForTimeout(700);
  await tapMiddle(page, top(page).getByRole('button', { name: '发表评论' }));
  await expect.poll(() => sent).toBe(1);
});

test('a field accepts the focus as soon as it is visible', async ({ page }) => {
  await openAs(page, await register(page), 'pages/address/address');
  await slowDown(page);
  await tap(page, '手动添加');
  const name = top(page).getByPlaceholder('请输入姓名');
  await name.waitFor();
  // Taps without waiting for the page to settle: the tap must give the focus although the page may
  // still be moving in.
  await tapMiddle(page, name);
  await expect(name).toBeFocused();
  await page.keyboard.type('li');
  await expect(name).toHaveValue('li');
});

test("a tap on a sheet that has just opened doesn't reach the field below", async ({ page }) => {
  await openAs(page, await register(page), 'pages/address/address-edit');
  await tap(page, /^所在地区/);
  const wheels = page.getByRole('dialog', { name: '所在地区' });
  await wheels.waitFor();
  const name = top(page).getByPlaceholder('请输入姓名');
  // The name field lies under the sheet, and its place is tapped as soon as the sheet is visible.
  // The tap may neither focus the field nor close the sheet.
  await tapMiddle(page, name);
  await settled(page);
  await expect(name).not.toBeFocused();
  await expect(wheels).toBeVisible();
});

test("a double tap on a button that opens a sheet doesn't tap the sheet", async ({ page }) => {
  await openAs(page, await register(page), 'plugins/advance/index/index');
  await top(page).getByRole('button', { name: '羊羔绒短外套' }).click();
  const deposit = top(page).getByRole('button', { name: /^支付定金/ });
  await expect(deposit).toBeVisible();
  // This button has appeared where the last tap was, and so ignores taps a little longer.
  await deposit.click({ trial: true });
  // The first tap opens the sheet, and the second comes 400 ms later at the same point, where the
  // sheet may lie by then.
  await tapMiddle(page, deposit, 400);
  const sheet = page.getByRole('dialog', { name: '选择规格' });
  // The sheet would count as visible even while a wrong tap was closing it, so the check waits a
  // second.
  await page.waitForTimeout(1000);
  await expect(sheet).toBeVisible();
  // Tapping the number selects it, so that typing replaces it.
  const pieces = sheet.getByRole('spinbutton');
  await tapMiddle(page, pieces);
  await page.keyboard.type('2');
  await expect(pieces).toHaveValue('2');
  await tapMiddle(page, sheet.getByRole('button', { name: '支付定金' }));
  await expect(page.getByRole('dialog', { name: '支付方式' })).toBeVisible();
});

test("a tap doesn't count if the list has just moved another row under the finger", async ({ page }) => {
  let paid = 0;
  await page.route(/app_admin(%2F|\/)cash/, async (route) => {
    const response = await route.fetch();
    const { data, ...rest } = await response.json();
    // Takes the server's real answer and drops the first `paid` rows: slice(0) keeps the whole
    // list, slice(1) removes the first row. Status and headers stay those of the response.
    await route.fulfill({ response, json: { ...rest, data: { ...data, list: data.list.slice(paid) } } });
  });
  await openAs(page, people.admin, 'pages/app_admin/cash/cash');
  const rows = top(page).getByRole('article');
  const first = rows.first().getByRole('button', { name: '通过' });
  await first.waitFor();
  await answered(page);
  await settled(page);
  await slowDown(page);
  // The number of rows and the place of the first button are read before the list changes.
  // Afterwards another row's button lies at the same point.
  const [before, { x, y }] = [await rows.count(), (await first.boundingBox())!];
  const question = page.getByRole('dialog');

  // Another operator has paid the first one meanwhile.
  paid = 1;
  await toFront(page);
  // This checks inside the browser, so that the tap follows as closely as possible on the moment
  // at which the row disappears.
  await page.waitForFunction(
    (count) => document.querySelectorAll('.page:not(.covered) article').length < count,
    before,
  );
  await page.touchscreen.tap(x + 20, y + 20);
  await page.waitForTimeout(1000);
  await expect(question).toBeHidden();
  // The same point is tapped again a second later. Now the row has been there long enough, and the
  // tap must open the question.
  await page.touchscreen.tap(x + 20, y + 20);
  await expect(question).toBeVisible();
});

test("a double tap on a sheet's button doesn't submit the form below", async ({ page }) => {
  await openAs(page, await register(page), 'pages/recycled-goods/recycle-form/recycle-form');
  await slowDown(page);
  // Tries three gaps between the two taps, as the second one may come before or after the sheet
  // has gone. Each round adds another item, which is why the check below takes the first of the
  // delete buttons.
  for (const time of [350, 450, 550]) {
    await tap(page, /添加物品/);
    await top(page).getByRole('tab', { name: '金属' }).click();
    await tap(page, '易拉罐');
    await tap(page, '1-5kg');
    const add = top(page).getByRole('button', { name: '添加', exact: true });
    await settled(page);
    await tapMiddle(page, add, time);
    await expect(top(page).getByRole('button', { name: /^删除/ }).first()).toBeVisible();
    await page.waitForTimeout(500);
    // The pause gives a wrongly submitted form time to complain. An absent window.said and an
    // empty one both become an empty array here.
    expect(await page.evaluate(() => [...(window.said ?? [])])).toEqual([]);
  }
});

test('the later of two taps counts, even if the page of the first one loads later', async ({ page }) => {
  await openAs(page, people.resident);
  await settled(page);
  // Holds each matching file back for 1.5 seconds. The second tap comes about 0.5 seconds after
  // the first, so the files of the first page can still be on their way then.
  await page.route(/assets/, async (route) => {
    await page.waitForTimeout(1500);
    await route.fallback();
  });
  await tapMiddle(page, top(page).getByRole('button', { name: '政务服务' }));
  await page.waitForTimeout(500);
  await tapMiddle(page, top(page).getByRole('button', { name: '临时码' }));
  const code = page.getByRole('dialog').getByLabel(/^\d{4}$/);
  await expect(code).toBeVisible();
  // By now the files requested by the first tap have arrived as well. They must not replace the
  // code that the second tap has opened.
  await page.waitForTimeout(2000);
  await expect(code).toBeVisible();
});

test('a tap on another tab corrects a wrong one at once', async ({ page }) => {
  await openAs(page, people.resident);
  await settled(page);
  await slowDown(page);
  // Looks the place up in advance and returns a function that just taps, so that no search delays
  // the second tap.
  const at = async (name: string) => {
    const { x, y } = (await top(page).getByRole('button', { name, exact: true }).boundingBox())!;
    return () => page.touchscreen.tap(x + 20, y + 20);
  };
  const [wrong, right] = [await at('商城'), await at('我的')];
  // The right tab is tapped 120 ms after the wrong one, without waiting for the wrong page to
  // open.
  await Promise.all([wrong(), page.waitForTimeout(120).then(right)]);
  await isAt(page, 'pages/my/my');
});
