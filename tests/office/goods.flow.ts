/*
 * Edits goods in the office of the mall and checks what becomes of the input when something
 * interrupts it: a reload, a step back, a change from another phone or an answer that never
 * arrives. The helpers above the tests find rows and fields by their visible names, and `addGoods`
 * fills in a form but leaves the saving to its caller. `saveUnheard` makes the server save while
 * the page can't know it, which the tests on lost answers build on. The last test lets a buyer's
 * running group buy meet a change of options.
 */
import { expect, test, type Page, type Route } from '@playwright/test';
import { isAt, logIn, onlyFirst, open, openAs, payBy, register, saveAddress, tap, toast, top } from '../app';

const ADMIN = '13800000009';
const LIST = 'pages/app_admin/goods/goods';
/**
 * The button's name decides where it is looked for: 确定 belongs to a plain dialog, while other
 * names, such as 放弃 or 继续编辑, belong to an alert dialog.
 */
const agree = (page: Page, name = '确认') =>
  page
    .getByRole(/^确定$/.test(name) ? 'dialog' : 'alertdialog')
    .getByRole('button', { name, exact: true })
    .click();
/**
 * The match is exact, because 价格 is also part of 大价格 and 小价格 once the goods have options.
 */
const field = (page: Page, name: string) => top(page).getByLabel(name, { exact: true });
const row = (page: Page, name: string) => top(page).getByRole('article').filter({ hasText: name });
const choose = async (page: Page, name: string, entry: string) => {
  await tap(page, `${name} 更多`);
  await top(page).getByRole('menuitem', { name: entry, exact: true }).click();
};
async function search(page: Page, name: string) {
  await tap(page, '请输入商品名称搜索');
  await field(page, '商品名称').fill(name);
  await field(page, '商品名称').press('Enter');
}

/**
 * Returns with the form unsaved and the photo possibly still on its way, so callers wait until 上传中
 * is gone.
 */
async function addGoods(page: Page, name: string) {
  await tap(page, '添加商品');
  // The wait for the file chooser has to begin before the tap that opens it, or the event could be
  // missed.
  const chooser = page.waitForEvent('filechooser');
  await tap(page, '添加照片');
  await (await chooser).setFiles('server/images/mall/goods/kite.png');
  await field(page, '请输入商品名称').fill(name);
  await field(page, '价格').fill('12.5');
  await field(page, '库存').fill('8');
}
/**
 * Joins the fields in the order of the page, price and stock by turns: "12.5 30 20 30" is 12.5
 * with 30 in stock, then 20 with 30 in stock.
 */
const prices = (page: Page) =>
  top(page)
    .locator('input[name=price], input[name=stock]')
    .evaluateAll((fields) => fields.map((one) => (one as HTMLInputElement).value).join(' '));

test('new goods get their kinds, and the price of existing ones takes three taps to change', async ({
  page,
}) => {
  // The tags have to appear as plain text. If a page took them for markup, its text would lack
  // them and `row` would find nothing.
  const name = '<i>手写</i>春联';
  await openAs(page, ADMIN, LIST);
  await tap(page, '添加商品');
  await tap(page, '保存');
  await expect(top(page).getByRole('alert')).toHaveText([
    '请上传商品图片',
    '请输入商品名称',
    '请输入价格，请输入库存',
  ]);
  await tap(page, '返回');
  await addGoods(page, name);

  await expect(top(page).getByText('上传中')).toHaveCount(0);
  await tap(page, '添加规格组 如重量、颜色');
  await page.getByRole('dialog').getByPlaceholder('如重量、颜色').fill('尺寸');
  await agree(page, '确定');
  await field(page, '规格值1').fill('小');
  await field(page, '规格值1').press('Enter');
  await field(page, '规格值2').fill('小');
  // Two options of the same name are refused, and so is an empty one. In the second case only the
  // empty field is marked as invalid.
  await tap(page, '保存');
  await toast(page, '同一规格组下，规格名不能重复');
  await field(page, '规格值2').fill('');
  await tap(page, '保存');
  await toast(page, '请输入规格值');
  await expect(field(page, '规格值2')).toHaveAttribute('aria-invalid', 'true');
  await expect(field(page, '规格值1')).toHaveAttribute('aria-invalid', 'false');
  await field(page, '规格值2').fill('大');
  // The phone may have closed the app meanwhile.
  await page.reload();
  await expect(field(page, '规格值2')).toHaveValue('大');
  // Going back by mistake asks first.
  for (const leave of [() => tap(page, '返回'), () => page.goBack()]) {
    await leave();
    await agree(page, '继续编辑');
  }
  await tap(page, '保存');
  await expect(field(page, '大价格')).toHaveValue('12.5');
  // The first option takes over the price and the stock of the goods, 12.5 and 8. The second gets
  // the price but a stock of 0, so the total doesn't grow by itself.
  expect(await prices(page)).toBe('12.5 8 12.5 0');
  await field(page, '全部库存').fill('30');
  await field(page, '全部库存').press('Enter');
  await field(page, '大价格').fill('20');
  expect(await prices(page)).toBe('12.5 30 20 30');
  await tap(page, '保存');

  // The stock is the sum of both options, 30 + 30 = 60, and the price is that of the cheaper one:
  // 12.50 here, as the other costs 20.
  await expect(row(page, name)).toContainText('12.50库存:60');
  // The three taps are the row's menu, its entry 编辑 and 保存. Filling in the price needs none.
  await choose(page, name, '编辑');
  await field(page, '小价格').fill('15');
  await tap(page, '保存');
  await expect(row(page, name)).toContainText('15.00');

  await choose(page, name, '下架');
  await agree(page);
  await expect(row(page, name)).toHaveCount(0);
  // Goods that are taken off sale move to this tab, and are deleted from there.
  await top(page).getByRole('tab', { name: '已下架' }).click();
  await choose(page, name, '删除');
  await expect(page.getByRole('alertdialog')).toContainText(`${name}是否删除该商品`);
  await agree(page);
  await expect(row(page, name)).toHaveCount(0);
});

