/*
 * Plays residents who book a pickup and follow it through the list, detail, centre and records
 * pages. Bookings and the recycler's moves go straight to the server through `ask`, while the
 * pages are opened and tapped as a user would. A pickup's state is a number there: 2 once a
 * recycler has accepted it, 3 once it is cancelled. Requests carry the token of the person who
 * acts, which `openAs` and `logIn` return. Tests that book register a new resident first, so the
 * counts and amounts on the resident's pages come from the test's own bookings.
 */
import { expect, test, type Page } from '@playwright/test';
import { logIn, open, openAs, people, register, top } from '../app';
import { inFull } from '../inFull';

const LIST = 'pages/user-recycling-func/recycle-order/recycle-order';
const DETAIL = 'pages/user-recycling-func/recycle-order-detail/recycle-order-detail';
const CENTRE = 'pages/user-recycling-func/ruser-center/ruser-center';
const RECORDS = 'pages/user-recycling-func/recovery-record/recovery-record';

/**
 * The token in the header decides for whom the request runs. Only the `data` field of the JSON
 * answer is returned, so callers see neither a status code nor a message.
 */
const ask = async (page: Page, token: string, path: string, data: object) =>
  (await (await page.request.post(path, { headers: { token }, data: inFull(path, data) })).json()).data;

/** Books a pickup for tomorrow; `things` are written "旧报纸/5-10kg/9". */
async function book(page: Page, token: string, things: string, more: object = {}) {
  const day = new Date(Date.now() + 86_400_000).toISOString().slice(0, 10);
  const recycleOrderitmEntities = things.split(' ').map((thing) => {
    // Missing parts become '0': "椅子" alone gives section, price and weight '0', which the detail
    // page shows as 面议 instead of a price.
    const [name, section = '0', price = '0'] = thing.split('/');
    // Takes the number directly before "kg", which is the upper end of the range: "5-10kg" gives
    // '10'.
    const weight = /(\d+)kg/.exec(section)?.[1] ?? '0';
    return { name, section, price, weight, images: '/images/items/plain/can.png' };
  });
  // `more` is spread last, so it can add fields such as `remark` and also replace the defaults
  // above it.
  const { id } = await ask(page, token, '/recycleOrder/addOrder', {
    receiverContact: '赵小雨',
    receiverMobile: '13912345678',
    detailed: '滨江花园3号楼502室',
    subscribeTime: `${day} 10:00`,
    subscribeendTime: `${day} 12:00`,
    recycleOrderitmEntities,
    ...more,
  });
  return id as number;
}

/**
 * A string name matches as a part of the accessible name, so the order number is enough to find
 * the card whatever else it shows.
 */
const card = (page: Page, id: number) => top(page).getByRole('button', { name: `订单编号：${id}` });
const tab = (page: Page, name: string) => top(page).getByRole('tab', { name });
const button = (page: Page, name: string) => top(page).getByRole('button', { name });

test('a resident follows a pickup and cancels it', async ({ page }) => {
  const { uuid } = await openAs(page, await register(page));
  const id = await book(page, uuid, '旧报纸/5-10kg/9 易拉罐/1-5kg/18 椅子', { remark: '请按门铃' });

  await open(page, LIST);
  // The items appear in the reverse of their booked order: 椅子 was booked last and is named first.
  await expect(card(page, id)).toContainText(/待接单.*椅子、易拉罐、旧报纸/);
  await card(page, id).click();
  for (const text of [
    '待接单',
    '赵小雨：139****5678',
    '备注：请按门铃',
    '椅子面议',
    '易拉罐（1-5kg）预估18.00元',
  ])
    await expect(top(page).locator('main')).toContainText(text);
  // The estimate is the sum of the item prices: 9 + 18 + 0 for the chair gives 27.00.
  await expect(top(page).locator('main')).toContainText('预估价格：27.00元');
  await expect(button(page, '联系回收员')).toBeHidden();

  // A recycler has accepted the pickup; it can still be cancelled.
  const { uuid: recycler } = await logIn(page, people.recycler);
  // The detail page stays open during this request and isn't reloaded, so its heading still says
  // 待接单 in the loop below.
  await ask(page, recycler, '/recycleOrder/upateOrder', { id, orderStatus: 2 });
  // The first answer backs out and the second confirms. The heading check at the start of the
  // second round proves that backing out changed nothing.
  for (const answer of ['再想想', '取消订单']) {
    await expect(top(page).getByRole('heading', { name: '待接单' })).toBeVisible();
    await button(page, '取消订单').click();
    // The page's own button is also called 取消订单, so the search is limited to the dialog.
    await page.getByRole('alertdialog').getByRole('button', { name: answer, exact: true }).click();
  }
  await expect(top(page).getByRole('heading', { name: '已取消' })).toBeVisible();
  await expect(button(page, '取消订单')).toBeHidden();

  await button(page, '返回').click();
  await expect(card(page, id)).toContainText('已取消');
  // The pickup was accepted before it was cancelled, but must not be left under 回收中.
  await tab(page, '回收中').click();
  await expect(top(page).getByText('暂无回收订单')).toBeVisible();
  await tab(page, '已取消').click();
  await expect(card(page, id)).toBeVisible();
});

test("a pickup that can't be cancelled any more shows its current state", async ({ page }) => {
  const { uuid } = await openAs(page, await register(page));
  const id = await book(page, uuid, '旧报纸/5-10kg/9');
  await open(page, `${DETAIL}?orderID=${id}`);
  await button(page, '取消订单').click();
  // The pickup is cancelled behind the page's back while its dialog is open. Sent any earlier, the
  // page might no longer offer the button that opens the dialog.
  await ask(page, uuid, '/recycleOrder/upateOrder', { id, orderStatus: '3' });
  await page.getByRole('alertdialog').getByRole('button', { name: '取消订单' }).click();
  await expect(top(page).getByRole('heading', { name: '已取消' })).toBeVisible();
});

