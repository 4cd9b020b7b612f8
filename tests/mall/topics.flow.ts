/*
 * Drives the article list and the article page of the mall in a browser. The list tests scroll
 * with toTheEnd until the closing text shows, then compare the number of cards. The last test logs
 * in a new user, because it compares the reader count of one article before and after a return and
 * a reload. Each test opens its own page, so none depends on another's order.
 */
import { expect, test, type Page } from '@playwright/test';
import { button, isAt, onlyFirst, open, openAs, register, settled, tap, toast, top } from '../app';

const LIST = 'pages/topic/list';
const cards = (page: Page) => top(page).locator('main article');

/**
 * Scrolls to the last card again and again, since newly loaded cards move the end further down.
 * The short inner timeout of 500 ms makes a failed look end quickly, so that the next scroll
 * follows. The count is compared after the closing text, when no more cards are due.
 */
async function toTheEnd(page: Page, count: number) {
  await expect(async () => {
    await cards(page).last().scrollIntoViewIfNeeded();
    await expect(top(page).getByText('没有更多内容')).toBeVisible({ timeout: 500 });
  }).toPass();
  await expect(cards(page)).toHaveCount(count);
}

test('each search of the articles loads its own results to the end', async ({ page }) => {
  await open(page, LIST);
  await toTheEnd(page, 13);
  // This article, about urgent repairs, comes first.
  await expect(cards(page).first()).toContainText('找谁');

  const field = top(page).getByRole('searchbox');
  // The blanks around the word are part of the check: they must not spoil the search. Its 5
  // results shrink to 2 with the tag, and grow to 5 again when the tag is clicked off.
  await field.fill('  一 ');
  await field.press('Enter');
  await toTheEnd(page, 5);
  const tag = button(page, '挑选心得');
  await tag.click();
  await toTheEnd(page, 2);
  await tag.click();
  await toTheEnd(page, 5);
  // No Enter follows here, so emptying the field must by itself bring back all 13.
  await field.fill('');
  await toTheEnd(page, 13);

  await field.fill('没有这样的专题');
  await field.press('Enter');
  await expect(top(page).getByText('这里暂时还没有内容哦～')).toBeVisible();
});

test('a card opens its article, an article its goods, and pictures open in place', async ({ page }) => {
  await open(page, LIST);
  const card = cards(page).filter({ hasText: '包饺子的晚上' });
  await card.getByRole('button', { name: '第3张' }).click();
  const preview = page.locator('.van-image-preview');
  await expect(preview.getByText('3 / 4')).toBeVisible();
  await page.goBack();
  await expect(preview).toBeHidden();

  await card.getByRole('button', { name: /水饺/ }).click();
  await isAt(page, 'pages/goods/goods');
  await page.goBack();
  await isAt(page, LIST);
  await settled(page);
  await card.getByText('后来有人回家拿盆').click();
  await isAt(page, 'pages/topic/topic');
  await expect(top(page).getByRole('heading', { name: '谁包得最好看' })).toBeVisible();
});

test('phone numbers and addresses in an article are links', async ({ page }) => {
  await open(page, LIST);
  await cards(page).getByText('找谁').click();
  const link = (name: string) => top(page).getByRole('link', { name });
  await expect(link('010-01234510')).toHaveAttribute('href', 'tel:010-01234510');
  await link('意见反馈').click();
  await isAt(page, 'pages/advice/advice');
});

test('a visit counts once, a favourite stays one, and the link of an article has its id', async ({
  page,
  context,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const ARTICLE = 'pages/topic/topic?id=10';
  await openAs(page, await register(page), ARTICLE);
  const readers = async () => Number(/(\d+)人浏览/.exec(await top(page).getByText('人浏览').innerText())![1]);
  const first = await readers();

  await onlyFirst(page, /topic%2Ffavorite|topic\/favorite/, (route) =>
    route.fulfill({ json: { code: 1, msg: '收藏已满' } }),
  );
  await tap(page, '收藏');
  await toast(page, '收藏已满');
  await tap(page, '收藏');
  await toast(page, '收藏成功');
  await expect(button(page, '已收藏')).toBeVisible();

  await open(page, LIST);
  // The wait starts before going back; started later, it could miss a quick response. Coming back
  // loads the article again, but must not count as a visit, while the reload below adds one.
  const renewed = page.waitForResponse(/topic(%2F|\/)detail/);
  await page.goBack();
  await renewed;
  expect(await readers()).toBe(first);
  await page.reload();
  await expect(button(page, '已收藏')).toBeVisible();
  expect(await readers()).toBe(first + 1);

  await tap(page, '分享');
  await page.getByRole('button', { name: '复制链接' }).click();
  await toast(page, '链接已复制');
  // Whatever follows "#" is the hash of a URL, and searchParams would be empty. Without "#/" the
  // parameters become a normal query.
  const link = new URL((await page.evaluate(() => navigator.clipboard.readText())).replace('#/', ''));
  expect(JSON.parse(link.searchParams.get('params')!)).toMatchObject({
    path: '/pages/topic/topic',
    id: '10',
  });
});
