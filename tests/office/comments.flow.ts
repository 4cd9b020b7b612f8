/*
 * Follows one comment through the office of the mall as its admin: it is pinned, unpinned and then
 * answered on a page of its own. The two tabs narrow the list to comments without a reply, so a
 * reply that was saved takes the comment out of the list.
 */
import { expect, test } from '@playwright/test';
import { isAt, openAs, people, toast, top } from '../app';

test('the mall replies to a comment and pins it, and the list shows that', async ({ page }) => {
  await openAs(page, people.admin, 'pages/app_admin/comment/comment');
  await top(page).getByRole('tab', { name: '中评' }).click();
  await top(page).getByRole('tab', { name: '未回复' }).click();
  const comment = top(page)
    .locator('.card')
    .filter({ has: page.getByRole('button', { name: '回复', exact: true }) })
    .first();
  const said = await comment.getByRole('article').locator('p').first().innerText();
  // Locators are looked up anew at each use. The text ties this one to a single comment, while
  // `.first()` above could come to mean another card once the list changes.
  const same = top(page).locator('.card').filter({ hasText: said }).first();
  await same.getByRole('button', { name: '置顶' }).click();
  await toast(page, '已置顶');
  await expect(same.getByText('已置顶')).toBeVisible();
  await same.getByRole('button', { name: '取消置顶' }).click();
  await toast(page, '已取消置顶');

  await same.getByRole('button', { name: '回复', exact: true }).click();
  await isAt(page, 'pages/app_admin/comment-detail/comment-detail');
  await top(page).getByRole('button', { name: '回复' }).click();
  await expect(top(page).getByRole('alert')).toHaveText('请填写回复内容');
  await top(page).getByRole('textbox').fill('谢谢您，下次多送一双筷子');
  await top(page).getByRole('button', { name: '回复' }).click();
  await isAt(page, 'pages/app_admin/comment/comment');
  // The comment has left the list of those without a reply.
  await expect(top(page).getByText(said, { exact: true })).toBeHidden();
});