test('periodic pickups have a tab of their own and name their interval', async ({ page }) => {
  const { uuid } = await openAs(page, await register(page));
  const single = await book(page, uuid, '旧报纸/5-10kg/9');
  // `subscribeend` is the interval in days, which the detail page shows as 7天.
  const weekly = await book(page, uuid, '塑料瓶/1-5kg/6', { regular: 1, subscribeend: '7' });
  await open(page, LIST);
  await expect(card(page, single)).toBeVisible();
  await expect(card(page, weekly)).toContainText(/定期.*待接单/);
  // The status in the address picks the tab: 5 opens 定期回收.
  await open(page, `${LIST}?orderStatus=5`);
  await expect(tab(page, '定期回收')).toHaveAttribute('aria-selected', 'true');
  await expect(card(page, weekly)).toContainText('定期');
  // `toBeHidden` also passes while a list is still empty, so the weekly card is awaited first.
  await expect(card(page, single)).toBeHidden();
  await card(page, weekly).click();
  await expect(top(page).getByRole('heading', { name: '定期回收' })).toBeVisible();
  await expect(top(page).getByText('7天')).toBeVisible();
});

test('the list loads more when the user scrolls', async ({ page }) => {
  const { uuid } = await openAs(page, await register(page));
  const ids: number[] = [];
  // Booked one after another, so the index follows the order of booking: 0 is the oldest pickup
  // and 7 the newest.
  for (let count = 0; count < 8; count++) ids.push(await book(page, uuid, '旧报纸/5-10kg/9'));
  await open(page, LIST);
  await tab(page, '待接单').click();
  // Rows are rendered anew while the list loads, so scrolling is tried again.
  for (const index of [7, 2, 0])
    await expect(() => card(page, ids[index]!).scrollIntoViewIfNeeded({ timeout: 1000 })).toPass();
  // Exactly 8 means that loading further rows neither dropped a pickup nor showed one twice.
  await expect(top(page).getByText('订单编号')).toHaveCount(8);
});

test('the recycling centre shows the amount of a pickup to the resident and to the recycler', async ({
  page,
  browser,
}) => {
  const { uuid } = await openAs(page, await register(page));
  const { uuid: recycler } = await logIn(page, people.recycler);
  /** Books a pickup that is paid at the door. */
  async function sell(things: string, payMoney: string) {
    // The order of the steps matters: the recycler accepts the pickup, then sets the amount, and
    // then pays what was set.
    const id = await book(page, uuid, things);
    for (const step of [{ orderStatus: 2 }, { payMoney }])
      await ask(page, recycler, '/recycleOrder/upateOrder', { id, ...step });
    await ask(page, recycler, '/recycleOrder/payMoneyOrder', { id });
    return id;
  }
  const id = await sell('旧报纸/5-10kg/9 易拉罐/1-5kg/18', '0.35');

  // A failing balance request must lead to a reload button. The route is removed before the button
  // is tapped, so the second attempt reaches the server.
  await page.route('**/wxPay/balance', (route) => route.fulfill({ status: 500 }));
  await open(page, CENTRE);
  const retry = button(page, '重新加载');
  await expect(retry).toBeVisible();
  await page.unroute('**/wxPay/balance');
  await retry.click();
  await button(page, '环保金余额').click();
  // The resident is new, so the balance is exactly the one payment of 0.35.
  await expect(top(page).getByText('¥0.35')).toBeVisible();
  await expect(top(page).getByText('暂无提现记录')).toBeVisible();
  await button(page, '返回').click();
  await button(page, '已完成').click();
  await expect(tab(page, '已回收')).toHaveAttribute('aria-selected', 'true');
  await expect(card(page, id)).toContainText('已回收');
  await card(page, id).click();
  // The agreed 0.35 counts here, not the estimate of 9 + 18 = 27.
  await expect(top(page).locator('main')).toContainText('成交价格：0.35元');
  // Two steps back: from the detail page to the list, and from there to the centre.
  await button(page, '返回').click();
  await button(page, '返回').click();
  await button(page, '回收记录').click();
  await expect(top(page).locator('main')).toContainText('回收 获得0.35环保金');

  // A context of its own keeps the recycler's login apart from the resident's, whose page stays
  // logged in.
  const other = await (await browser.newContext()).newPage();
  // Some servers answer the weighed amount.
  await other.route('**/recyclelog/logmonth/**', async (route) => {
    // The server's real answer is fetched and only `kilo` is replaced, so the other fields of the
    // records stay as they were. The route is set before `openAs`, which already loads the
    // records.
    const json = await (await route.fetch()).json();
    for (const record of json.data.list) record.kilo = 15;
    await route.fulfill({ json });
  });
  await openAs(other, people.recycler, `${RECORDS}?type=recycler`);
  await expect(top(other).locator('main')).toContainText('回收15kg 支付0.35环保金');
  await other.context().close();
});

test('without a login the recycling centre shows its guide, and no money', async ({ page }) => {
  await open(page, CENTRE);
  await expect(button(page, '环保金余额')).toContainText('¥0');
  const answers = top(page).locator('details');
  await answers.nth(0).locator('summary').click();
  await answers.nth(1).locator('summary').click();
  // Both answers are open at once, so opening the second must not close the first.
  for (const at of [0, 1]) await expect(answers.nth(at).locator('p').first()).toBeVisible();
  await answers.nth(0).locator('summary').click();
  await expect(answers.nth(0).locator('p').first()).toBeHidden();
  await button(page, '回收记录').click();
  await expect(top(page).getByText('暂无记录')).toBeVisible();
});
