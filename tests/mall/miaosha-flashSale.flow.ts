/*
 * Follows seckill goods from the mall's home to payment, and checks the cart before a sale and the
 * clock during one. The buying test reads name, price and stock from the page, since the goods on
 * offer change with the hour, and then expects the same values in the picker, the order and the
 * payment. Two tests watch how the page learns that an hour begins, one by altering a single
 * answer, the other by counting requests.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  button,
  mallAs,
  open,
  openAs,
  payBy,
  register,
  sameHour,
  saveAddress,
  tap,
  toast,
  top,
} from '../app';
import { timeChange } from '@/resources/base/format';

const picker = (page: Page) => page.getByRole('dialog', { name: '选择规格' });
const line = (page: Page, name: string) => top(page).getByRole('listitem').filter({ hasText: name });

/** Registers a user with an address. */
async function openAsBuyer(page: Page) {
  const { uuid } = await openAs(page, await register(page), 'pages/mall-index/mall-index');
  await saveAddress(page, uuid);
}

/** The goods with this name outside of sales, with their kinds. */
async function findGoods(page: Page, name: string) {
  const { list } = await mallAs(page)('default/goods_list', { keyword: name, page: 1 });
  const { goods } = await mallAs(page)('goods/detail', { id: list[0].id });
  // Goods count as plain with a single kind and no video, so that the test needs to choose nothing
  // and finds the buttons at once.
  return { id: list[0].id, isPlain: goods.attr.length === 1 && !goods.video_url };
}

/** Finds goods of the current seckill that have neither kinds to choose from, nor a video that would open first. */
async function findOffered(page: Page) {
  const offered = top(page).getByRole('article').filter({ hasText: '马上抢购' });
  // `all()` doesn't wait for elements, so without this line an early look at the page could give
  // an empty list and the error below.
  await expect(offered.first()).toBeVisible();
  for (const one of await offered.all()) {
    const name = (await one.locator('button b').first().textContent())!;
    const { id, isPlain } = await findGoods(page, name);
    // The returned locator is searched again at each use. It therefore still works after other
    // pages were visited, and shows the stock of that moment.
    if (isPlain) return { name, id, offered: offered.filter({ hasText: name }) };
  }
  throw new Error('All goods of this hour have several kinds, or a video');
}

async function pay(page: Page, price: string) {
  // With pickup there is no delivery fee that could be added to the price, which is expected
  // unchanged in the footer, the payment panel and the result.
  await tap(page, '到店自提');
  await expect(top(page).locator('footer .sum')).toContainText(price);
  await tap(page, '提交订单');
  const panel = page.getByRole('dialog', { name: '支付方式' });
  await expect(panel).toContainText(price);
  await payBy(page, '支付宝');
  await expect(top(page).getByText('订单提交成功')).toBeVisible();
  await expect(top(page)).toContainText(price);
}

test('from the mall’s home to the current seckill: one piece is bought at once, one from the cart, at the same price', async ({
  page,
}) => {
  await sameHour(page);
  await openAsBuyer(page);
  await tap(page, '今日特惠');
  await tap(page, '整点秒杀：更多');
  await expect(top(page).getByRole('tab', { selected: true })).toContainText('抢购中');
  const { name, id, offered } = await findOffered(page);
  // Takes the first number with two decimals, so "￥12.90" gives "12.90". It stays a string,
  // because it is only searched for in other texts.
  const [price] = /\d+\.\d\d/.exec((await offered.locator('.price').textContent())!)!;
  const [usual] = /\d+\.\d\d/.exec((await offered.locator('del').textContent())!)!;
  // The digits after the label are the stock: "仅剩8" gives 8, and after one purchase the list has
  // to show 7. It must be read before buying.
  const left = Number(/仅剩(\d+)/.exec((await offered.textContent())!)![1]);
  await offered.getByRole('button', { name: '马上抢购' }).click();

  await expect(top(page).getByText('距离结束仅剩')).toBeVisible();
  await expect(top(page)).toContainText(price);
  await tap(page, '立即购买');
  await expect(picker(page)).toContainText(price);
  await picker(page).getByRole('button', { name: '立即购买' }).click();
  await pay(page, price);
  // After some purchases an invitation covers the page, and the first "back" only closes it.
  await expect(async () => {
    // Each attempt goes back only while the result page is still visible, so a repeated attempt
    // can't go back too far. The short timeout lets the next attempt begin soon.
    if (await top(page).getByText('订单提交成功').isVisible()) await page.goBack();
    await expect(button(page, '加入购物车')).toBeVisible({ timeout: 1000 });
  }).toPass();

  await tap(page, '加入购物车');
  await picker(page).getByRole('button', { name: '加入购物车' }).click();
  await toast(page, '加入购物车成功');
  await page.goBack();
  // One piece was bought and another only put into the cart. The stock falls by one, so the cart
  // doesn't reserve anything.
  await expect(offered).toContainText(`仅剩${left - 1}`);

  // The same goods opened by their own id, outside the seckill, have the usual price.
  await open(page, `pages/goods/goods?id=${id}`);
  await tap(page, '加入购物车');
  await expect(picker(page)).toContainText(usual);
  await picker(page).getByRole('button', { name: '加入购物车' }).click();
  await expect(picker(page)).toBeHidden();
  await open(page, 'pages/cart/cart');
  // The cart must keep the same goods as two lines, one at each price, and not add up their
  // numbers.
  await expect(line(page, name)).toHaveCount(2);
  await expect(line(page, name).filter({ hasText: usual })).toHaveCount(1);
  // Only the line with the seckill price is selected, so the sum to pay is again exactly that
  // price.
  await line(page, name).filter({ hasText: price }).getByRole('checkbox').click();
  await tap(page, '去结算');
  await pay(page, price);
});

