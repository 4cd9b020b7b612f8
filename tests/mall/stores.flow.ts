/*
 * Walks through the shops inside the mall: entering and leaving them, following one, dragging the
 * share button, and being turned away from a shop that is unknown or closed. Most tests turn on
 * the browser's history, as a single step back has to lead out of a shop however many of its pages
 * were seen. They therefore enter a shop by tapping it on the mall's home, which puts that page
 * before it in the history.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  button,
  isAt,
  loginByPassword,
  open,
  openAs,
  people,
  register,
  tap,
  toast,
  toLogin,
  top,
} from '../app';

const MALL = 'pages/mall-index/mall-index';
const SHOP = 'plugins/mch/shop/shop';
/**
 * The values of mch_id for two shops: 1 is 邻里粮油 and has no tab bar, 3 is 橙子家果铺 and has five tabs.
 */
const [GRAIN, FRUIT] = [1, 3];

const bar = (page: Page) => top(page).getByRole('navigation', { name: '店铺导航' });

test('from the mall’s home into a shop, along its tab bar, and out with one step back', async ({ page }) => {
  await openAs(page, people.resident, MALL);
  await tap(page, '橙子家果铺：进店逛逛');
  await isAt(page, SHOP);
  await expect(top(page).getByRole('heading', { name: '橙子家果铺' }).first()).toBeVisible();
  await expect(bar(page).getByRole('button')).toHaveCount(5);
  const entries = await bar(page).getByRole('button').allTextContents();
  // The first tab comes last, so the round ends on the shop's home, where the step back is tried.
  for (const name of [...entries.slice(1), entries[0]!]) {
    await bar(page).getByRole('button', { name }).click();
    await expect(page).toHaveURL(/mch_id=3/);
  }
  await isAt(page, SHOP);
  await expect(bar(page).locator('[aria-current]')).toHaveText('首页');
  // Five changes of tab lie behind, yet one step must be enough, so tabs mustn't pile up in the
  // history.
  await page.goBack();
  await isAt(page, MALL);

  // The same from an inner page, and after a reload there.
  await tap(page, '橙子家果铺：进店逛逛');
  await bar(page).getByRole('button', { name: '分类' }).click();
  await tap(page, '蜜橘');
  await isAt(page, 'pages/goods/list');
  // A reload clears what the app holds in memory, and the step back must still find the mall.
  await page.reload();
  await bar(page).getByRole('button', { name: '首页' }).click();
  await isAt(page, SHOP);
  await page.goBack();
  await isAt(page, MALL);
});

test('a visitor follows a shop by logging in, and finds it among their favourites', async ({ page }) => {
  const phone = await register(page);
  await open(page, `${SHOP}?mch_id=${FRUIT}`);
  await tap(page, '关注');
  await toLogin(page);
  await loginByPassword(page, phone);
  // The tap before the login is carried out after it, without a second tap.
  await toast(page, '关注成功');
  await expect(button(page, '已关注')).toBeVisible();

  await open(page, 'pages/favorite/favorite');
  await top(page).getByRole('tab', { name: '店铺' }).click();
  await tap(page, '已关注');
  await toast(page, '已取消关注');
  // The shop has to stay listed after it is unfollowed, since this tap goes through its entry.
  await tap(page, '橙子家果铺：进店逛逛');
  await expect(button(page, '关注')).toBeVisible();
});

