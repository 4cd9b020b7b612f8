/*
 * Plays the two prize games with chances gained from a recharge, a form and a purchase. Draws are
 * random for users, so setNextPrize fixes the result on the server just before a draw, and the
 * test can then name the prize it expects. Some answers are dropped or delayed on their way to the
 * page, to show that a draw belongs to the server and survives a bad connection. Prizes are
 * followed to where they end up: the balance, the list of prizes or a free order.
 */
import { expect, test, type Page, type Route } from '@playwright/test';
import { button, loginByPassword, open, openAs, payBy, register, toast, toLogin, top } from '../app';

/**
 * Presses the last visible match in the document when there are several. The exact option applies
 * to plain strings and is ignored for patterns.
 */
const tap = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).last().click();
const prizeDialog = (page: Page, title = '恭喜你获得') => page.getByRole('dialog', { name: title });
/** Decides what a user draws next. */
const setNextPrize = (page: Page, phone: string, game: string, place: number) =>
  page.request.get(`/local/draw?phone=${phone}&game=${game}&place=${place}`);

/** Submits an order that is picked up. */
async function pickUp(page: Page) {
  // Stops after submitting, because what follows differs: the free prize is done at this point,
  // while the purchase in the second test still has to be paid.
  await button(page, '到店自提').click();
  await top(page).getByPlaceholder('请输入姓名').fill('周小满');
  await top(page).getByPlaceholder('提货时核对').fill('13900001357');
  await button(page, '提交订单').click();
}

test('a recharge brings three draws: money is paid at once, and goods are ordered for free', async ({
  page,
}) => {
  const phone = await register(page);
  await openAs(page, phone, 'pages/balance/recharge');
  const option = top(page).getByRole('button', { name: '300元' });
  await expect(option).toContainText('3次抽奖机会');
  await option.click();
  await tap(page, '立即充值');
  await payBy(page, '支付宝');
  await expect(page.getByText('恭喜您获得3次抽奖机会！')).toBeVisible();
  await tap(page, '去抽奖');

  await expect(top(page)).toContainText('还能抽3次');
  // The place decides the prize: here it is 1 yuan, which takes the balance from the 300 just paid
  // in to 301.00.
  await setNextPrize(page, phone, 'pond', 2);
  await button(page, '抽奖').click();
  await expect(prizeDialog(page)).toContainText('1元余额');
  await tap(page, '去看看');
  await expect(top(page)).toContainText('301.00');
  await page.goBack();

  // A prize counts even if its answer was lost, and isn't drawn a second time.
  await setNextPrize(page, phone, 'pond', 4);
  const draw = /pond(%2F|\/)draw/;
  // The request is carried out by the server before it is aborted for the page. Aborting alone
  // would mean that no draw had happened.
  const loseAnswer = async (route: Route) => {
    await route.fetch();
    await route.abort();
  };
  await page.route(draw, loseAnswer);
  await button(page, '抽奖').click();
  await tap(page, '刷新页面');
  await page.unroute(draw);
  // This press must bring the result of the lost draw. Three chances less the money and the cactus
  // leave one; a fresh draw here would leave none.
  await button(page, '抽奖').click();
  await expect(prizeDialog(page)).toContainText('迷你仙人掌');
  await expect(top(page)).toContainText('还能抽1次');
  await tap(page, '继续抽奖');

  // Opened again, the page lists the prize.
  await setNextPrize(page, phone, 'pond', 7);
  await page.route(draw, loseAnswer);
  await button(page, '抽奖').click();
  // Waits until the page has noticed the failure. Removing the route earlier could let the answer
  // through.
  await expect(page.getByText('刷新页面')).toBeVisible();
  await page.unroute(draw);
  await page.reload();
  // After a full reload the first press just reports the earlier result, and the second finds that
  // no chance is left.
  await button(page, '抽奖').click();
  await toast(page, '上一次已经抽出结果，中奖的话在“我的奖品”里');
  await button(page, '抽奖').click();
  await toast(page, '暂无抽奖机会，看看怎样获得吧');

  await button(page, '我的奖品').click();
  // A list of patterns demands exactly three entries in this order, the latest prize first. The
  // cactus is therefore in the middle, at index 1, when it is looked up again below.
  await expect(top(page).getByRole('article')).toHaveText([
    /0.5元余额.*已发放/,
    /迷你仙人掌.*立即兑换/,
    /1元余额.*已发放/,
  ]);
  await button(page, '立即兑换').click();
  await expect(top(page).locator('footer .sum')).toContainText('0.00');
  await pickUp(page);
  await expect(top(page).getByText('订单提交成功')).toBeVisible();
  await open(page, 'plugins/pond/prize/prize');
  await expect(top(page).getByRole('article').nth(1)).toHaveText(/迷你仙人掌.*已兑换/);
});

test('a visitor rubs a scratch card, logs in, and goes on, by a button as well', async ({ page }) => {
  const phone = await register(page);
  await open(page, 'plugins/scratch/index/index');
  const rub = async () => {
    const { x, y, width, height } = (await top(page).getByLabel('刮奖区').boundingBox())!;
    await page.mouse.move(x + 20, y + 20);
    await page.mouse.down();
    // Rubs in a zigzag of seven strokes. On a card 300 wide and 160 high, the first ends at 280
    // across and 20 down, the second at 20 across and 40 down. The steps add moves in between, as
    // a finger would.
    for (let at = 1; at < 8; at++)
      await page.mouse.move(x + (at % 2 ? width - 20 : 20), y + (height * at) / 8, { steps: 5 });
    await page.mouse.up();
  };
  // The first rubbing leads to the login, and after it the user has no chance yet, hence the
  // message.
  await rub();
  await toLogin(page);
  await loginByPassword(page, phone);
  await toast(page, '暂无抽奖机会，看看怎样获得吧');

  // Submitting a form brings a chance for each game.
  await tap(page, /给小区提意见/);
  await tap(page, '停车');
  await top(page).getByLabel('您的意见').fill('地库的灯晚上关得太早');
  await top(page).getByRole('checkbox').check();
  await tap(page, '提交');
  await expect(top(page).getByText('刮刮卡抽奖机会1次')).toBeVisible();
  await open(page, 'plugins/scratch/index/index');
  await expect(top(page)).toContainText('还能抽1次');
  await setNextPrize(page, phone, 'scratch', 5);
  // The result may come after the finger has left the card.
  await page.route(/scratch(%2F|\/)/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  await rub();
  await expect(prizeDialog(page)).toContainText('100积分');
  await tap(page, '知道了');

  // A purchase brings chances as well.
  const scarf = { id: 1, goods_attr_id: 1, attrs: [], num: 1, cat_id: 0 };
  // Opens the order page directly with one scarf, without going through the goods page. The cast
  // skips the type check of the argument.
  await page.evaluate(
    (goods) => void window.vorn.openOrder([{ mch_id: 0, goods_list: [goods] }] as never),
    scarf,
  );
  await pickUp(page);
  await payBy(page, '支付宝');
  await tap(page, /恭喜你获得\d次刮刮卡抽奖/);
  await setNextPrize(page, phone, 'scratch', 7);
  // Opens the card without rubbing. The place set above wins nothing, so the dialog has the other
  // title.
  await tap(page, '直接刮开');
  await expect(prizeDialog(page, '差一点就中了')).toBeVisible();
});