test('input is restored after a reload, until it is saved or discarded', async ({ page, browser }) => {
  const name = '竹编小灯笼';
  await openAs(page, ADMIN, LIST);
  await addGoods(page, name);
  await expect(top(page).getByText('上传中')).toHaveCount(0);
  await page.reload();
  await expect(field(page, '请输入商品名称')).toHaveValue(name);
  await expect(field(page, '价格')).toHaveValue('12.5');
  // A form without a photo is refused, as the first test shows, so this save also proves that the
  // photo was restored.
  await tap(page, '保存');
  await isAt(page, LIST);
  await search(page, name);
  await expect(top(page).getByRole('article')).toHaveCount(1);

  await choose(page, name, '编辑');
  await field(page, '价格').fill('99');
  // Leaving the form keeps 99 as unsaved input for these goods. 放弃修改 drops it, and the saved 12.50
  // is back.
  await tap(page, '返回');
  await choose(page, name, '编辑');
  await expect(field(page, '价格')).toHaveValue('99');
  await tap(page, '放弃修改');
  await agree(page, '放弃');
  await expect(field(page, '价格')).toHaveValue('12.50');

  // Input that is outdated, as the goods have been changed on another phone, is only mentioned once.
  await field(page, '价格').fill('99');
  await tap(page, '返回');
  // The other phone is a separate context, so it doesn't see the unsaved 99 and starts from the
  // saved price.
  const other = await (await browser.newContext()).newPage();
  await openAs(other, ADMIN, LIST);
  await search(other, name);
  await choose(other, name, '编辑');
  await field(other, '价格').fill('13');
  await tap(other, '保存');
  await isAt(other, LIST);
  const notice = top(page).getByText('上次没有保存的内容已失效');
  await choose(page, name, '编辑');
  await expect(notice).toBeVisible();
  // The first visit dropped the outdated 99 and said so. The second shows the 13.00 of the other
  // phone without a notice.
  await tap(page, '返回');
  await choose(page, name, '编辑');
  await expect(field(page, '价格')).toHaveValue('13.00');
  await expect(notice).toBeHidden();
  await tap(page, '返回');
  // The form for the next goods is empty.
  await tap(page, '添加商品');
  await expect(field(page, '价格')).toHaveValue('');
});

/** The goods are saved, but the answer gets lost. */
async function saveUnheard(page: Page) {
  const lose = async (route: Route) => {
    // The request is carried out on the server first, and then fails for the page. With the abort
    // alone, nothing would have been saved.
    await route.fetch();
    await route.abort();
  };
  await onlyFirst(page, /goods_edit/, lose);
  await tap(page, '保存');
  await agree(page, '刷新页面');
}

test('new goods whose answer was lost are not created again by further input, unless the user wants that', async ({
  page,
}) => {
  const name = '藤编果盘';
  await openAs(page, ADMIN, LIST);
  await addGoods(page, name);
  await expect(top(page).getByText('上传中')).toHaveCount(0);
  await saveUnheard(page);
  // The input now differs from what the server has saved. The page still has to remember after the
  // reload that these goods were submitted.
  await field(page, '价格').fill('55');
  await page.reload();
  await expect(field(page, '价格')).toHaveValue('55');
  await tap(page, '保存');
  // This tap only brings up the warning. The test doesn't tap again, so the search below has to
  // find exactly one row.
  await toast(page, '上次已提交成功。还要提交，请再点一次');
  await tap(page, '返回');
  await search(page, name);
  await expect(row(page, name)).toHaveCount(1);
});

