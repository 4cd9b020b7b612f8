/*
 * Covers the history of viewed goods and the yearly-style slides that sum up a user's purchases.
 * The list tests register a new user and open goods pages first, since those visits are what fills
 * the list. One of them rewrites the server's answer to prove that other field names work too. The
 * slide tests share helpers that find the active slide, drag it and repeat a step until it takes
 * effect; one runs as a new user without purchases, the other as an existing member.
 */
import { expect, test, type Page } from '@playwright/test';
import { open, openAs, people, register, tapAnywhere, toast, top } from '../app';
import type { MallGoods } from '@/resources/mall/goods/goods';

const LIST = 'pages/foot/index/index';
const SUMMARY = 'pages/foot/summary/summary';

const entry = (page: Page, name: string) => top(page).locator('article').filter({ hasText: name });

test('viewed goods are listed by day, can be added to the favourites, and removed', async ({ page }) => {
  await openAs(page, await register(page), LIST);
  await expect(top(page).getByText('暂无浏览的足迹哦~')).toBeVisible();
  // Waiting for the buy button lets each page load before the next one replaces it.
  for (const id of [1, 12]) {
    await open(page, `pages/goods/goods?id=${id}`);
    await expect(top(page).getByText('立即购买')).toBeVisible();
  }

  await open(page, LIST);
  const today = top(page).getByRole('region', { name: '今日' });
  // An array demands exactly these articles in this order: id 12 was opened last, so 蜜橘 comes
  // before 围巾.
  await expect(today.locator('article')).toHaveText([/蜜橘/, /围巾/]);
  await tapAnywhere(page, '昨日');
  await expect(today).toBeHidden();
  await tapAnywhere(page, '自定义时间');
  // The proposed range is confirmed as it is. It includes today, so the section that 昨日 had hidden
  // comes back.
  await tapAnywhere(page, '确认');
  await expect(today).toBeVisible();
  // One button may be pressed, and its text is two dates with 至 between them, such as
  // 2026-12-01至2026-12-24.
  await expect(top(page).getByRole('button', { pressed: true })).toHaveText(/^(\d{4}-\d\d-\d\d至?){2}$/);

  const menu = (name: string) => entry(page, name).getByRole('button', { name: /^更多/ }).click();
  await menu('蜜橘');
  await tapAnywhere(page, '收藏');
  await toast(page, '收藏成功');
  await menu('围巾');
  await tapAnywhere(page, '删除');
  await page.getByRole('alertdialog').getByRole('button', { name: '确认' }).click();
  await expect(entry(page, '围巾')).toBeHidden();
  // The entry also has a button for its menu, whose name starts with 更多; the anchored pattern
  // picks the one that opens the goods.
  await entry(page, '蜜橘')
    .getByRole('button', { name: /^现摘蜜橘/ })
    .click();
  // The word boundary keeps ids such as 120 from matching.
  await expect(page).toHaveURL(/goods\/goods\?id=12\b/);
  await expect(top(page).getByRole('button', { name: '收藏', pressed: true })).toBeVisible();
});

test('viewed goods are also shown if a server has other names for their fields', async ({ page }) => {
  await page.route(/foot(%2F|\/)goods_list/, async (route) => {
    const response = await route.fetch();
    const answer = await response.json();
    // Moves the fields to their other places: an entry with id 12, a name and a cover_pic gets
    // goods_id 12, and a goodsWarehouse with the name and the picture. The remaining fields are
    // kept, and the old names are gone.
    for (const day of answer.data.list)
      day.goods = day.goods.map(({ id: goods_id, name, cover_pic, ...goods }: MallGoods) => ({
        ...goods,
        goods_id,
        goodsWarehouse: { name, cover_pic },
      }));
    await route.fulfill({ response, json: answer });
  });
  await openAs(page, await register(page), 'pages/goods/goods?id=12');
  await expect(top(page).getByText('立即购买')).toBeVisible();
  await open(page, LIST);
  const first = top(page).locator('article').first();
  // The tag of a sale may stand before the name.
  const name = (await first
    .locator('b')
    .first()
    .evaluate(({ lastChild }) => lastChild?.textContent))!;
  // A blank name would mean that the renamed field wasn't read, and the heading below would be
  // compared with nothing.
  expect(name.trim()).not.toBe('');
  await first.getByRole('button').first().click();
  await expect(page).toHaveURL(/goods\?id=\d+/);
  await expect(top(page).getByRole('heading', { name: name.trim() })).toBeVisible();
});

/**
 * Slides that aren't shown are inert, so this should find a single one; the tests check the count
 * before they move.
 */
const slide = (page: Page) => top(page).locator('main section:not([inert])');
const expectText = (page: Page, text: string | RegExp) => expect(slide(page)).toContainText(text);

/** Drags the slide up by so many pixels; negative numbers drag it down. */
async function dragSlide(page: Page, way: number) {
  // The drag starts at a height of 400: a way of 30 ends at 370, and -200 at 600. The move is
  // split into three steps, so the page gets intermediate positions as from a real finger.
  await page.mouse.move(200, 400);
  await page.mouse.down();
  await page.mouse.move(200, 400 - way, { steps: 3 });
  await page.mouse.up();
}
/** Repeats a step until it has worked: during a transition of one second the slides ignore it. */
const repeatStep = (page: Page, go: () => Promise<unknown>, text: string | RegExp) =>
  expect(async () => {
    // A step may run several times, as each attempt allows the text 100 ms before the next. That
    // also lets one call pass several slides, as PageDown does for the member below.
    await go();
    await expect(slide(page)).toContainText(text, { timeout: 100 });
  }).toPass();

test('the summary can be swiped through to its poster, also without any purchase', async ({ page }) => {
  await openAs(page, await register(page), LIST);
  await top(page).getByRole('tab', { name: '账单总结' }).click();
  await expect(slide(page)).toHaveCount(1);
  // Dragging by 30 pixels is too little, and dragging down has no effect on the first slide. With
  // 31 pixels the next slide comes.
  await dragSlide(page, 30);
  await dragSlide(page, -200);
  await expect(slide(page)).not.toContainText('天');
  await dragSlide(page, 31);
  await expectText(page, /^这是您在邻里商城的第1天/);
  await repeatStep(page, () => page.mouse.wheel(0, 50), '您在本店共消费¥0.00');
  // Each key press should lead one slide further, so the order of the texts is the order of the
  // slides.
  for (const text of ['共购买0件商品', '最高一次', '0张优惠券', '您作为会员', '高于本店铺0%的客户'])
    await repeatStep(page, () => page.keyboard.press('ArrowDown'), text);

  // For users who aren't members the summary ends here.
  await page.waitForTimeout(1000);
  // The pause before it outlasts the transition. Otherwise the drag would be ignored anyway, and
  // staying on the slide would prove nothing.
  await dragSlide(page, -200);
  await expectText(page, '高于本店铺');
  await tapAnywhere(page, '分享海报');
  await expect(page.getByRole('img', { name: '海报' })).toBeVisible();
  await page.keyboard.press('Escape');
  await tapAnywhere(page, '去商城逛逛');
  await expect(page).toHaveURL(/mall-index\/mall-index$/);
});

test('a member can go back from the last slide', async ({ page }) => {
  await openAs(page, people.recycler, SUMMARY);
  await expect(slide(page)).toHaveCount(1);
  await repeatStep(page, () => page.keyboard.press('PageDown'), '高于本店铺');
  await page.waitForTimeout(1000);
  // The same 31 pixels are enough in the other direction.
  await dragSlide(page, -31);
  await expectText(page, '您作为会员');
});
