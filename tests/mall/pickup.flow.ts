/*
 * Follows orders that customers collect at a store, with customer, clerk and office each in a
 * browser context of their own. A helper orders and pays through the mall's interface, so the
 * tests can start with an order that waits to be handed over. The clerk then reaches it by the
 * customer's code or from a list, the office from its own list. After the handover, the customer's
 * page has to show the order as completed.
 */
import { expect, test, type Browser, type Page } from '@playwright/test';
import { isAt, mallAs, open, openAs, orderGoods, people, register, tap, toast, top } from '../app';

const oranges = { id: 12, goods_attr_id: 41 };

/**
 * Registers a user who orders goods to pick up at the demo clerk's store. The simulated office leaves the order alone.
 */
async function pickUp(page: Page, lines: object[], cash = false) {
  const phone = await register(page);
  // Sent before the order exists, so that the simulated office doesn't get to it first.
  await page.request.post('/local/office', { form: { phone } });
  const { uuid } = await openAs(page, phone, 'pages/mall-index/mall-index');
  const mall = mallAs(page, uuid);
  const id = await orderGoods(mall, lines, { send_type: 'offline' });
  // The answer isn't used: the order paid on the next line is the one created above.
  if (!cash) await mall('workshop/payment', { road: 'balance' });
  await mall(cash ? 'payment/pay_buy_huodao' : 'payment/pay_buy_balance', { id, pay_password: '' });
  // The user is new, so the first entry of the list is taken as the order just made. Its number
  // identifies it in the lists of clerk and office, and its id goes into links.
  const [order] = (await mall('order/list', { status: 0, page: 1 })).list;
  return { phone, no: order.order_no as string, id: order.id as number };
}

/**
 * A new context has its own storage, so several users stay logged in side by side.
 */
const newPage = async (browser: Browser) => (await browser.newContext()).newPage();
/**
 * Finds the dialog by its question, so a tap can't confirm something else by mistake.
 */
const agree = (page: Page, question: string) =>
  page.getByRole('alertdialog').filter({ hasText: question }).getByRole('button', { name: '确定' }).click();

/** The user's only order. */
const ordered = (page: Page) => top(page).locator('.card').filter({ hasText: '订单号' });

const HANDING = 'pages/order/clerk/clerk';
const [WORKSPACE, LIST] = ['plugins/clerk/index/index', 'plugins/clerk/order/order'];

test('a pickup is handed over by its code, and the next customer’s is one step away', async ({
  page,
  browser,
}) => {
  await pickUp(page, [oranges]);
  await page.goto('/#/pages/order/index/index');
  await tap(page, '核销码');
  const code = page.getByRole('dialog', { name: '核销码' });
  const address = (await code.getByRole('img', { name: '核销码' }).getAttribute('src'))!;
  // The image's address contains the route that the code leads to. Exchanging the prefix gives the
  // link a scanner would open.
  const link = address.replace('/local/qr/', '/#/');

  const stranger = await newPage(browser);
  await openAs(stranger, await register(stranger));
  await stranger.goto(link);
  // Any logged-in user can open the link, but someone who isn't a clerk must not see the
  // customer's name.
  await expect(top(stranger).getByRole('alert')).toContainText('您不是核销员');
  await expect(top(stranger)).not.toContainText('周小满');

  const clerk = await newPage(browser);
  await openAs(clerk, people.clerk);
  await clerk.goto(link);
  await isAt(clerk, HANDING);
  await expect(top(clerk)).toContainText('共1件');
  await expect(top(clerk)).toContainText('周小满');
  await tap(clerk, '核销备注 选填');
  await top(clerk).getByRole('textbox').fill('压坏一个，已补给客人');
  await tap(clerk, '核销');
  await agree(clerk, '是否核销订单？');
  await toast(clerk, '核销成功');
  await isAt(clerk, LIST);
  // The customer does nothing here: their page has to notice the handover and close the code by
  // itself.
  await expect(code).toBeHidden();
  await expect(ordered(page)).toContainText('已完成');
  // The handover page isn't left in the history behind the list, so one step back leads to the
  // workspace.
  await clerk.goBack();
  await isAt(clerk, WORKSPACE);

  // The same from the list of orders, also with an order that has to be paid first.
  const { no } = await pickUp(await newPage(browser), [oranges], true);
  await top(clerk).getByRole('button', { name: '订单' }).click();
  const entry = top(clerk).locator('article').filter({ hasText: no });
  // The exact name matters, as other texts contain these two characters too.
  await entry.getByRole('button', { name: '核销', exact: true }).click();
  await isAt(clerk, HANDING);
  // Cash on delivery isn't paid yet, so the first attempt is refused until the clerk confirms the
  // money.
  await tap(clerk, '核销');
  await toast(clerk, '请先确认收款');
  await tap(clerk, '确认收款');
  await agree(clerk, '确认已进行线下收款?');
  await expect(top(clerk)).toContainText('已付款');
  await tap(clerk, '核销');
  await agree(clerk, '是否核销订单？');
  await isAt(clerk, LIST);
  await expect(entry).toContainText('已核销');
  await clerk.goBack();
  await isAt(clerk, WORKSPACE);
});