test("tomorrow's seckill goods wait in the cart, and show when the sale begins", async ({ page }) => {
  await openAsBuyer(page);
  await open(page, 'plugins/flash_sale/index/index');
  await tap(page, '活动规则');
  await expect(top(page)).toContainText('抢完为止');
  await page.goBack();
  await top(page).getByRole('tab', { name: '即将开始' }).click();
  await button(page, '查看商品').first().click();
  await expect(top(page).getByText('距离开始仅剩')).toBeVisible();
  await tap(page, '加入购物车');
  // Before the sale begins the picker offers only the cart, not an immediate purchase.
  await expect(picker(page).getByRole('button', { name: '立即购买' })).toBeHidden();
  await picker(page).getByRole('button', { name: '加入购物车' }).click();
  await toast(page, '加入购物车成功');
  await open(page, 'pages/cart/cart');
  await expect(top(page).getByRole('listitem').first()).toContainText('00:00开始');
});

test('the page notices when a seckill starts', async ({ page }) => {
  await sameHour(page);
  await page.route(
    /miaosha\/time_list/,
    async (route) => {
      const response = await route.fetch();
      // `data` is taken out of the answer to be changed, and the remaining fields go back to the
      // page as they came.
      const { data, ...json } = await response.json();
      // The running hour is presented as one that hasn't begun, and its start is set three seconds
      // ahead.
      data.list[0].status = 0;
      data.next_miaosha_date_time = timeChange(Date.now() + 3000);
      await route.fulfill({ response, json: { ...json, data } });
    },
    { times: 1 },
  );
  await openAs(page, await register(page), 'plugins/miaosha/advance/advance');
  const hour = top(page).getByRole('tab').first();
  // Both expectations look at the same tab without a reload between them, so the change has to
  // come from the page itself.
  await expect(hour).toContainText('即将开始');
  await expect(hour).toContainText('抢购中');
});

test.describe('on a phone in Tokyo', () => {
  // The time zone applies to this group only. A countdown that mixes up local and server time
  // would be off by whole hours or show the wrong slot.
  test.use({ timezoneId: 'Asia/Tokyo' });

  test('the current seckill counts down, and the next ones are announced', async ({ page }) => {
    await sameHour(page);
    let asked = 0;
    // The comparison gives true or false, which `Number` turns into 1 or 0, so the counter rises
    // only for this route.
    page.on('request', (request) => (asked += Number(request.url().includes('miaosha/time_list'))));
    await openAs(page, await register(page), 'plugins/miaosha/advance/advance');
    const tabs = top(page).getByRole('tab');
    await expect(tabs.first()).toContainText('抢购中');
    await expect(tabs.nth(1)).toContainText('即将开始');
    // The page doesn't send requests all the time to learn whether the hour is over.
    const before = asked;
    expect(before).toBeGreaterThan(0);
    // Seconds until the next full hour: ten seconds before it the remainder is 3590, and 3600 -
    // 3590 gives 10.
    const left = () => 3600 - (Math.floor(Date.now() / 1000) % 3600);
    for (let look = 0; look < 3; look++) {
      // The last two pairs of digits are minutes and seconds, whether or not hours precede them:
      // "00:12:34" gives 12 and 34.
      const [minutes, seconds] = (await top(page).locator('.clock').textContent())!.match(/\d\d/g)!.slice(-2);
      // A difference of up to two seconds is accepted, since the clock is read slightly before the
      // time it is compared with.
      expect(Math.abs(Number(minutes) * 60 + Number(seconds) - left())).toBeLessThan(3);
      await page.waitForTimeout(2000);
    }
    expect(asked).toBe(before);
  });
});
