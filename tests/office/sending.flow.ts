/*
 * Ships orders from the office's pages and checks the result on the server or in the buyer's view.
 * Each test gets its own order from `buy`, which registers a user, saves an address, orders and
 * pays, so the tests don't compete for orders. `buy` also answers `mall`, which makes requests as
 * that buyer and lets a test read the stored order after using the pages. Where a test uses
 * `openSending`, it starts on 'pages/my/my', because `isBack` expects the shipping page to return
 * there.
 */
import { expect, test, type Page } from '@playwright/test';
import {
  fault,
  isAt,
  logIn,
  mallAs,
  open,
  openAs,
  openOfficeAs,
  orderGoods,
  payOutside,
  people,
  register,
  saveAddress,
  tap,
  toast,
  top,
} from '../app';
import { scanParcel } from '../barcode';
import { communities } from '../../server/town/places';

/** Goods of the mall, and of the demo merchant's shop. */
const goods: Record<number, object[]> = {
  0: [
    { id: 12, goods_attr_id: 41 },
    { id: 1, goods_attr_id: 1 },
  ],
  3: [{ id: 61, goods_attr_id: 130 }],
};

/**
 * Registers a user who buys these goods. Answers their access to the mall, and the order. The simulated office leaves
 * it alone.
 */
async function buy(page: Page, send_type: 'express' | 'city' | 'offline' = 'express', mch_id = 0) {
  const phone = await register(page);
  // Sent before the order exists, so the simulated office knows of this user before there is
  // anything to handle.
  await page.request.post('/local/office', { data: { phone } });
  const { uuid } = await logIn(page, phone);
  const mall = mallAs(page, uuid);
  const { housingName: location, latitude, longitude } = communities[0]!;
  const place = { type: 1, location, latitude, longitude };
  // `type` stands after the spread and so overrides the 1 in `place`: a 'city' order saves 1,
  // while 'express' and 'offline' save 0, with the same location and coordinates.
  await saveAddress(page, uuid, {
    detail: '3号楼1102室',
    ...place,
    type: send_type === 'city' ? 1 : 0,
  });
  await payOutside(page, mall, await orderGoods(mall, goods[mch_id]!, { mch_id, send_type }));
  // The user is new and has ordered once, so the first order in the list is the one just paid.
  const [order] = (await mall('order/list', { status: 0, page: 1 })).list;
  return { phone, mall, id: order.id as number, no: order.order_no as string };
}

/**
 * Names match by substring, so an empty name matches each checkbox on the page, which serves to
 * count them.
 */
const line = (page: Page, name: string) => top(page).getByRole('checkbox', { name });
/** Opens the page for shipping an order, over another page to which it returns. */
async function openSending(page: Page, id: number, more = '') {
  // Changing the hash keeps the current page in the history, where loading an address afresh would
  // restart the app. The route is passed as an argument because the function runs in the browser
  // and can't see variables of the test.
  await page.evaluate((hash) => (location.hash = hash), `#/pages/app_admin/send/send?id=${id}${more}`);
  await isAt(page, 'pages/app_admin/send/send');
  // The recipient's name shows that the order has loaded, so callers can use the page at once.
  await expect(top(page).getByText('周小满')).toBeVisible();
}
const isBack = (page: Page) => isAt(page, 'pages/my/my');

