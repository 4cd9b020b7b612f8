/*
 * Tests the office's forms for goods and shops: descriptions, coupons, pictures and categories. A
 * form's unsaved data lies in `history.state.record`: `openWithRecord` puts a record there to
 * start a page as if another had opened it, and `pageResult` reads it back without leaving the
 * page. `openAbove` is for tests in which the page has to return to one below it. `pick` chooses
 * files through a dialog, while routes for the uploads delay or replace the answers, so that
 * finishing order and failures are fixed.
 */
import { expect, test, type Page, type Route } from '@playwright/test';
import { button, fault, isAt, open, openAs, openOfficeAs, people, tap, toast, top } from '../app';

/**
 * Leaves out dialogs that are hidden, so one that has closed can't make the match ambiguous.
 * Questions with the role 'alertdialog' aren't matched and are looked up separately.
 */
const dialog = (page: Page) => page.getByRole('dialog').filter({ visible: true });

/** Opens a page with a page record, as the goods form does. */
async function openWithRecord(page: Page, route: string, record: object) {
  await open(page, route);
  // Spreading the old state keeps what the router has stored there. History state survives a
  // reload, so the page then starts with the record.
  await page.evaluate((record) => history.replaceState({ ...history.state, record }, ''), record);
  await page.reload();
  await isAt(page, route.split('?')[0]!);
}
/** Opens a page over the current one, to which it returns. */
const openAbove = (page: Page, route: string) =>
  page.evaluate((hash) => (location.hash = hash), `#/${route}`);
/** The result that the page would return. */
const pageResult = (page: Page) => page.evaluate(() => history.state.record);

const picture = (name: string) => `server/images/mall/cats/${name}.png`;
async function pick(page: Page, way: string, files: string[]) {
  // Waiting starts before the click, as the event could otherwise pass unnoticed. It is awaited
  // after the click, because nothing happens until then.
  const choosing = page.waitForEvent('filechooser');
  await dialog(page).getByRole('button', { name: way, exact: true }).click();
  await (await choosing).setFiles(files);
}

test('a description is composed of texts, pictures and dividers', async ({ page }) => {
  await openAs(page, people.admin);
  await openWithRecord(page, 'pages/app_admin/goods-detail/goods-detail', {});
  await top(page).getByRole('button', { name: '快来添加内容，来介绍你的商品吧！' }).click();
  await dialog(page).getByRole('button', { name: '文本' }).click();
  // The tags must appear as typed, as plain text and not as bold type.
  await dialog(page).getByPlaceholder('请输入文本').fill('第一行\n<b>第二行</b>');
  await dialog(page).getByRole('button', { name: '确定' }).click();
  const blocks = top(page).getByRole('article');
  await expect(blocks).toHaveText([/第一行\s*<b>第二行<\/b>/]);
  // A single block has nowhere to move.
  for (const way of ['上移', '下移']) await expect(button(page, way)).toBeHidden();

  await tap(page, '插入');
  await dialog(page).getByRole('button', { name: '分割线' }).click();
  // Pictures appear below the text in the order of their choice, however long each upload takes.
  const sent: Route[] = [];
  // Collects the uploads without answering, so each one hangs until the test continues it. `void`
  // discards the number that `push` returns.
  await page.route(/upload\/file/, (route) => void sent.push(route));
  await blocks.first().getByRole('button', { name: '插入' }).click();
  await pick(page, '图片', [picture('bone'), picture('egg'), picture('bed')]);
  // Text, three pictures and the divider: the pictures take their places before any upload has
  // finished.
  await expect(blocks).toHaveCount(5);
  // Only two uploads run at a time, so that pages still load on a slow network.
  await page.waitForTimeout(500);
  expect(sent).toHaveLength(2);
  // The second upload ends first and makes room for the third. The third then goes on before the
  // first, so the order of finishing differs from the order of choice.
  await sent[1]!.continue();
  await expect.poll(() => sent.length).toBe(3);
  for (const route of [sent[2]!, sent[0]!]) await route.continue();
  const types = async () => (await pageResult(page)).blocks.map(({ type }: { type: string }) => type);
  await expect.poll(types).toEqual(['text', 'img', 'img', 'img', 'line']);

  // Playwright asks the newest matching route first, so this one takes over from the collecting
  // one without removing it. The routes in the loop below do the same.
  await page.route(/upload\/file/, (route) => route.fulfill({ json: { code: 1, msg: '图片尺寸过大' } }));
  const before = (await pageResult(page)).blocks;
  await blocks.nth(1).getByRole('button', { name: '替换' }).click();
  await expect(dialog(page).getByRole('button', { name: '分割线' })).toBeHidden();
  await pick(page, '图片', [picture('bone')]);
  await toast(page, '图片尺寸过大');
  // Compares whole blocks, so a failed replacement may change neither the picture nor its place.
  await expect.poll(async () => (await pageResult(page)).blocks).toEqual(before);

  // If two pictures replace another one, the second wins, whichever is uploaded first; if that fails, the old one
  // stays.
  let first = true;
  // The failing case comes first because it expects the blocks to equal `before`, which the
  // successful case changes.
  for (const [fails, name] of [
    [true, 'failing'],
    [false, 'good'],
  ] as const) {
    const url = `/images/mall/cats/bed.png?${name}`;
    first = true;
    await page.route(/upload\/file/, async (route) => {
      // Both values are taken before `first` is cleared, since the handler runs again for the
      // second upload while the first still waits. The first is answered after 1500 ms and the
      // second at once, so they arrive in reverse.
      const [isFirst, json] = [first, { code: 0, data: { url: `${url}-${first ? 'first' : 'second'}` } }];
      first = false;
      if (isFirst) await new Promise((done) => setTimeout(done, 1500));
      await route.fulfill({ json: fails ? { code: 1, msg: '图片尺寸过大' } : json });
    });
    for (const source of ['bone', 'egg']) {
      await blocks.nth(1).getByRole('button', { name: '替换' }).click();
      await pick(page, '图片', [picture(source)]);
    }
    // Longer than the 1500 ms delay, so the late first answer has arrived too. A fixed wait is
    // needed because the right outcome is that this answer changes nothing.
    await page.waitForTimeout(2000);
    const now = (await pageResult(page)).blocks;
    if (fails) expect(now).toEqual(before);
    else expect(now[1].pic_url).toContain('good-second');
  }

  // Moving the text down gives img, text, img, img, line. Deleting the new first block then leaves
  // text, img, img, line.
  await blocks.first().getByRole('button', { name: '下移' }).click();
  await blocks.first().getByRole('button', { name: '删除' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: '确认' }).click();
  await expect.poll(types).toEqual(['text', 'img', 'img', 'line']);
  await tap(page, '保存');
  await expect(top(page)).not.toHaveAttribute('data-route', 'pages/app_admin/goods-detail/goods-detail');
});

