/*
 * Checks the sheet in which a user chooses options, days and a number of pieces before buying or
 * adding to the cart. Goods are looked up by name in the mall's list, their page is opened, and
 * the buttons are tapped inside the sheet, since the page below has some with the same names. What
 * was chosen is then read from messages in the sheet, from the cart's badge, or from the record
 * that the order page receives in the browser's history state.
 */
import { expect, test, type Page } from '@playwright/test';
import { tapDay } from './calendar';
import { agree, button, isAt, mallAs, open, openAs, register, toast, top } from '../app';
import { centsText, dateText, dayText } from '@/resources/base/format';
import type { GoodsToPick, MallGoods } from '@/resources/mall/goods/goods';
import { appName } from '@/resources/base/operator';

/** The goods in the mall's answer. */
async function find(page: Page, name: string): Promise<GoodsToPick> {
  // Asks without a token, so this also works in the test where nobody is logged in. Only the first
  // 100 goods are searched, and a name that isn't among them makes the test fail here.
  const mall = mallAs(page);
  const { list } = (await mall('default/goods_list', { page: 1, size: 100 })) as { list: MallGoods[] };
  return mall('goods/attr', { id: list.find((goods) => goods.name.startsWith(name))!.id });
}

const picker = (page: Page) => page.getByRole('dialog', { name: '选择规格' });
/**
 * Limited to the sheet and to the exact name. It differs from the helper of the same name that
 * other tests import, which isn't used here.
 */
const tap = (page: Page, name: string) => picker(page).getByRole('button', { name, exact: true }).click();
const badge = (page: Page) => top(page).getByRole('button', { name: '购物车' }).locator('b');

/** Opens the picker on the goods' page. */
async function pick(page: Page, name: string, way = '立即购买') {
  // Returns the goods with their attributes, so a test can work out expected prices from the
  // mall's own data.
  const goods = await find(page, name);
  await open(page, `pages/goods/goods?id=${goods.id}`);
  await button(page, way).click();
  return goods;
}

test('options that are sold out in combination with the chosen ones are grey, also when the picker opens again', async ({
  page,
}) => {
  await openAs(page, await register(page));
  await pick(page, '羊毛围巾手套礼盒');
  const both = picker(page).getByRole('button', { name: '亲子两条' });
  await expect(both).toBeEnabled();
  // With this colour chosen, the set for parent and child is sold out, so its button turns grey
  // though it was enabled before.
  await tap(page, '石榴红');
  await expect(both).toBeDisabled();
  await tap(page, '关闭');
  await expect(picker(page)).toBeHidden();
  await button(page, '立即购买').click();
  // The colour is still chosen after closing, so the combination has to be grey without another
  // tap.
  await expect(both).toBeDisabled();
  await tap(page, '立即购买');
  await toast(page, '请先选规格');
  // The message has to be within the sheet: screen readers ignore everything outside.
  await expect(picker(page).getByRole('status')).toHaveText('请先选规格');
  await tap(page, '围巾+手套');
  await expect(picker(page).getByText('已选：石榴红、围巾+手套')).toBeVisible();
  await tap(page, '立即购买');
  await isAt(page, 'pages/order-submit/order-submit');
  // The order page gets its goods through the history state. The two empty objects demand exactly
  // two attributes, one for each group of options, whatever they contain.
  expect(await page.evaluate(() => history.state.record.mch_list)).toMatchObject([
    { goods_list: [{ num: 1, cat_id: 0, attrs: [{}, {}] }] },
  ]);
});

test('two pieces are added to the cart from a card, and the badge shows them after a reload', async ({
  page,
}) => {
  await openAs(page, await register(page));
  const { id } = await find(page, '羊毛围巾手套礼盒');
  await open(page, `pages/goods/goods?id=${id}`);
  await top(page).getByRole('button', { name: /^购买/ }).first().click();
  await picker(page).locator('.van-stepper__plus').click();
  await tap(page, '加入购物车');
  await toast(page, '加入购物车成功');
  await expect(badge(page)).toHaveText('2');
  // The reload drops what the page kept in memory, so the number has to be loaded again. It counts
  // pieces, not kinds of goods.
  await page.reload();
  await expect(badge(page)).toHaveText('2');
});

test('three nights over the end of a month cost the sum of their days', async ({ page }) => {
  await openAs(page, await register(page));
  const { attr } = await pick(page, '江畔民宿');
  const now = new Date();
  // The end of this month, or of the next one if this month ends within three days: rooms can be booked from tomorrow
  // on.
  const month = now.getMonth() + (new Date(+now + 3 * 86_400_000).getMonth() === now.getMonth() ? 1 : 2);
  // Day 0 is the last day of the month before, and -1 the day before that. On 10 May the days are
  // 30 May, 31 May, 1 June and 2 June; on 30 May, three days on is already June, so they are 29
  // June, 30 June, 1 July and 2 July. Months past December roll over into the next year.
  const days = [-1, 0, 1, 2].map((day) => dateText(new Date(now.getFullYear(), month, day)));

  await tap(page, '大床房');
  await tap(page, '立即购买');
  await toast(page, '请选择日历信息');
  await tapDay(picker(page), dayText(days[0]!));
  await tap(page, '下个月');
  await tapDay(picker(page), dayText(days[3]!));
  await expect(picker(page).getByText('共3晚')).toBeVisible();
  // The fourth day is the departure and costs nothing, so only the first three count as nights.
  const nights = attr[0]!.date!.filter(({ date }) => days.slice(0, 3).includes(date.value));
  const cents = nights.reduce((sum, { value }) => sum + Number(value.calc_price) * 100, 0);
  // Makes sure that the sum covers three prices: a day missing from the mall's answer would
  // otherwise just lower it.
  expect(nights).toHaveLength(3);
  await expect(picker(page).getByText(centsText(cents))).toBeVisible();

  await tap(page, '立即购买');
  await expect(page).toHaveURL(/order-submit\?sale=form_order/);
  const [entry] = await page.evaluate(() => history.state.record.mch_list);
  // The dates travel as JSON text inside the entry, with the arrival in "before" and the departure
  // in "after".
  expect(JSON.parse(entry.date)).toMatchObject({ before: days[0], after: days[3] });
});