test('the share button stays where it is dragged, and within the window when the phone is turned', async ({
  page,
}) => {
  await openAs(page, people.resident, `${SHOP}?mch_id=${FRUIT}`);
  const share = button(page, '分享店铺');
  const place = async () => (await share.boundingBox())!;
  const { x, y, width, height } = await place();
  await page.mouse.move(x + 20, y + 40);
  await page.mouse.down();
  await page.mouse.move(x - 100, y + 100, { steps: 5 });
  // The pointer goes far beyond the left edge and downwards. The button must stop at x = 0, with
  // its lower edge on the upper edge of the tab bar.
  await page.mouse.move(x - 600, y + 900, { steps: 5 });
  await page.mouse.up();
  await expect.poll(async () => (await place()).x).toBe(0);
  const below = (await bar(page).boundingBox())!.y;
  // With 0 digits, the two may differ by less than half a pixel.
  expect((await place()).y + height).toBeCloseTo(below, 0);
  await page.reload();
  await expect.poll(async () => (await place()).x).toBe(0);

  // A place kept from the upright screen can lie below a window that is only 390 high, so the
  // button has to be moved back inside.
  await page.setViewportSize({ width: 844, height: 390 });
  await expect.poll(async () => (await place()).y + height).toBeLessThan(390);
  expect((await place()).y).toBeGreaterThanOrEqual(0);
  expect(width).toBeGreaterThan(60);

  // A drag that begins on the × moves the button, and doesn't close it.
  const before = await place();
  const close = (await button(page, '收起分享按钮').boundingBox())!;
  await page.mouse.move(close.x + 10, close.y + 10);
  await page.mouse.down();
  await page.mouse.move(close.x + 160, close.y - 50, { steps: 5 });
  await page.mouse.up();
  // The pointer moved 150 to the right, from +10 to +160, so the check for more than 100 leaves
  // some slack.
  await expect.poll(async () => (await place()).x).toBeGreaterThan(before.x + 100);

  // After all the dragging, a plain click must still count as a click and open the dialog.
  await share.click();
  await expect(page.getByRole('dialog', { name: '分享店铺' })).toBeVisible();
  await page.goBack();
  await tap(page, '收起分享按钮');
  await expect(share).toBeHidden();
});

test('a user who may not enter a shop sees the reason, and is led back', async ({ page }) => {
  await openAs(page, people.resident, MALL);
  // Changing the hash keeps the mall's home as the previous entry in the history. The route is
  // passed in, because the function runs in the browser and can't see SHOP.
  await page.evaluate((route) => (location.hash = `/${route}?mch_id=99`), SHOP);
  await expect(top(page).getByText('店铺不存在')).toBeVisible();
  const message = page.getByRole('alertdialog').filter({ hasText: '店铺不存在' });
  await message.getByRole('button').click();
  await isAt(page, MALL);

  // A shop with a single entry has no tab bar: the page itself leads on.
  await tap(page, '邻里粮油：进店逛逛');
  await expect(page).toHaveURL(new RegExp(`mch_id=${GRAIN}`));
  await expect(button(page, '全部商品')).toBeVisible();
  await expect(bar(page)).toBeHidden();
});

test("one step back leaves a shop from any of its pages, and a shop that has closed meanwhile can't be used", async ({
  page,
}) => {
  const entry = (name: string) => bar(page).getByRole('button', { name }).click();
  await openAs(page, people.resident, MALL);
  await tap(page, '橙子家果铺：进店逛逛');
  await entry('动态');
  await top(page).getByText('三招挑出甜草莓').click();
  // This enters the shop a second time, from one of its own posts. The step back below must still
  // skip both visits.
  await tap(page, '进店逛逛');
  await isAt(page, SHOP);
  await entry('分类');
  await tap(page, '蜜橘');
  await isAt(page, 'pages/goods/list');
  await entry('首页');
  await isAt(page, SHOP);
  await page.goBack();
  await isAt(page, MALL);

  await tap(page, '橙子家果铺：进店逛逛');
  await isAt(page, SHOP);
  await tap(page, /^高山脐橙/);
  await isAt(page, 'plugins/mch/goods/goods');
  // The answer changes only after the shop has been entered, so it is found closed on the way
  // back. The slash is encoded in the address, hence %2F.
  await page.route(/index%2Fstatus/, (asked) =>
    asked.fulfill({ json: { code: 1, msg: '橙子家果铺已关闭' } }),
  );
  await page.goBack();
  await page.getByRole('alertdialog', { name: '提示' }).getByRole('button').click();
  await isAt(page, MALL);
});
