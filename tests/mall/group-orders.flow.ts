/*
 * Plays a group purchase in three browser contexts: a captain, and two buyers who together fill
 * the group, pay and collect their goods. The carts and one extra order are made by requests, and
 * the rest runs mostly through the pages. Orders go from waiting for the group to waiting for the
 * goods, and then from pickup to collected, so the steps can't be swapped. The buyers' phone
 * numbers tie both sides together, since the captain's cards are found by them.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  answered,
  button,
  comesLater,
  isAt,
  mallAs,
  open,
  openAs,
  payBy,
  payOutside,
  type PayMethod,
  people,
  register,
  settled,
  tap,
  toast,
  top,
} from '../app';

const card = (page: Page, text: string) => top(page).getByRole('article').filter({ hasText: text });

/** The demo group that lacks four pieces. */
const ACTIVITY = 3;

/** Registers a user who puts two pieces into the cart of a captain's group, and opens the cart. */
async function joinGroup(page: Page, captain: number) {
  const phone = await register(page);
  const { uuid } = await openAs(page, phone);
  const mall = mallAs(page, uuid);
  const asked = { activity_id: ACTIVITY, middleman_id: captain, cat_id: 1, page: 1 };
  const [{ id }] = (await mall('community/goods', asked)).list;
  const [{ id: goods_attr_id }] = (await mall('goods/attr', { id })).attr;
  // Two pieces from each of the two buyers make up the four that are lacking. The first payment
  // therefore leaves the group open, and the second completes it.
  await mall('community/cart_add', { activity_id: ACTIVITY, goods_id: id, goods_attr_id, num: 2 });
  await open(page, `plugins/community/activity/activity?id=${ACTIVITY}&middleman_id=${captain}`);
  /** Orders one more piece by requests. */
  async function buyMore() {
    const goods_list = [{ id, goods_attr_id, num: 1, cat_id: 0, attrs: [] }];
    const shop = { mch_id: 0, activity_id: ACTIVITY, middleman_id: captain, mobile: phone, goods_list };
    const submitted = await mall('community/order_submit', { form_data: JSON.stringify({ list: [shop] }) });
    await payOutside(page, mall, (await mall('order/pay_data', submitted)).id);
  }
  return { phone, buyMore };
}

/** Orders with a remark for the captain, and pays. */
async function orderCart(page: Page, road: PayMethod) {
  await top(page).getByPlaceholder('请输入备注').fill('晚上七点来取');
  await tap(page, '确认下单');
  await isAt(page, 'pages/order-submit/order-submit');
  await expect(top(page)).toContainText('林晓梅的提货点');
  await expect(top(page)).toContainText('晚上七点来取');
  // The group already settles who hands over the goods and what the remark is, so the order form
  // mustn't ask for them again.
  for (const asked of ['提货人', '备注', '自提门店'])
    await expect(top(page).getByLabel(asked)).toHaveCount(0);
  await tap(page, '提交订单');
  const panel = page.getByRole('dialog', { name: '支付方式' });
  // The wanted method is awaited first, because a count of 0 for the other one would also hold
  // before the panel has loaded.
  await expect(panel.getByRole('radio', { name: road })).toBeVisible();
  await expect(panel.getByRole('radio', { name: '货到付款' })).toHaveCount(0);
  await payBy(page, road);
  await isAt(page, 'pages/order-submit/pay-result');
  // An order above 50 yuan brings a scratch card, and two boxes cost more.
  await expect(button(page, '恭喜你获得1次刮刮卡抽奖')).toBeVisible();
  await tap(page, '查看详情');
  await isAt(page, 'plugins/community/order/order');
}

