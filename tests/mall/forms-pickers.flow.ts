/*
 * Operates the pickers of two forms: wheels for regions, kinds, times, dates and shops, and a
 * calendar for a booking. Each test starts with a newly registered user on the form's page.
 * `turnWheels` opens a field, turns its wheels from the first to the last and confirms, and the
 * tests then read the result from the field's own button. The booking also checks that the chosen
 * days change the price.
 */
import { expect, test, type Page } from '@playwright/test';
import { dayIn, tapDay } from './calendar';
import { fault, openAs, register, top } from '../app';

/** The ids of the mall's pages with these forms. */
const [ROOM, FURNITURE] = [8, 10];
const openForm = async (page: Page, id: number) =>
  openAs(page, await register(page), `pages/mall-index/mall-index?page_id=${id}`);
const field = (page: Page, title: string) => top(page).getByRole('button', { name: title });
/**
 * Restricting it to visible dialogs finds the open picker even if closed ones remain in the
 * document.
 */
const sheet = (page: Page) => page.getByRole('dialog').filter({ visible: true });
const confirm = (page: Page) => sheet(page).getByRole('button', { name: '确定' }).click();
/** Opens a field's picker, and turns its wheels to these entries one after the other. */
async function turnWheels(page: Page, title: string, ...entries: string[]) {
  await field(page, title).click();
  for (const entry of entries) {
    // Two wheels can hold the same entry, such as 北京市 as province and as city; the first match is
    // taken.
    const wheel = sheet(page).getByRole('option', { name: entry, exact: true }).first();
    await wheel.click();
    // A later wheel's options depend on this entry, so the next click waits until it's selected.
    await expect(wheel).toHaveClass(/selected/);
  }
  await confirm(page);
}

test('each wheel shows the options below the entry of the one before it', async ({ page }) => {
  await openForm(page, FURNITURE);
  await top(page).getByRole('button', { name: '预约搬运' }).click();
  await fault(page, '请选择所在地区');

  // Only the province is turned; the city and the district follow with entries of that province.
  await turnWheels(page, '所在地区', '河北省');
  await expect(field(page, '所在地区')).toHaveText('河北省 - 廊坊市 - 三河市');
  // The second entry belongs to the third wheel, because 北京市 is already set as the city.
  await turnWheels(page, '所在地区', '北京市', '朝阳区');
  await expect(field(page, '所在地区')).toHaveText('北京市 - 北京市 - 朝阳区');
  await turnWheels(page, '家具种类', '柜子', '书柜');
  await expect(field(page, '家具种类')).toHaveText('柜子 - 书柜');
  await turnWheels(page, '上门时间', '10:00 - 11:00');
  await expect(field(page, '上门时间')).toHaveText('10:00 - 11:00');
  // Without entries the picker is just opened and confirmed, so the proposed date is taken and
  // only its format can be checked.
  await turnWheels(page, '上门日期');
  await expect(field(page, '上门日期')).toHaveText(/^\d{4}-\d\d-\d\d$/);
  await turnWheels(page, '送到哪个门店', '邻里商城 和平里店');
  await expect(field(page, '送到哪个门店')).toHaveText('邻里商城 和平里店');
  await expect(top(page).getByText('请选择所在地区')).toBeHidden();
});

test('a room is booked for consecutive days, and the price depends on them', async ({ page }) => {
  await openForm(page, ROOM);
  const price = top(page).getByRole('button', { name: '大客厅' });
  await expect(price).toContainText('150');

  // Both ends count: from day 2 to day 4 makes three days, and 3 × 150 gives the 450 expected
  // below.
  const [from, to] = [dayIn(2), dayIn(4)];
  await field(page, '借用日期').click();
  await expect(sheet(page)).toContainText('请选择日期');
  // The taps are made in order, the first day and then the last.
  for (const day of [from, to]) await tapDay(sheet(page), day);
  await expect(sheet(page)).toContainText('共3天');
  await confirm(page);
  await expect(field(page, '借用日期')).toHaveText(`${from} ~ ${to} 共3天`);
  await expect(price).toContainText('450');
});
