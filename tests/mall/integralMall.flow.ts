/*
 * Exchanges points for goods and coupons in a real browser, and checks the user's points and money
 * at the mall itself instead of trusting the pages. `neighbour` prepares a new user with a known
 * balance, so the expected sums follow from the number of recharges. The tests then order, pay,
 * refund or log in midway, and compare what `has` answers. The last one needs no balance and
 * checks how the category bar treats taps while it moves.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  choosePayment,
  isAt,
  loginByPassword,
  lostPayment,
  mallAs,
  open,
  openAnew,
  openAs,
  paidElsewhere,
  payBy,
  payOutside,
  people,
  register,
  saveAddress,
  tap,
  toast,
  toLogin,
  top,
} from '../app';

const total = (page: Page) => top(page).locator('footer .sum');
const INDEX = 'plugins/integral_mall/index/index';

/** Registers a user with an address, and a hundred points and yuan for each recharge. */
async function neighbour(page: Page, recharges: number) {
  const phone = await register(page);
  const { uuid } = await openAs(page, phone);
  const mall = mallAs(page, uuid);
  await saveAddress(page, uuid);
  // Pays one recharge completely before it creates the next. The count must be a whole number from
  // 0 up, as a negative one would never reach 0 and end the loop.
  for (; recharges; recharges--) {
    const { pay_id } = await mall('recharge/balance_recharge', { id: 1 });
    await payOutside(page, mall, pay_id);
  }
  // Asks the mall anew at each call, so it can be polled. The pair is points first, then money,
  // converted to numbers for an exact comparison.
  const has = async () => {
    const { integral, balance } = await mall('user/user_info');
    return [Number(integral), Number(balance)];
  };
  return { phone, has };
}

test('goods of the points mall cost the named points and money, and a refund returns both', async ({
  page,
}) => {
  const { has } = await neighbour(page, 8);
  // The page was opened before the recharges, so it is loaded again. The dialog that then comes up
  // would cover the goods.
  await page.reload();
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click();
  await top(page).getByRole('button', { name: '晴雨两用折叠伞' }).click();
  await expect(top(page)).toContainText('600积分+¥12.00元');
  await tap(page, '立即兑换');
  const picker = page.getByRole('dialog', { name: '选择规格' });
  await picker.getByRole('button', { name: '酒红' }).click();
  // Two umbrellas cost 1200 points and the user has 800, so 400 are missing. The picker stays
  // open, and one piece can be chosen next.
  await picker.getByRole('spinbutton').fill('2');
  await picker.getByRole('button', { name: '立即兑换' }).click();
  await toast(page, '积分不足，还差400积分');
  await picker.getByRole('spinbutton').fill('1');
  await picker.getByRole('button', { name: '立即兑换' }).click();

  await expect(total(page)).toContainText('600积分+12.00元');
  await expect(top(page)).toContainText('包邮');
  // An order that is picked up isn't shipped, and so can be cancelled.
  await tap(page, '到店自提');
  await tap(page, '提交订单');
  const panel = page.getByRole('dialog', { name: '支付方式' });
  await expect(panel).toContainText('12.00');
  await payBy(page, '微信支付');
  await isAt(page, 'pages/order-submit/pay-result');
  // 800 − 600 = 200 points. The 12 yuan were paid through WeChat, so the balance stays at 800.
  expect(await has()).toEqual([200, 800]);

  await open(page, 'plugins/integral_mall/exchange/exchange');
  await top(page).getByRole('tab', { name: '商品' }).click();
  await expect(top(page)).toContainText('600积分+12.00元');
  await tap(page, '订单详情');
  await expect(top(page)).toContainText('兑换积分600');
  await tap(page, '申请退款');
  await top(page).getByRole('button', { name: '退款原因' }).click();
  await page.getByRole('dialog', { name: '退款原因' }).getByRole('button', { name: '确定' }).click();
  await tap(page, '提交');
  // The refund may take a moment, hence the poll: 200 + 600 = 800 points, and the balance is still
  // untouched.
  await expect.poll(has).toEqual([800, 800]);
});