test('two neighbours complete a group, and their captain hands over to one by phone number, and to the other by code', async ({
  browser,
}) => {
  const [captain, one, other] = (await Promise.all(
    [1, 2, 3].map(async () => (await browser.newContext()).newPage()),
  )) as [Page, Page, Page];
  const { id } = await openAs(captain, people.resident, 'plugins/community/order/order');
  const buyers = [await joinGroup(one, id), await joinGroup(other, id)] as const;
  const phones = buyers.map(({ phone }) => phone) as [string, string];
  await orderCart(one, '支付宝');
  await expect(card(one, '待成团')).toBeVisible();
  await orderCart(other, '微信支付');
  await expect(card(other, '待发货')).toBeVisible();
  // A second order under the same phone number gives the captain two cards for one buyer, which
  // the double tap below needs.
  await buyers[0].buyMore();

  // Before the goods have arrived, the captain can't hand them over.
  await captain.reload();
  await card(captain, phones[0]).getByRole('button').first().click();
  await isAt(captain, 'pages/order/clerk/clerk');
  await expect(top(captain)).toContainText('商品还没有备好，暂时不能提货');
  await expect(button(captain, '核销')).toBeHidden();

  await captain.request.post('/local/group-buy', { data: { activity: ACTIVITY } });
  // Index 1 is the second card, so this waits until both orders of the buyer are ready.
  await comesLater(one, card(one, '待提货').nth(1));

  await open(captain, 'plugins/community/clerk/clerk');
  const field = top(captain).getByLabel('买家手机号');
  await field.fill(phones[0]);
  // A double tap only hands over one order.
  const handOver = card(captain, phones[0]).getByRole('button', { name: '确认提货' });
  await expect(handOver).toHaveCount(2);
  await settled(captain);
  // The point is measured once and touched twice, like a finger that stays in place. A locator
  // would look for the button again before the second tap. Of two cards, one has to remain.
  const { x, y, width, height } = (await handOver.first().boundingBox())!;
  const touch = () => captain.touchscreen.tap(x + width / 2, y + height / 2);
  await touch();
  await captain.waitForTimeout(450);
  await touch();
  await toast(captain, '核销成功');
  await answered(captain);
  await expect(card(captain, phones[0])).toHaveCount(1);
  await expect(field).toHaveValue(phones[0]);
  // While an order is left, the number stays in the field. After the last one the field is emptied
  // and focused, ready for the next buyer.
  await handOver.click();
  await expect(field).toBeFocused();
  await expect(field).toHaveValue('');

  await other.reload();
  // The page that the buyer's message links to.
  await card(other, '待提货').getByRole('button').first().click();
  await isAt(other, 'pages/order/order-detail/order-detail');
  await tap(other, '核销码');
  const code = other.getByRole('dialog', { name: '核销码' });
  await expect(code.getByRole('img', { name: '核销码' })).toHaveJSProperty('complete', true);
  // The code is kept in memory as a picture, which the captain later chooses as a file instead of
  // using a camera.
  const buffer = await code.screenshot();
  await field.fill(phones[1]);
  await expect(card(captain, phones[1])).toBeVisible();
  // A user can open the address of another user's order, but sees nothing.
  const [, order] = /[?&]id=(\d+)/.exec(other.url())!;
  await tap(captain, '扫一扫');
  // This address names the right page and an existing order, but wasn't read from the buyer's
  // code, and so it has to be refused.
  const homeMade = new URL(`/#/pages/order/clerk/clerk?id=${order}`, other.url()).href;
  await top(captain).getByPlaceholder('或输入二维码的内容').fill(homeMade);
  await tap(captain, '确定');
  await toast(captain, '这不是核销码');
  await tap(captain, '扫一扫');
  // The wait starts before the tap, as the chooser's event could otherwise be missed.
  const picker = captain.waitForEvent('filechooser');
  await tap(captain, '选择二维码图片');
  await (await picker).setFiles({ name: 'code.png', mimeType: 'image/png', buffer });
  await isAt(captain, 'pages/order/clerk/clerk');
  await expect(top(captain)).toContainText(phones[1]);
  await tap(captain, '核销');
  await captain.getByRole('alertdialog').getByRole('button', { name: '确定' }).click();
  await isAt(captain, 'plugins/community/clerk/clerk');
  await expect(field).toHaveValue('');

  for (const page of [one, other]) {
    await open(page, 'plugins/community/order/order?is_user=1');
    await expect(card(page, '已提货').first()).toBeVisible();
  }
  await open(captain, 'plugins/community/order/order');
  await top(captain).getByRole('button', { name: '请输入活动名称或买家手机号' }).click();
  await top(captain).getByRole('searchbox').fill(phones[1]);
  await captain.keyboard.press('Enter');
  await expect(card(captain, phones[1])).toContainText('已提货');
});
