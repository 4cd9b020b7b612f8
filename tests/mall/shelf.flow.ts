import { expect, test, type Page } from '@playwright/test';
import { logIn, newPhone, open, openAs, people, register, top } from '../app';

const button = (page: Page, name: string) => top(page).getByRole('button', { name, exact: true });

/** The mall's office puts goods onto its shelf, or takes them down. */
async function shelve(page: Page, id: number, status: 0 | 1) {
  const { uuid } = await logIn(page, people.admin);
  const answer = await page.request.post('/web/index.php?r=api/app_admin/goods_switch', {
    headers: { 'X-Access-Token': uuid },
    form: { id, status },
  });
  expect(await answer.json()).toMatchObject({ code: 0 });
}
const idIn = (page: Page) => Number(new URL(page.url().replace('#/', '')).searchParams.get('goods_id'));

test('while goods are off the shelf, their groups and bargains say so before anybody taps, and go on after that', async ({
  page,
}) => {
  await openAs(page, await register(page, newPhone()), 'plugins/pt/index/index');
  await top(page)
    .getByRole('button', { name: /鲜活基围虾/ })
    .first()
    .click();
  await button(page, '去参团').click();
  await expect(button(page, '我要参团')).toBeEnabled();
  const group = page.url();
  await page.goBack();
  const shrimps = idIn(page);
  await shelve(page, shrimps, 0);
  try {
    await page.goto(group);
    await page.reload();
    await expect(button(page, '商品已下架')).toBeDisabled();
    await expect(top(page)).toContainText('暂时不能参团');
  } finally {
    await shelve(page, shrimps, 1);
  }
  await page.reload();
  await expect(button(page, '我要参团')).toBeEnabled();

  await open(page, 'plugins/bargain/index/index');
  await top(page).getByRole('article').filter({ hasText: '粗陶茶壶' }).getByRole('button').first().click();
  await expect(button(page, '发起砍价')).toBeVisible();
  const teapot = idIn(page);
  await button(page, '发起砍价').click();
  await page.getByRole('dialog', { name: '砍价成功' }).getByRole('button', { name: '关闭' }).click();
  await expect(button(page, '优惠购买')).toBeVisible();
  await shelve(page, teapot, 0);
  try {
    await page.reload();
    await expect(button(page, '商品已下架')).toBeDisabled();
    await expect(button(page, '优惠购买')).toHaveCount(0);
  } finally {
    await shelve(page, teapot, 1);
  }
});
