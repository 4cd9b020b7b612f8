/*
 * Reviews received goods with ratings, texts and photos, and reads the reviews as another user.
 * buyAndReceive prepares a finished order, and goods finds the part of a page that belongs to one
 * piece, so two reviews can be filled in side by side. Uploads and the final submission are
 * intercepted to arrive out of order, get lost or fail, and the review must still come out
 * complete and in order.
 */
import { expect, test, type Page } from '@playwright/test';
import { getGoods, isAt, onlyFirst, open, openAs, register, tap, toast, top } from '../app';

const oranges = { id: 12, goods_attr_id: 41 };
const eggs = { id: 16, goods_attr_id: 47 };
const redScarf = { id: 1, goods_attr_id: 4 };

/** Registers a user who has bought and received one piece of each of these goods. */
async function buyAndReceive(page: Page, lines: object[]) {
  const { uuid } = await openAs(page, await register(page), 'pages/mall-index/mall-index');
  return getGoods(page, uuid, lines);
}

const goods = (page: Page, name: string) => top(page).getByRole('region', { name: new RegExp(name) });

const APPRAISE = 'pages/order/appraise/appraise';
/**
 * The two differ in shape, which later tells from the rendered pictures which photo comes first.
 */
const [WIDE, SQUARE] = ['server/images/activities/tea.png', 'server/images/mall/goods/apples.png'];

test('received goods are reviewed once, with photos and anonymously, and neighbours read the review', async ({
  page,
}) => {
  const id = await buyAndReceive(page, [oranges, eggs]);
  await open(page, 'pages/order/index/index?status=4');
  await tap(page, '评价');

  // The time makes the texts unique, so the neighbour finds these reviews among those of earlier
  // runs.
  const mark = Date.now();
  const sweet = goods(page, '蜜橘');
  // The second choice has to replace the first, leaving a single checked radio.
  await sweet.getByRole('radio', { name: '差评' }).click();
  await sweet.getByRole('radio', { name: '中评' }).click();
  await expect(sweet.getByRole('radio', { checked: true })).toHaveText('中评');
  await sweet.getByPlaceholder('请输入评价内容').fill(`有两个压坏了 ${mark}`);
  await sweet.getByText('匿名评价').click();
  await goods(page, '鸡蛋').getByPlaceholder('请输入评价内容').fill(`个个新鲜 ${mark}`);
  // Leaving with unsaved text asks first, and staying must keep what was typed.
  await page.goBack();
  await page.getByRole('button', { name: '继续编辑' }).click();

  // The photo that is sent first arrives last.
  let release = () => {};
  // The promise's function runs at once, so release is the real one before any upload starts.
  const released = new Promise<void>((resolve) => (release = resolve));
  let uploads = 0;
  await page.route(/upload(%2F|\/)file/, async (route) => {
    // For the first upload uploads++ gives 0, so isFirst is true and its answer waits. The second
    // gives 1, is answered at once and frees the first 500 ms later.
    const isFirst = !uploads++;
    const response = await route.fetch();
    if (isFirst) await released;
    await route.fulfill({ response });
    if (!isFirst) setTimeout(release, 500);
  });
  // Listening starts before the click, or the event could pass unnoticed.
  const chooser = page.waitForEvent('filechooser');
  await sweet.getByRole('button', { name: '添加照片' }).click();
  await (await chooser).setFiles([WIDE, SQUARE]);
  await expect(sweet.getByRole('button', { name: '查看照片2' })).toBeVisible();

  // The answer is lost, and sending the review again shows no error.
  await onlyFirst(page, /order(%2F|\/)appraise/, async (route) => {
    await route.fetch();
    await route.abort();
  });
  await tap(page, '提交');
  await page.getByRole('alertdialog', { name: '网络错误' }).getByRole('button', { name: '刷新页面' }).click();
  // Neither texts nor photos are entered again after the refresh, so the draft must have outlived
  // it.
  await tap(page, '提交');
  await isAt(page, 'pages/order/appraise-finish/index');
  await expect(top(page).getByRole('heading', { name: '您或许喜欢' })).toBeVisible();
  await tap(page, '查看订单');
  await isAt(page, 'pages/order/index/index');
  await expect(top(page)).toContainText('蜜橘');
  await expect(top(page).getByRole('button', { name: '评价' })).toBeHidden();
  // Changing the hash moves within the running app, as a stale link to the review form would. The
  // reviewed order is refused, and the user ends up at the order list.
  await page.evaluate((address) => (location.hash = address), `/${APPRAISE}?id=${id}`);
  await expect(page.getByRole('alertdialog')).toContainText('该订单已评价');
  await isAt(page, 'pages/order/index/index');

  // A page made directly from the browser gets its own context, so the neighbour's login doesn't
  // replace the buyer's. Closing the page closes that context too.
  const neighbour = await page.context().browser()!.newPage();
  await openAs(neighbour, await register(neighbour), `pages/goods/goods?id=${oranges.id}`);
  const anonymous = top(neighbour)
    .getByRole('article')
    .filter({ hasText: `有两个压坏了 ${mark}` });
  await expect(anonymous).toContainText('匿名用户');
  // Pictures load once they are visible.
  await anonymous.scrollIntoViewIfNeeded();
  // Until a picture has loaded, both sizes are 0 and the comparison gives false, hence the poll.
  // The result [true, false] means wide before square: the order of choosing, not of arrival.
  const shapes = () =>
    anonymous
      .getByRole('button', { name: /查看图片/ })
      .locator('img')
      .evaluateAll((all: HTMLImageElement[]) => all.map((one) => one.naturalWidth > one.naturalHeight));
  await expect.poll(shapes).toEqual([true, false]);
  await open(neighbour, `pages/comments/comments?goods_id=${eggs.id}`);
  const named = top(neighbour)
    .getByRole('article')
    .filter({ hasText: `个个新鲜 ${mark}` });
  // A review that isn't anonymous still shows the name partly masked.
  await expect(named).toContainText('**');

  // Other users can't open the order.
  await open(neighbour, `${APPRAISE}?id=${id}`);
  await expect(neighbour.getByRole('alertdialog')).toContainText('订单不存在');
  await neighbour.close();
});

test('a failed photo holds the review back until it was uploaded', async ({ page }) => {
  await buyAndReceive(page, [redScarf]);
  await open(page, 'pages/order/index/index?status=4');
  await tap(page, '评价');
  await expect(goods(page, '围巾').locator('img').first()).toHaveAttribute('src', /scarf-red/);
  await onlyFirst(page, /upload(%2F|\/)file/);
  const chooser = page.waitForEvent('filechooser');
  await tap(page, '添加照片');
  // Seven files are offered, but six photos are kept, and the button for adding more disappears.
  await (await chooser).setFiles(Array<string>(7).fill(SQUARE));
  await expect(
    top(page)
      .getByRole('button', { name: /照片\d$/ })
      .filter({ has: page.locator('img') }),
  ).toHaveCount(6);
  await expect(top(page).getByRole('button', { name: '添加照片' })).toBeHidden();
  await tap(page, '提交');
  // One upload failed, so the review must not be sent without that photo.
  await toast(page, '有照片上传失败，请重试或删除');
  await top(page).getByRole('button', { name: '重新上传照片' }).click();
  // Submitting follows the retry directly, with no step in between that waits for the upload to
  // finish.
  await tap(page, '提交');
  await isAt(page, 'pages/order/appraise-finish/index');
});