test('whichever scanner a clerk uses, an order only opens by its own code', async ({ page, browser }) => {
  const { id } = await pickUp(page, [oranges]);
  await page.goto('/#/pages/order/index/index');
  await tap(page, '核销码');
  const code = page.getByRole('dialog', { name: '核销码' }).getByRole('img', { name: '核销码' });
  // Holds the complete link from the customer's code. The two addresses below name the same page
  // and order, but are put together from the id alone.
  const real = new URL((await code.getAttribute('src'))!, page.url()).href.replace('/local/qr/', '/#/');
  const address = new URL(`/#/${HANDING}?id=${id}`, page.url()).href;
  const shared = { scene: 'share', params: JSON.stringify({ path: HANDING, id }) };
  const link = new URL(`/#/pages/mall-index/mall-index?${new URLSearchParams(shared)}`, page.url()).href;

  const clerk = await newPage(browser);
  await openAs(clerk, people.clerk);
  for (const [route, scanner, refused] of [
    [WORKSPACE, '扫码核销', '暂不支持此二维码'],
    ['pages/index/index', '扫一扫', '这不是智能回收箱的二维码'],
  ] as const) {
    await open(clerk, route);
    // The home page has something to close before its scanner can be tapped.
    if (route !== WORKSPACE) await clerk.getByRole('button', { name: '关闭' }).click();
    const scan = async (text: string) => {
      await top(clerk).getByRole('button', { name: scanner }).click();
      await top(clerk).getByPlaceholder('或输入二维码的内容').fill(text);
      await tap(clerk, '确定');
    };
    // Both links built from the id have to be refused, and the clerk stays where they were.
    for (const homeMade of [address, link]) {
      await scan(homeMade);
      await expect(clerk.getByText(refused)).toBeVisible();
      await isAt(clerk, route);
      // The workspace reports the refusal in a dialog that has to be closed before the next scan.
      if (route === WORKSPACE) await clerk.getByRole('alertdialog').getByRole('button').click();
    }
    // The order isn't handed over in this test, so the second scanner can open it with the same
    // code.
    await scan(real);
    await isAt(clerk, HANDING);
    await expect(top(clerk)).toContainText('周小满');
  }
});

test('the mall’s office takes the money and hands over, in the name of a clerk', async ({
  page,
  browser,
}) => {
  const { no } = await pickUp(page, [oranges], true);
  const office = await newPage(browser);
  await openAs(office, people.admin, 'pages/app_admin/order/order');
  const card = top(office).locator('article').filter({ hasText: no });
  await card.getByRole('button', { name: '核销', exact: true }).click();
  await isAt(office, 'pages/app_admin/clerk/clerk');
  // Two conditions are checked in turn: a clerk has to be named first, then the money has to be
  // confirmed.
  await tap(office, '核销');
  await toast(office, '请选择核销员');
  await top(office).getByRole('radio', { name: '苏晴' }).click();
  await tap(office, '核销');
  await toast(office, '请先确认收款');
  await tap(office, '确认收款');
  await agree(office, '确认已进行线下收款?');
  // Waits until the money is registered; a handover tapped earlier could be refused again.
  await expect(top(office)).not.toContainText('请先收款');
  await tap(office, '核销');
  await isAt(office, 'pages/app_admin/order/order');
  // The order carries the name of the chosen clerk, although the office's user handed it over.
  await expect(card).toContainText('核销员 苏晴');
  await page.goto('/#/pages/order/index/index');
  await expect(ordered(page)).toContainText('已完成');
});
