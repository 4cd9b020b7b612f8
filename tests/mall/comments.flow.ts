/*
 * Drives a browser through the comment list, a goods page's comments and the video page. The first
 * test takes its expected numbers from the mall's own answer, so it follows the data, and then
 * holds back one response to make two tabs race. The others follow links and history, where a step
 * back closes just the preview or returns to the video.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, mallAs, open, top } from '../app';
import type { CommentTab } from '@/resources/mall/goods/comment';

/** The number of comments in each tab, by a request. */
async function countsOf(page: Page, goods_id: number) {
  const { comment_count } = await mallAs(page)('goods/comments_list', { goods_id, status: 0, page: 1 });
  return (comment_count as CommentTab[]).map(({ count }) => count) as [number, number, number, number];
}

const tab = (page: Page, name: string) => top(page).getByRole('tab', { name });

test('each tab loads all its comments, and a late answer never appears in another one', async ({ page }) => {
  await open(page, 'pages/comments/comments?goods_id=1');
  // The hole skips the third count, so `bad` is the fourth entry, the one shown beside 差评.
  const [all, good, , bad] = await countsOf(page, 1);
  expect(all).toBeGreaterThan(20);
  const comments = top(page).getByRole('article');
  await expect(comments).toHaveCount(10);
  // One scroll may load just one more part of the list, so scrolling is repeated until the count
  // is reached. The short timeout ends a vain try after half a second.
  await expect(async () => {
    await comments.last().scrollIntoViewIfNeeded();
    await expect(comments).toHaveCount(all, { timeout: 500 });
  }).toPass();

  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  // Requests for status 1 hang until `release` runs. The route stays in place afterwards, but its
  // promise is then resolved, so the last click on 好评 isn't held up.
  await page.route(/comments_list.*status=1/, async (route) => {
    await released;
    await route.continue();
  });
  const late = page.waitForResponse(/comments_list.*status=1/);
  await tab(page, `好评(${good})`).click();
  await tab(page, `差评(${bad})`).click();
  await expect(comments).toHaveCount(bad);
  release();
  await (await late).finished();
  // The count matches even before the late answer is handled, so checking at once would prove
  // little. Hovering gives the page a moment to handle it.
  await tab(page, '有图').hover();
  await expect(comments).toHaveCount(bad);
  await tab(page, '好评').click();
  await expect(comments).toHaveCount(10);
});

test('a goods page shows the first comments with their pictures, and links to the others', async ({
  page,
}) => {
  await open(page, 'pages/goods/goods?id=1');
  const comments = top(page).locator('[data-section="评价"] article');
  await expect(comments).toHaveCount(2);
  await comments.first().getByRole('button', { name: '查看图片2' }).click();
  const preview = page.locator('.van-image-preview');
  await expect(preview).toContainText('2 / 3');
  await page.goBack();
  await expect(preview).toBeHidden();
  await top(page).getByRole('button', { name: '查看更多' }).click();
  await isAt(page, 'pages/comments/comments');
});

test('a video shows its failure, plays after a retry, and links to its goods and back', async ({ page }) => {
  await page.route(/\.mp4$/, (route) => route.abort());
  await open(page, 'pages/goods/video?goods_id=1');
  await expect(top(page).getByText('视频加载失败，点击重试')).toBeVisible();
  // The retry would fail as well if the videos were still blocked.
  await page.unroute(/\.mp4$/);
  await top(page).getByRole('button', { name: '重新加载' }).click();
  const playing = top(page).getByRole('button', { name: '暂停' });
  await expect(playing).toBeVisible();

  await top(page).getByRole('button', { name: '查看商品' }).click();
  await isAt(page, 'pages/goods/goods');
  // The video on the goods' page leads back to the same page.
  await top(page).getByRole('button', { name: '视频' }).click();
  await expect(playing).toBeVisible();
  await top(page).getByRole('button', { name: '查看商品' }).click();
  await isAt(page, 'pages/goods/goods');
  await top(page).getByRole('button', { name: '返回' }).click();
  await expect(playing).toBeVisible();
});