test('leaving a changed description asks first', async ({ page }) => {
  const EDITOR = 'pages/app_admin/goods-detail/goods-detail';
  await openAs(page, people.admin, 'pages/my/my');
  const openEditor = () => openAbove(page, EDITOR);
  const question = page.getByRole('alertdialog');
  await openEditor();
  await isAt(page, EDITOR);
  // Nothing has been changed yet, so the page returns without a question.
  await tap(page, '返回');
  await isAt(page, 'pages/my/my');

  await openEditor();
  await top(page).getByRole('button', { name: '快来添加内容，来介绍你的商品吧！' }).click();
  await dialog(page).getByRole('button', { name: '文本' }).click();
  await dialog(page).getByPlaceholder('请输入文本').fill('清早摘的');
  await dialog(page).getByRole('button', { name: '确定' }).click();
  await expect(top(page).getByRole('article')).toContainText('清早摘的');
  // The phone's own "back" asks, too.
  await page.goBack();
  await question.getByRole('button', { name: '继续编辑' }).click();
  // The unsaved change has to survive the reload, and so does the question on leaving.
  await page.reload();
  await tap(page, '返回');
  await question.getByRole('button', { name: '离开' }).click();
  await isAt(page, 'pages/my/my');
});

test('chosen coupons survive a reload', async ({ page }) => {
  await openAs(page, people.admin, 'pages/app_admin/goods-coupon/goods-coupon');
  await tap(page, '添加优惠券');
  await dialog(page)
    .getByRole('button', { name: /^优惠券/ })
    .click();
  // Two dialogs are open, one above the other, so each is named here instead of using `dialog`.
  await page.getByRole('dialog', { name: '选择优惠券' }).getByRole('button', { name: '确定' }).click();
  await page.getByRole('dialog', { name: '添加优惠券' }).getByRole('button', { name: '确定' }).click();
  await expect(top(page).getByText('×1')).toBeVisible();
  await page.reload();
  await expect(top(page).getByText('×1')).toBeVisible();
});