test('a part leaves with a scanned number, the rest without a courier, and a number is corrected', async ({
  page,
}) => {
  const { mall, id, no } = await buy(page);
  await openAs(page, people.admin, 'pages/my/my');

  await page.evaluate(
    (hash) => (location.hash = hash),
    `#/pages/app_admin/change-add/change-add?order_no=${no}`,
  );
  // Waits for the stored address to fill the form before a part of it is changed.
  await expect(top(page).getByLabel('收货人')).toHaveValue('周小满');
  await top(page).getByLabel('街道、小区、楼栋和门牌号').fill('和平路36号5号楼');
  await tap(page, '保存地址');
  await isBack(page);

  await openSending(page, id);
  await expect(top(page).getByText('和平路36号5号楼')).toBeVisible();
  await expect(top(page).getByText('共2件')).toBeVisible();
  // Both goods are selected at first, hence '共2件'. This click takes the scarf out, so the scanned
  // number goes to the 蜜橘 alone and the count falls to 1.
  await line(page, '围巾').click();
  await scanParcel(page, 'SQ20418837205');
  await expect(top(page).getByPlaceholder('扫描或输入快递单号')).toHaveValue('SQ20418837205');
  await expect(top(page).getByText('共1件')).toBeVisible();
  await tap(page, '发货');
  await toast(page, '发货成功');
  await isBack(page);

  await openSending(page, id);
  // One checkbox is left, for the scarf. The goods already sent are marked as shipped and can't be
  // chosen again.
  await expect(line(page, '')).toHaveCount(1);
  await expect(top(page).getByText('已发货')).toBeVisible();
  await tap(page, '无需物流');
  await top(page).getByLabel('物流信息').fill('放在门卫处');
  await tap(page, '发货');
  await isBack(page);

  // `is_send=1` opens the parcels already sent, starting with the first. Choosing goods switches
  // to their parcel, and the unsaved number must still be there after switching to the scarf and
  // back. One '保存' then stores both changes.
  await openSending(page, id, '&is_send=1');
  await expect(top(page).getByPlaceholder('扫描或输入快递单号')).toHaveValue('SQ20418837205');
  await top(page).getByPlaceholder('扫描或输入快递单号').fill('SQ20418837206');
  await line(page, '围巾').click();
  await expect(top(page).getByLabel('物流信息')).toHaveValue('放在门卫处');
  await top(page).getByLabel('物流信息').fill('放在物业前台');
  await line(page, '蜜橘').click();
  await expect(top(page).getByPlaceholder('扫描或输入快递单号')).toHaveValue('SQ20418837206');
  await tap(page, '保存');
  await toast(page, '修改成功');
  await isBack(page);
  const { detail } = await mall(`order/detail&id=${id}`);
  // `toMatchObject` compares just the named fields, but the array's length and order count too:
  // there must be exactly two parcels, with the courier's first.
  expect(detail.detailExpress).toMatchObject([
    { express_no: 'SQ20418837206', send_type: 1 },
    { express_content: '放在物业前台', send_type: 2 },
  ]);

  // The office sees its parcels, each with its tracking.
  await page.evaluate(
    (hash) => (location.hash = hash),
    `#/pages/order/express-list/express-list?order_id=${id}&admin=1`,
  );
  await top(page).getByRole('button', { name: 'SQ20418837206' }).click();
  await isAt(page, 'pages/app_admin/express/express');
  await expect(top(page).getByText('商家已发货')).toBeVisible();
});

test('a pickup order that is to be shipped gets an address, and then goes on to shipping', async ({
  page,
}) => {
  const { id } = await buy(page, 'offline');
  await openAs(page, people.admin, `pages/app_admin/order-detail/order-detail?id=${id}`);
  await tap(page, '更多');
  await tap(page, '发货');
  // An order for pickup can't go straight to shipping. The question leads to the address form, and
  // saving there goes on to the shipping page instead of back.
  await page.getByRole('alertdialog').getByRole('button', { name: '填写地址' }).click();
  await isAt(page, 'pages/app_admin/change-add/change-add');
  await top(page).getByRole('button', { name: '所在地区' }).click();
  // Accepts the region that the dialog offers on opening.
  await page.getByRole('dialog', { name: '所在地区' }).getByRole('button', { name: '确定' }).click();
  await top(page).getByLabel('街道、小区、楼栋和门牌号').fill('和平路36号5号楼');
  await tap(page, '保存地址');
  await isAt(page, 'pages/app_admin/send/send');
  await expect(top(page).getByText('和平路36号5号楼')).toBeVisible();
  // One step back must reach the order's details, so the address form may not remain in the
  // history between the two pages.
  await page.goBack();
  await isAt(page, 'pages/app_admin/order-detail/order-detail');
});

test('a delivery service shows its price before it is booked', async ({ page }) => {
  const { mall, id } = await buy(page, 'city');
  await openAs(page, people.admin, 'pages/my/my');
  await openSending(page, id, '&send_type=2');
  await tap(page, '第三方配送');
  // The first '发货' just asks for the price. The order has no parcel until '确认发货', which is why the
  // server is asked both before and after it.
  await tap(page, '发货');
  await expect(top(page).getByRole('status')).toContainText(/配送费¥\d+\.\d\d/);
  expect((await mall(`order/detail&id=${id}`)).detail.detailExpress).toEqual([]);
  await tap(page, '确认发货');
  await isBack(page);
  expect((await mall(`order/detail&id=${id}`)).detail.is_send).toBe(1);
});

