/*
 * Opens prepared orders of one user and checks what the detail page shows and where its buttons
 * lead. A client for requests is set up before each test; it finds an order by its goods, and the
 * page is then opened with that order's id and sign. States that the prepared orders don't have
 * are made by changing the server's answer on its way to the page, which has to be arranged before
 * the order is opened.
 */
import { expect, test, type Page } from '@playwright/test';
import { copied, type Mall, mallAs, open, openAs, people, tap, toast, top } from '../app';

const DETAIL = 'pages/order/order-detail/order-detail';

test.use({ permissions: ['clipboard-read', 'clipboard-write'] });

/**
 * Assigned anew before each test, since the client belongs to that test's page. The helpers below
 * read it, so they work only inside a test.
 */
let mall: Mall;
test.beforeEach(async ({ page }) => {
  mall = mallAs(page, (await openAs(page, people.resident)).uuid);
});

/** Opens the user's oldest order with these goods. */
async function openOrder(page: Page, goods: string) {
  // The oldest order is last in the list. Newer orders with the same goods, for example from other
  // tests, don't get in the way.
  const { id, sign } = (await mall('order/list', { status: 0, page: 1, keyword: goods })).list.at(-1);
  await open(page, `${DETAIL}?id=${id}&sign=${sign}`);
  await expect(top(page).getByRole('heading', { name: '订单信息' })).toBeVisible();
}
/** Changes the order in the server's answers. */
const change = (page: Page, changes: () => object) =>
  page.route(/api.{1,3}order.{1,3}detail/, async (route) => {
    const response = await route.fetch();
    const { data, ...told } = await response.json();
    // The changes come last and therefore replace fields of the same name. All other fields keep
    // the server's values.
    const detail = { ...data.detail, ...changes() };
    await route.fulfill({ response, json: { ...told, data: { detail } } });
  });

test('an order shows everything about its kind of goods', async ({ page }) => {
  // Each order is found by a name from its goods, and stands for one kind of delivery, payment or
  // state with the texts that belong to it.
  const kinds: Record<string, (string | RegExp)[]> = {
    枣花蜂蜜: ['待收货', '风铃快递', '商家留言：草莓怕压', '优惠券抵扣-¥10.00', '合计: ¥139.00'],
    护眼台灯: ['部分发货', '该订单已拆成多个包裹发货，点击查看详情'],
    榉木餐椅: ['该订单已拆成多个包裹发货，点击查看详情', '申请售后'],
    鲜活基围虾: ['吴嘉树 13900008812', '发货方式：同城配送'],
    手工三鲜水饺: ['邻里商城 滨江花园店', '联系电话：', '下单信息：林晓梅', '支付方式：余额支付', '申请退款'],
    竹浆卷纸: ['支付方式：货到付款'],
    江畔民宿: ['待使用', '导航', /\d 至 \d/],
    现摘蜜橘: ['第1期：快递公司：风铃快递', /第4期：待发货[-\d]+发货/, '每周一次，共4期', '运费¥8.00x4期'],
    双层便当盒: ['兑换积分200兑换金额¥29.00', '合计: 200积分+¥29.00'],
    黄油曲奇铁盒: ['兑换码：LLSC-8842-6107'],
    水洗棉四件套: ['绣上的名字：小满', '床的尺寸：1.5米'],
    老字号五仁酥饼: ['退款待审核'],
    郁金香: ['已关闭'],
    红富士苹果: ['已申请售后(待商家审核)', '售后详情'],
  };
  for (const [goods, texts] of Object.entries(kinds)) {
    await openOrder(page, goods);
    // The name of the goods is passed as the message, so a failure tells which order of the loop
    // it concerns.
    for (const text of texts) await expect(top(page), goods).toContainText(text);
  }
});

test('an unpaid order counts down, and is loaded again until it is closed', async ({ page }) => {
  const unpaid = {
    status: 0,
    is_pay: 0,
    pay_type: 1,
    cancel_status: 0,
    new_status: 0,
    status_text: '待付款',
  };
  const answers = [
    { ...unpaid, rest_auto_cancel_time: 3 },
    // The time is over, but the server hasn't closed the order yet.
    { ...unpaid, rest_auto_cancel_time: 0 },
    { ...unpaid, cancel_status: 1, new_status: 2, status_text: '已关闭', rest_auto_cancel_time: 0 },
  ];
  let asked = 0;
  // The first three requests get the three answers in turn, and later ones the last again. The
  // counter still rises, so a fourth request would show at the end.
  await change(page, () => answers[Math.min(asked++, 2)]!);
  await openOrder(page, '粗陶茶壶');
  // The last digit is left open because the countdown from 3 may already have moved on when the
  // text is read.
  await expect(top(page)).toContainText(/需支付：￥68.00\s+剩余00小时00分0\d秒/);
  await expect(top(page).getByRole('heading', { name: '已关闭' })).toBeVisible();
  await expect(top(page)).not.toContainText('需支付');
  // Longer than the page waits between two requests.
  await page.waitForTimeout(2500);
  expect(asked).toBe(3);
});

