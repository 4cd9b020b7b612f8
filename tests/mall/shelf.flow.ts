/*
 * Takes goods off the shelf or sells them out while a user has a group buy or a bargain open, and
 * checks what the pages say. office makes calls as the administrator, and shelve and setStock use
 * it to change the goods behind the user's back. These changes hit the shared demo goods, so each
 * is undone in a finally block, even if a check in between fails.
 */
import { expect, test, type Page } from '@playwright/test';
import { button, logIn, mallAs, newPhone, open, openAs, people, register, tap, top } from '../app';
import { formToSend, type GoodsForm } from '@/resources/office/goods';

/** Sends requests as the mall's office. */
const office = async (page: Page) => mallAs(page, (await logIn(page, people.admin)).uuid);
/** Puts goods onto the shelf, or takes them off. */
const shelve = async (page: Page, id: number, status: 0 | 1) =>
  (await office(page))('app_admin/goods_switch', { id, status });
/** Sets the stock of each kind, and answers the old one. */
async function setStock(page: Page, id: number, pieces: string[]) {
  const mall = await office(page);
  const form: GoodsForm = await mall('app_admin/goods_edit', { id });
  // Kinds without an entry get '0', so an empty list sells out everything. Passing the returned
  // list back restores each kind by its position.
  const attr = form.attr.map((kind, at) => ({ ...kind, stock: pieces[at] ?? '0' }));
  await mall('app_admin/goods_edit', { id, form: JSON.stringify(formToSend({ ...form, attr })) });
  return form.attr.map(({ stock }) => stock);
}
/**
 * The query stands behind the hash, where URL doesn't parse it as parameters. Removing '#/' turns
 * it into a normal query. Without goods_id the result is 0.
 */
const idIn = (page: Page) => Number(new URL(page.url().replace('#/', '')).searchParams.get('goods_id'));

test('while goods are off the shelf, their group buys and bargains say so, and go on afterwards', async ({
  page,
}) => {
  await openAs(page, await register(page, newPhone()), 'plugins/pt/index/index');
  await top(page)
    .getByRole('button', { name: /鲜活基围虾/ })
    .first()
    .click();
  await tap(page, '去参团');
  await expect(button(page, '我要参团')).toBeEnabled();
  const group = page.url();
  await page.goBack();
  // The id is read from the goods' page, so the test has to leave the group's page first.
  const shrimps = idIn(page);
  await shelve(page, shrimps, 0);
  try {
    await page.goto(group);
    // Changing the hash alone doesn't load the document again, so the reload makes the page ask
    // for the new state.
    await page.reload();
    await expect(button(page, '商品已下架')).toBeDisabled();
    await expect(top(page)).toContainText('现在不能参团');
  } finally {
    await shelve(page, shrimps, 1);
  }
  await page.reload();
  await expect(button(page, '我要参团')).toBeEnabled();

  await open(page, 'plugins/bargain/index/index');
  await top(page).getByRole('article').filter({ hasText: '粗陶茶壶' }).getByRole('button').first().click();
  await expect(button(page, '发起砍价')).toBeVisible();
  // Read before the bargain starts, while the address still belongs to the goods.
  const teapot = idIn(page);
  await tap(page, '发起砍价');
  await page.getByRole('dialog', { name: '砍价成功' }).getByRole('button', { name: '关闭' }).click();
  await expect(button(page, '优惠购买')).toBeVisible();
  await shelve(page, teapot, 0);
  try {
    await page.reload();
    await expect(button(page, '商品已下架')).toBeDisabled();
    // A bargain that was already begun must not offer its purchase while the goods are off the
    // shelf, neither here nor in the list of bargains.
    await expect(button(page, '优惠购买')).toHaveCount(0);
    await open(page, 'plugins/bargain/order-list/order-list');
    await expect(top(page)).toContainText('商品已下架');
    await expect(button(page, '优惠购买')).toHaveCount(0);
    await page.goBack();
  } finally {
    await shelve(page, teapot, 1);
  }
  // Back on the shelf but without stock, the same page must name a different reason. The old stock
  // is kept for the restoration.
  const pieces = await setStock(page, teapot, []);
  try {
    await page.reload();
    await expect(button(page, '已售罄')).toBeDisabled();
  } finally {
    await setStock(page, teapot, pieces);
  }
  await page.reload();
  await expect(button(page, '优惠购买')).toBeVisible();
});