test('limits for the number of pieces are shown', async ({ page }) => {
  await openAs(page, await register(page));
  await pick(page, '水果玉米');
  const number = picker(page).getByRole('spinbutton');
  await expect(number).toHaveValue('3');
  // Below the minimum of 3, the number goes back to 3 instead of staying invalid.
  await number.fill('1');
  await number.press('Enter');
  await toast(page, '该商品3根起售');
  await expect(number).toHaveValue('3');
  // The stock is visible before the user taps "立即购买".
  await number.fill('999');
  await toast(page, '库存不足');
  await expect(number).not.toHaveValue('999');
  await number.fill('');
  // Tapping the label takes the focus from the empty field, which then returns to the minimum.
  await picker(page).getByText('数量', { exact: true }).click();
  await expect(number).toHaveValue('3');

  // Opens other goods with another picker. The locator above is evaluated anew with each use, so
  // it finds the number field of this one.
  await pick(page, '散养鸡蛋', '加入购物车');
  // A disabled button shows its reason when it is tapped.
  const more = picker(page).locator('.van-stepper__plus');
  await more.click();
  // The first click has reached the limit of 2. The button is now disabled, and force skips
  // Playwright's wait for it to become enabled.
  await more.click({ force: true });
  await toast(page, '每人限购2份');
  await expect(number).toHaveValue('2');
});

test('before a sale begins, a reminder replaces the buttons, on the page and in the picker', async ({
  page,
}) => {
  await openAs(page, await register(page));
  await pick(page, '儿童木雪橇', '加入购物车');
  await expect(picker(page).getByRole('button', { name: '立即购买' })).toBeHidden();
  await tap(page, '开售提醒');
  await toast(page, '订阅成功，开售前5分钟提醒您');
  await expect(picker(page).getByRole('button', { name: '已设置提醒' })).toBeDisabled();
  await tap(page, '关闭');
  await expect(picker(page)).toBeHidden();
  // The reminder was set in the picker, and the page below has to know about it without a reload.
  await expect(top(page).getByRole('button', { name: '已设置提醒' })).toBeVisible();
});

test('a visitor who buys from a card goes on after the login', async ({ page }) => {
  // Nobody is logged in here, so the purchase has to stop for the login.
  const { id } = await find(page, '羊毛围巾手套礼盒');
  await open(page, `pages/goods/goods?id=${id}`);
  await top(page).getByRole('button', { name: /^购买/ }).first().click();
  await tap(page, '立即购买');
  await page.getByRole('button', { name: '去登录' }).click();
  const login = page.getByRole('dialog', { name: `欢迎登录${appName}` });
  await agree(login);
  await login.getByRole('button', { name: '本机号码一键登录' }).click();
  // The purchase continues by itself after the login; the user doesn't tap the button a second
  // time.
  await isAt(page, 'pages/order-submit/order-submit');
  await page.goBack();
  await isAt(page, 'pages/goods/goods');
  // Going back must not bring up the sheet again once the purchase has moved on.
  await expect(picker(page)).toBeHidden();
});

test('a sale can add options, its own price and cart, and fields of the order', async ({ page }) => {
  await openAs(page, await register(page), 'workshop/widgets/widgets');
  // Told apart by the option that this sale adds.
  const weekly = picker(page).filter({ hasText: '期数' });
  const tapThere = (name: string) => weekly.getByRole('button', { name, exact: true }).click();
  await tapThere('中号');
  await tapThere('立即购买');
  // The added option is required just like the goods' own ones.
  await toast(page, '请选择期数');
  await tapThere('4期');
  await weekly.locator('.van-stepper__plus').click();
  await expect(weekly).toContainText('小计：¥480.00');
  await tapThere('加入购物车');
  await toast(page, '每周2件，放进了它自己的购物车');
  await expect(weekly).toBeHidden();
  await top(page).getByRole('button', { name: '再次打开' }).click();
  await tapThere('立即购买');
  await expect(page).toHaveURL(/order-submit\?sale=workshop/);
  const [entry] = await page.evaluate(() => history.state.record.mch_list);
  // Opened again, the picker still has the 4 periods chosen but starts at one piece, so the order
  // has num 1 although 2 went into the cart. The sale's own fields appear both in the entry and in
  // its goods.
  expect(entry).toMatchObject({ sample: 1, goods_list: [{ num: 1, weeks: 4 }] });
});