test("a merchant with only the office's login can upload a picture of the shop", async ({ page }) => {
  const { mch_id } = await openOfficeAs(page, people.merchant);
  // Removes the mall's login from storage but leaves the office's. The reload after it makes the
  // app start from what is left.
  await page.evaluate(() =>
    ['accessToken', 'userInfo', 'identity'].forEach((key) => localStorage.removeItem(key)),
  );
  await page.reload();
  await open(page, `plugins/mch/mch/config/config?mch_id=${mch_id}`);
  const choosing = page.waitForEvent('filechooser');
  await tap(page, '更换照片1');
  // Listens before the file is set, as the upload may be answered quickly.
  const uploaded = page.waitForResponse(/mch\/upload/);
  await (await choosing).setFiles(picture('egg'));
  expect((await (await uploaded).json()).data.url).toMatch(/uploads/);
  // Matches both the note for a running upload and the one for a failed upload, so neither may
  // remain.
  await expect(top(page).getByText(/^上传(中|失败)$/)).toHaveCount(0);
});

test('a merchant adds a category, chooses it for goods, and deletes it again', async ({ page }) => {
  const { mch_id } = await openOfficeAs(page, people.merchant, 'pages/goods-edit/cat-setting/cat-setting');
  // The last five digits of the clock tell this category from those of other runs: a time ending
  // in 12345 gives '试吃12345'.
  const name = `试吃${Date.now() % 100_000}`;
  await tap(page, '新增分类');
  await tap(page, '三级');
  await tap(page, '保存');
  await fault(page, '请选择归属的二级分类');
  // A third-level category needs a parent on the second level, which is chosen within a
  // first-level one. Both dialogs are confirmed with the choice they open with.
  await top(page).getByRole('button', { name: '一级分类' }).click();
  await dialog(page).getByRole('button', { name: '确定' }).click();
  await top(page).getByRole('button', { name: '二级分类' }).click();
  await dialog(page).getByRole('button', { name: '确定' }).click();
  await top(page).getByLabel('分类名称').fill(name);
  await top(page).getByLabel('排序').fill('-3');
  await tap(page, '保存');
  await fault(page, '排序请填写不小于0的整数');
  await top(page).getByLabel('排序').fill('30');
  // Hides the category from buyers, as parallel tests use this shop.
  await top(page).getByRole('switch', { name: '对顾客显示' }).click();
  await tap(page, '保存');

  for (const above of ['当季水果', '柑橘香梨']) await tap(page, above);
  const row = top(page).getByRole('button', { name: `${name} 已隐藏` });
  await expect(row).toBeVisible();
  // A category that still has others below it can't be deleted. The question stays open after the
  // toast and has to be cancelled.
  await tap(page, '删除柑橘香梨');
  await dialog(page).getByRole('button', { name: '删除' }).click();
  await toast(page, '请先删除它的下级分类');
  await dialog(page).getByRole('button', { name: '取消' }).click();
  await tap(page, `编辑${name}`);
  await expect(button(page, '二级')).toBeDisabled();
  await expect(top(page).getByRole('button', { name: '二级分类' })).toContainText('柑橘香梨');

  // A deleted category disappears from the goods' choice, too.
  const chosen = [{ label: name, value: Number(new URLSearchParams(page.url().split('?')[1]).get('id')) }];
  // `chosen` takes the id from the address of the edit page, so it must be read before this line
  // leaves that page: an address ending in '?id=57' gives 57.
  await openWithRecord(page, `pages/goods-edit/goods-cat/goods-cat?mch_id=${mch_id}`, { chosen });
  await expect(button(page, `移除${name}`)).toBeVisible();
  await tap(page, '添加分类');
  await dialog(page).getByRole('button', { name: '新增' }).click();
  await expect(button(page, '移除当季水果')).toBeVisible();
  // The dialog offers the same category again, so adding it is refused as a duplicate. The dialog
  // stays open and is closed by hand.
  await tap(page, '添加分类');
  await dialog(page).getByRole('button', { name: '新增' }).click();
  await toast(page, '请勿重复添加');
  await dialog(page).getByRole('button', { name: '取消' }).click();

  await tap(page, '分类管理');
  // The list opens folded, so both levels above have to be unfolded again to reach the new
  // category.
  for (const above of ['当季水果', '柑橘香梨']) await tap(page, above);
  await tap(page, `删除${name}`);
  await expect(dialog(page)).toContainText(name);
  await dialog(page).getByRole('button', { name: '删除' }).click();
  await expect(row).toBeHidden();
  await page.goBack();
  // Checked first, as it shows that the choice is back on the page. The deleted category's absence
  // is checked after that.
  await expect(button(page, '移除当季水果')).toBeVisible();
  await expect(button(page, `移除${name}`)).toBeHidden();
});
