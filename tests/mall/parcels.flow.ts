/*
 * Opens the tracking of shipped orders from the order list and checks the page each kind leads to:
 * a single parcel, a list of parcels or a map with the rider. One helper logs in and taps the same
 * button for all of them, so the order's goods decide what opens. The last test takes the
 * addresses of such pages to another user, who must be refused.
 */
import { expect, test, type Page } from '@playwright/test';
import { copied, isAt, open, openAs, people, register, top } from '../app';

test.use({ userAgent: 'Desk', permissions: ['clipboard-read', 'clipboard-write'] });

const tap = (page: Page, name: string | RegExp) => top(page).getByRole('button', { name }).first().click();

/** Opens the tracking of a shipped order. */
async function openTracking(page: Page, goods: string) {
  await openAs(page, people.resident, 'pages/order/index/index?status=3');
  await top(page)
    .getByRole('article')
    .filter({ hasText: goods })
    .getByRole('button', { name: '物流' })
    .click();
}

test('a parcel shows its tracking, newest first', async ({ page }) => {
  await openTracking(page, '奶油草莓');
  await isAt(page, 'pages/order/express-detail/express-detail');
  await expect(top(page)).toContainText('物流状态:派送中');
  const places = top(page).getByRole('listitem');
  // The newest entry comes first, so the dispatch by the shop, as the earliest step, has to be
  // last.
  await expect(places.first()).toContainText('快递员已出发');
  await expect(places.last()).toContainText('商家已发货');
  await tap(page, '复制');
  await copied(page, 'YL552013847716');
});

test('two parcels are listed, and each leads to its tracking', async ({ page }) => {
  await openTracking(page, '幸福树');
  await isAt(page, 'pages/order/express-list/express-list');
  await expect(top(page)).toContainText('2个包裹已发出');
  await expect(top(page)).toContainText('共3件商品');
  await top(page).getByText('物流信息：大件由商家送货上门').click();
  // A parcel that the shop delivers itself has no tracking, so a tap on it must leave the user on
  // the list.
  await isAt(page, 'pages/order/express-list/express-list');
  await tap(page, '快递公司：风铃快递');
  await isAt(page, 'pages/order/express-detail/express-detail');
  await expect(top(page).getByRole('listitem').first()).toBeVisible();
});

test('a rider is shown on the map, and can be called', async ({ page }) => {
  await openTracking(page, '基围虾');
  await isAt(page, 'pages/order/city-map/city-map');
  for (const name of ['骑手', '商家', '收货地址'])
    await expect(top(page).getByAltText(name, { exact: true })).toBeInViewport();
  // The demo rider arrives 40 minutes after the servers' first start.
  await expect(top(page)).toContainText(/骑手正在送货.*预计\d\d:\d\d送达|已送达/s);
  await tap(page, '联系骑手');
  await expect(page.getByRole('alertdialog')).toContainText('13900008812');
});

test("other users can't track an order", async ({ page }) => {
  await openTracking(page, '幸福树');
  await isAt(page, 'pages/order/express-list/express-list');
  // The part after "#/" is the route with its parameters, which is what the other user opens
  // later.
  const list = page.url().split('#/')[1]!;
  await tap(page, '快递公司：风铃快递');
  await isAt(page, 'pages/order/express-detail/express-detail');
  const trace = page.url().split('#/')[1]!;

  // A page made from the browser gets a context of its own, so the first user's login isn't shared
  // with it.
  const stranger = await page.context().browser()!.newPage();
  await openAs(stranger, await register(stranger), list);
  await expect(top(stranger).getByRole('alert')).toContainText('订单不存在');
  // The page offers no retry, as that would be refused as well.
  await top(stranger).getByRole('alert').getByRole('button', { name: '返回' }).click();
  await isAt(stranger, 'pages/index/index');
  await open(stranger, trace);
  await expect(top(stranger).getByRole('alert')).toContainText('运单不存在');
  // The page must give away nothing of the parcel: besides the error its state stays unknown.
  await expect(top(stranger)).toContainText('物流状态:未知');
  // The map is tried with a parcel's id alone, and has to refuse it in a dialog.
  await open(stranger, 'pages/order/city-map/city-map?express_id=19');
  await expect(stranger.getByRole('alertdialog')).toContainText('订单不存在');
  // The test opened this page itself and so has to close it, which also ends its context.
  await stranger.close();
});