test('after a lost answer, further input is kept, for these goods and for others', async ({ page }) => {
  // The first goods lose their answers, while the second are edited in between to show that
  // neither input ends up in the other's form.
  const [one, other] = ['藤编小花篮', '藤编大花篮'];
  await openAs(page, ADMIN, LIST);
  for (const name of [one, other]) {
    await addGoods(page, name);
    await expect(top(page).getByText('上传中')).toHaveCount(0);
    await tap(page, '保存');
    await expect(row(page, name)).toBeVisible();
  }
  await choose(page, one, '编辑');
  await field(page, '库存').fill('10');
  await saveUnheard(page);

  await page.reload();
  await toast(page, '上次的修改已经保存成功');
  // The page has learnt that the stock of 10 was saved, so 20 counts as a new change. Its answer
  // gets lost as well.
  await field(page, '库存').fill('20');
  await saveUnheard(page);
  await tap(page, '返回');
  await choose(page, other, '编辑');
  await field(page, '价格').fill('77');
  await tap(page, '保存');
  // Only the price was changed here. A stock of 8 shows that the 20 of the other goods wasn't
  // carried over.
  await expect(row(page, other)).toContainText('77.00库存:8');

  await choose(page, one, '编辑');
  await expect(field(page, '库存')).toHaveValue('20');
  await field(page, '库存').fill('30');
  await saveUnheard(page);
  // The last input wins: 30 has been saved unheard, and 33 is typed after it and saved with an
  // answer.
  await field(page, '库存').fill('33');
  await tap(page, '保存');
  await expect(row(page, one)).toContainText('库存:33');
});

/** Registers a user who begins a group buy for these goods, and pays. */
async function beginGroup(page: Page, goods: string) {
  const phone = await register(page);
  // The order needs an address, which is saved by a request rather than through the pages.
  await saveAddress(page, (await logIn(page, phone)).uuid);
  await openAs(page, phone, 'plugins/pt/index/index');
  await tap(page, '家里常用');
  await row(page, goods).getByText('去开团').click();
  await top(page)
    .getByRole('button', { name: /一键开团/ })
    .click();
  await page.getByRole('dialog', { name: '选择规格' }).getByRole('button', { name: '一键开团' }).click();
  await tap(page, '提交订单');
  await payBy(page, '支付宝');
  // One buyer is still missing, so the group stays open and paid for while the office edits the
  // goods.
  await expect(top(page)).toContainText('还差1人');
}

test('running group buys go on if an option is added, and the form asks before all old options are removed', async ({
  page,
  browser,
}) => {
  const name = '泡沫洗手液，孩子抢着洗手';
  const buyer = await (await browser.newContext()).newPage();
  await beginGroup(buyer, name);
  const question = page.getByRole('alertdialog');
  const answer = (word: string) => question.getByRole('button', { name: word }).click();

  await openAs(page, ADMIN, LIST);
  await search(page, name);
  await choose(page, name, '编辑');
  await tap(page, '添加规格组 如重量、颜色');
  await page.getByRole('dialog').getByPlaceholder('如重量、颜色').fill('香味');
  await agree(page, '确定');
  await field(page, '规格值1').fill('桃子');
  await field(page, '规格值1').press('Enter');
  await field(page, '规格值2').fill('柠檬');
  await tap(page, '保存');
  await expect(field(page, '柠檬库存')).toHaveValue('0');
  // The goods get their first options, and this is saved without a question. The question further
  // down still counts one running group buy, so this save hasn't ended it.
  await tap(page, '保存');
  await toast(page, '保存成功');

  await choose(page, name, '编辑');
  await tap(page, '编辑香味');
  // Each removal is confirmed by itself. After both, no option is left that existed when the form
  // was opened.
  for (const option of ['桃子', '柠檬']) {
    await tap(page, `删除${option}`);
    await answer('确定');
  }
  await tap(page, '添加');
  await field(page, '规格值1').fill('海盐');
  await tap(page, '保存');
  await field(page, '海盐库存').fill('9');
  await tap(page, '保存');
  await expect(question).toContainText('正在进行的1个拼团会结束，款项退给买家');
  // Cancelling must change nothing on either side: the form keeps its input, and the buyer's group
  // still waits for one more.
  await answer('取消');
  await expect(field(page, '海盐库存')).toHaveValue('9');
  await buyer.reload();
  await expect(top(buyer)).toContainText('还差1人');

  await tap(page, '保存');
  // Confirming ends the group. The buyer then sees that it failed, and finds the refund among the
  // notices.
  await answer('保存');
  await expect(row(page, name)).toContainText('库存:9');
  await buyer.reload();
  await expect(top(buyer)).toContainText('拼团失败');
  await expect(top(buyer).getByRole('button', { name: '活动已结束' })).toBeDisabled();
  await open(buyer, 'pages/notice/index/index');
  await expect(top(buyer)).toContainText(/因商品规格已更换未成团，[\d.]+元已退回/);
});