test('a user who has paid for a coupon is told so before they exchange again, also if the mall answers fewer fields', async ({
  page,
}) => {
  const { has } = await neighbour(page, 5);
  const coupon = 'plugins/integral_mall/coupon/coupon?id=2';
  // Set on the context, so it also holds for further pages opened there. The slash in the route
  // may be encoded or not.
  await page.context().route(/payment(%2F|\/)state/, (route) => route.fulfill({ status: 404, json: {} }));
  await open(page, coupon);
  await tap(page, '立即兑换');
  await choosePayment(page, '支付宝');
  // Begins to wait before the click that it belongs to, and is awaited after it.
  const paid = paidElsewhere(page);
  await page.getByRole('button', { name: '确认付款' }).click();
  await paid;
  const back = await openAnew(page, coupon);
  await expect(lostPayment(back)).toHaveAccessibleDescription(/^今天\d\d:\d\d的付款 ¥\d+\.\d\d：已到账$/);
  await isAt(back, 'plugins/integral_mall/coupon/coupon');
  await lostPayment(back).getByRole('button', { name: '查看' }).click();
  await isAt(back, 'pages/coupon/index/index');
  // Five recharges gave 500 points and 500 yuan. One exchange took the points, and Alipay paid the
  // money, so the balance is whole.
  expect(await has()).toEqual([0, 500]);
});

test('a visitor finds a coupon, gets it after the login, and uses it in the next order', async ({
  page,
  browser,
}) => {
  // `browser.newPage` has a context of its own. The user is prepared there, while `page` stays a
  // visitor, and `has` keeps asking through the prepared page.
  const { phone, has } = await neighbour(await browser.newPage(), 2);
  await open(page, INDEX);
  await expect(top(page)).toContainText('我的积分 · 商城积分0');
  await top(page)
    .getByRole('button', { name: /200积分兑换/ })
    .click();
  await isAt(page, 'plugins/integral_mall/coupon/coupon');
  await tap(page, '立即兑换');
  await toLogin(page);
  await loginByPassword(page, phone);
  // The exchange goes on by itself after the login, without a second tap. It costs 200 points,
  // just what two recharges gave.
  await toast(page, '兑换成功');
  await isAt(page, 'pages/coupon/index/index');
  expect(await has()).toEqual([0, 200]);

  // Goods of the points mall are also sold for money.
  await open(page, INDEX);
  // Listens and taps together, as an answer that came before the listener would be lost. The id in
  // it opens the same goods outside the points mall.
  const [plant] = await Promise.all([
    page.waitForResponse(/integral_mall(%2F|\/)goods_detail/),
    top(page).getByRole('button', { name: '阳台绿植小盆栽' }).click(),
  ]);
  const { id } = (await plant.json()).data.detail;
  await open(page, `pages/goods/goods?id=${id}`);
  await tap(page, '立即购买');
  const picker = page.getByRole('dialog', { name: '选择规格' });
  await picker.getByRole('button', { name: '立即购买' }).click();
  // Takes the first run of digits and dots: "¥39.90" gives 39.9. With the coupon of 10 yuan the
  // page must then show "29.90".
  const before = Number((await total(page).innerText()).match(/[\d.]+/)![0]);
  await top(page).getByRole('button', { name: '优惠券' }).click();
  await page.getByRole('checkbox', { name: '积分兑换券' }).click();
  await expect(total(page)).toContainText((before - 10).toFixed(2));
});

test('categories ignore taps while they scroll, as the wrong one would open', async ({ page }) => {
  await openAs(page, people.resident, INDEX);
  const category = (name: string) =>
    top(page).getByRole('navigation', { name: '商品分类' }).getByRole('button', { name });
  // Measured before the bar moves, because the tap below goes to this spot and not to the
  // category.
  const { x, y } = (await category('母婴玩具').boundingBox())!;
  // Clicks and waits for the first scroll event within the page, so that the next tap comes while
  // the bar is still gliding.
  await category('零食茶饮').evaluate(async (chip: HTMLElement) => {
    chip.click();
    await new Promise((glides) => chip.parentElement!.addEventListener('scroll', glides, { once: true }));
  });
  // A tap by coordinates hits whatever lies there at that moment. A locator's click would first
  // wait for the element to stand still.
  await page.touchscreen.tap(x + 5, y + 5);
  await expect(category('零食茶饮')).toHaveAttribute('aria-current', 'true');
  await expect(category('零食茶饮')).toBeInViewport({ ratio: 1 });
});