test('a merchant ships an order, and tracks its parcel', async ({ page }) => {
  const { id } = await buy(page, 'express', 3);
  // Merchants ship by courier, even if the buyer has chosen a rider (`send_type` 2).
  await page.route(/order_detail/, async (route) => {
    const response = await route.fetch();
    // A string pattern replaces its first occurrence only. Passing `response` along keeps the
    // status and headers of the real answer.
    const body = (await response.text()).replace('"send_type":0', '"send_type":2');
    await route.fulfill({ response, body });
  });
  await openOfficeAs(page, people.merchant, `plugins/mch/mch/send/send?id=${id}`);
  await tap(page, '发货');
  await fault(page, '快递单号不得为空');
  await tap(page, '获取电子面单');
  // A click on the label has to focus the field. The number is generated, so `toHaveValue` waits
  // for it before `inputValue` reads it, which doesn't wait for a value itself.
  await top(page).getByText('快递单号', { exact: true }).click();
  const number = top(page).getByRole('textbox', { name: '快递单号' });
  await expect(number).toBeFocused();
  await expect(number).toHaveValue(/^YL\d+$/);
  const no = await number.inputValue();
  await tap(page, '发货');
  await toast(page, '发货成功');
  // With `mch_id=3`, the same list leads to the merchant's tracking page and not to the mall's.
  await open(page, `pages/order/express-list/express-list?order_id=${id}&admin=1&mch_id=3`);
  await top(page).getByRole('button', { name: no }).click();
  await isAt(page, 'plugins/mch/mch/express/express');
  await expect(top(page).getByText('商家已发货')).toBeVisible();
});

test('a replacement is sent for an exchange, and the buyer sees its tracking number', async ({
  page,
  browser,
}) => {
  // A context of its own keeps the buyer's login apart from the admin's, so both stay logged in
  // during the test.
  const buyer = await (await browser.newContext()).newPage();
  const { phone, mall, id, no } = await buy(buyer);
  const { uuid } = await openAs(page, people.admin, 'pages/my/my');
  const office = mallAs(page, uuid);
  const lines = (await mall(`order/detail&id=${id}`)).detail.detail as { id: number }[];
  const post = { express: '四季物流', express_no: 'SJ20418837' };
  // Lists the ids of both goods as JSON text, such as '[7,8]', so the whole order leaves in one
  // parcel.
  const inside = JSON.stringify(lines.map((line) => line.id));
  const parcel = { ...post, customer_name: '', code: '', merchant_remark: '', express_content: '' };
  const sent = { ...parcel, is_express: 1, express_single_id: 0, order_detail_id: inside };
  await office('app_admin/send', { ...sent, order_id: id });
  // From here the order of calls matters: the buyer confirms receipt, asks to exchange the first
  // goods, the office agrees and names a return address, and the buyer sends the goods back. A
  // replacement is due after that.
  await mall(`order/confirm&id=${id}`);
  const exchange = { type: 2, cause: '质量问题', remark: '有一处裂了', refund_price: '', mobile: phone };
  const request = await mall('order/refund_submit', { ...exchange, id: lines[0]!.id, pic_list: '[]' });
  const [address] = (await office('app_admin/refund_address')).list;
  await office('app_admin/refund_handle', {
    order_refund_id: request.id,
    type: 2,
    is_agree: 1,
    refund_price: '',
    merchant_remark: '',
    address_id: address.id,
  });
  await mall('order/refund_send', { ...post, express_no: 'SJ20418838', id: request.id });

  // The order number narrows the list to this order, so the '发货' tapped next belongs to it.
  await open(page, `pages/app_admin/order/order?status=2&keyword=${no}`);
  await tap(page, '发货');
  // The order has two goods, but only the exchanged one is to be sent again.
  await expect(top(page).getByText('共1件')).toBeVisible();
  await expect(top(page).getByText('蜜橘')).toBeVisible();
  await top(page).getByPlaceholder('扫描或输入快递单号').fill('SQ20418837207');
  await tap(page, '发货');
  await toast(page, '发货成功');
  await expect(top(page).getByText('已换货')).toBeVisible();
  await openAs(buyer, phone, `pages/order/refund-detail/refund-detail?id=${request.id}`);
  await expect(top(buyer)).toContainText('SQ20418837207');
});