test('codes can be opened, copied and explained', async ({ page }) => {
  await openOrder(page, '江畔影院观影券');
  await expect(top(page)).not.toContainText('【2】');
  await tap(page, '点击展开');
  const card = top(page).locator('.code').last();
  await expect(card).toContainText('【2】');
  // The card's fields are read in the order they are shown, number before password, and the copied
  // text must repeat both on lines of their own.
  const [no, password] = await card.locator('dd').allInnerTexts();
  await card.getByRole('button', { name: '复制全部' }).click();
  await toast(page, '复制成功');
  await copied(page, `卡号:${no}\n卡密:${password}\n`);
  await tap(page, '使用说明');
  await expect(top(page)).toContainText('每张卡只能使用一次');
});

test('a bundle can be opened, and each of its goods can be returned', async ({ page }) => {
  await openOrder(page, '加厚毛圈袜');
  await expect(top(page)).toContainText('固定套餐');
  await expect(top(page)).not.toContainText('触屏针织手套');
  const second = top(page).locator('section section').filter({ hasText: '搭配套餐' });
  await second.getByRole('button', { name: '点击展开套餐详情' }).click();
  // Opening the second bundle must leave the first one closed, so these goods stay hidden.
  await expect(top(page)).not.toContainText('触屏针织手套');
  // The last button in the bundle belongs to its last item. The next page must show that item, not
  // the bundle's first.
  await second.getByRole('button', { name: '申请售后' }).last().click();
  await expect(page).toHaveURL(/select-refund-type/);
  await expect(top(page)).toContainText('玫瑰手工皂');
});

test('an order leads to its store, its rider, its parcels and its refund', async ({ page }) => {
  await openOrder(page, '手工三鲜水饺');
  await tap(page, '导航');
  await expect(page.getByRole('dialog').getByText('邻里商城 滨江花园店')).toBeVisible();
  await page.getByRole('button', { name: '取消' }).click();
  const ways: [goods: string, button: string, route: RegExp][] = [
    ['手工三鲜水饺', '申请退款', /order-refund/],
    ['枣花蜂蜜', '物流', /express-detail/],
    ['护眼台灯', '该订单已拆成多个包裹发货，点击查看详情', /express-list/],
    ['鲜活基围虾', '查看骑手位置', /city-map/],
    ['红富士苹果', '售后详情', /refund-detail/],
  ];
  for (const [goods, button, route] of ways) {
    // The order is opened again in each round, as the tap before has left its page.
    await openOrder(page, goods);
    await tap(page, button);
    await expect(page).toHaveURL(route);
  }
});

test('an order that two riders bring leads to both', async ({ page }) => {
  const { id } = (await mall('order/list', { status: 0, page: 1, keyword: '鲜活基围虾' })).list.at(-1);
  const [parcel] = (await mall(`order/detail&id=${id}`)).detail.detailExpress;
  // The second parcel is a copy of the first with another id. Two entries are enough for the page
  // to offer the list instead of a single parcel.
  await change(page, () => ({ detailExpress: [parcel, { ...parcel, id: parcel.id + 1 }] }));
  await openOrder(page, '鲜活基围虾');
  await expect(top(page)).toContainText(parcel.city_name);
  await tap(page, '该订单已拆成多个包裹发货，点击查看详情');
  await expect(page).toHaveURL(/express-list/);
});

test('an order for a form has no delivery, and leads to the answers', async ({ page }) => {
  const form = {
    sign: 'diy',
    plugin_data: { diy_form_id: 7 },
    customization_status: 1,
    btn_name: '定制信息',
  };
  await change(page, () => form);
  await openOrder(page, '长绒棉毛巾');
  await expect(top(page)).not.toContainText('滨江花园3号楼');
  // A list of texts checks number and order too, so no further button may appear in the footer.
  await expect(top(page).locator('footer').getByRole('button')).toHaveText([
    '定制信息',
    '申请退款',
    '表单详情',
  ]);
  await tap(page, '表单详情');
  // The 7 is the `diy_form_id` given above, so the link must be built from the answer.
  await expect(page).toHaveURL(/diy\/detail\/detail\?id=7/);
});
