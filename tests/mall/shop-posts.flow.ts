/*
 * Covers the posts that shops publish: a poster saved on one phone and opened on another, the
 * search by tag and text, the messages for a wrong post or shop, and posts that come without a
 * tag. Most steps start from the feed of shop 3 and go on by what a user can see and tap. The link
 * read from the saved poster connects the two phones of the first test. Each test has a page of
 * its own, so changed answers in one don't reach the next.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, open, openAs, people, top } from '../app';
import { savePoster } from '../poster';

const FEED = 'plugins/mch/shop/weitao?mch_id=3';
const POST = 'plugins/mch/shop/weitao-detail';
const posts = (page: Page) => top(page).locator('main article');
const button = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name });

test('one phone saves the poster of a post, and another opens its code, and reads post and goods as a visitor', async ({
  page,
  browser,
}) => {
  const { id } = await openAs(page, people.resident, FEED);
  await posts(page).getByText('跟着老邓上山').click();
  await isAt(page, POST);
  await button(page, '生成海报').click();
  // The page's button and the dialog's have the same name, so the second click must be limited to
  // the dialog.
  await top(page).getByRole('dialog', { name: '分享动态' }).getByRole('button', { name: '生成海报' }).click();
  await expect(top(page).getByText('长按识别小程序码')).toBeVisible();
  await expect(top(page).getByRole('dialog').locator('.pictures img')).toHaveCount(3);
  const { link, meaning } = await savePoster(page);
  expect(meaning).toMatchObject({ path: POST, data: { mch_id: 3, user_id: id } });

  // A new context shares no cookies or storage with the first page, so the friend arrives without
  // a login.
  const friend = await (await browser.newContext()).newPage();
  await friend.goto(link);
  await isAt(friend, POST);
  await expect(top(friend).getByRole('heading', { name: '跟着老邓上山' })).toBeVisible();
  await button(friend, /^高山脐橙/).click();
  await isAt(friend, /goods\/goods$/);
  await expect(top(friend).getByText('高山脐橙').first()).toBeVisible();
});

test('posts are found by text and tag together, and their pictures and goods open from the list', async ({
  page,
}) => {
  await open(page, FEED);
  const tag = button(page, '挑选窍门').first();
  await tag.click();
  await expect(posts(page)).toHaveCount(3);
  const field = top(page).getByRole('searchbox');
  await field.fill(' 草莓 ');
  // The tag is still on, so the text narrows its three posts to one, and the spaces around the
  // word mustn't matter.
  await field.press('Enter');
  await expect(posts(page)).toHaveCount(1);
  await button(page, '第2张').click();
  await expect(page.locator('.van-image-preview').getByText('2 / 3')).toBeVisible();
  await page.goBack();
  await tag.click();
  await field.fill('没有这样的动态');
  await field.press('Enter');
  await expect(top(page).getByText('没有找到相关动态')).toBeVisible();
  // No Enter follows: emptying the field has to bring the posts back, or there would be no goods
  // to click.
  await field.fill('');
  await button(page, /探望果篮/)
    .first()
    .click();
  await isAt(page, /goods\/goods$/);
});

test("a post of another shop, and a shop that doesn't exist, say so", async ({ page }) => {
  await open(page, `${POST}?mch_id=1&id=15`);
  await expect(top(page).getByText('动态不存在或已删除')).toBeVisible();
  await open(page, 'plugins/mch/shop/weitao?mch_id=77');
  await expect(top(page).getByText(/^店铺不存在/)).toBeVisible();
  await expect(top(page).getByRole('alert').getByRole('button')).toHaveText('返回');
});

test('posts without a tag are listed like all others', async ({ page }) => {
  for (const [list, call] of [
    [FEED, /weitao_list/],
    ['pages/topic/list', /topic.*list/],
  ] as const) {
    await page.route(call, async (route) => {
      const response = await route.fetch();
      const json = await response.json();
      // Only the first post loses its tag, and the rest of the real answer stays.
      delete json.data.list[0]?.tag;
      await route.fulfill({ response, json });
    });
    await open(page, list);
    // The second post shows that the one without a tag didn't stop the list from being drawn.
    await expect(posts(page).nth(1)).toBeVisible();
    await expect(posts(page).first()).toContainText(/\d+ ?(人看过|阅读)/);
  }
});
