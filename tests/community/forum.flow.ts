/*
 * Follows one comment on a forum article through three browser contexts: a resident writes it, a
 * visitor is refused a like, and a newly registered neighbour likes it. The writer then sees the
 * like and deletes the comment, which must come last because the others look for it. `comment`
 * finds it on each page by its text, which contains a number from `newPhone()`. On the way, the
 * test checks that scroll position and draft survive leaving the page.
 */
import { expect, test } from '@playwright/test';
import { isAt, newPhone, open, openAs, people, register, reload, top } from '../app';

/**
 * Must be the article that the writer opens by its title below, or the others wouldn't find the
 * comment there.
 */
const ARTICLE = 'pages/forum/detail/detail?articleId=1';

test('neighbours read, comment and like', async ({ browser }) => {
  const [writer, reader] = await Promise.all([1, 2].map(async () => (await browser.newContext()).newPage()));
  // The tags are part of the text searched for, so the comment is found only if the page shows
  // them literally.
  const commentText = `周六见 <b>${newPhone()}</b>`;
  await openAs(writer!, people.resident, 'pages/index/index');
  await top(writer!).getByRole('button', { name: '精选推荐：邻里帖子' }).click();
  await top(writer!).getByRole('tab', { name: '邻里互助' }).click();
  await expect(top(writer!).getByText('每周三上午去人民医院')).toBeVisible();
  await top(writer!).getByRole('tab', { name: '新鲜事' }).click();
  const below = top(writer!).getByText('联欢会节目单出炉');
  await expect(below).toBeVisible();
  // Playwright calls an element visible even when it is scrolled out of view, hence the separate
  // check.
  await expect(below).not.toBeInViewport();
  // Wheel events go to whatever is under the pointer, so it has to be over the list first.
  await writer!.mouse.move(200, 500);
  await writer!.mouse.wheel(0, 900);
  await expect(below).toBeInViewport();
  await below.click();
  await isAt(writer!, 'pages/forum/detail/detail');
  await writer!.goBack();
  await isAt(writer!, 'pages/forum/index/index');
  // Going back must restore the scroll position, not just the list.
  await expect(below).toBeInViewport();
  await top(writer!)
    .getByRole('button', { name: /^周末旧物市集回顾/ })
    .click();
  // `form` leaves out the like buttons of the comments, whose names start the same way.
  const bar = top(writer!).locator('form').getByRole('button', { name: /^点赞/ });
  // The state is read, not assumed, as the resident may have liked the article before. Sending the
  // comment with Enter must not toggle it.
  const liked = (await bar.getAttribute('aria-pressed'))!;
  const field = top(writer!).getByRole('textbox', { name: '写评论' });
  await field.fill(commentText);
  await reload(writer!);
  // The unsent draft has to survive the reload.
  await expect(field).toHaveValue(commentText);
  await field.press('Enter');
  // The locator is evaluated anew at each use, so it stays valid after reloads. If an outer
  // article also contains the text, `last()` takes the inner one.
  const comment = (page: typeof writer) =>
    top(page!).getByRole('article').filter({ hasText: commentText }).last();
  await expect(comment(writer)).toBeVisible();
  await expect(bar).toHaveAttribute('aria-pressed', liked);

  // Visitors can read the article; a like needs a login.
  await open(reader!, ARTICLE);
  const like = comment(reader).getByRole('button', { name: /^点赞/ });
  await like.click();
  await expect(reader!.getByRole('dialog', { name: '登录提示' })).toBeVisible();
  // The refused like must not be counted on the page either.
  await expect(like).toHaveText('0');

  const neighbour = await (await browser.newContext()).newPage();
  await openAs(neighbour, await register(neighbour), ARTICLE);
  const theirs = comment(neighbour).getByRole('button', { name: /^点赞/ });
  await theirs.click();
  await expect(theirs).toHaveText('1');
  await expect(theirs).toHaveAttribute('aria-pressed', 'true');
  // The menu with the deletion isn't offered to other users.
  await expect(comment(neighbour).getByRole('button', { name: '更多' })).toBeHidden();

  await reload(neighbour);
  // The writer's page was loaded before the like and needs a reload to show it.
  await writer!.reload();
  await expect(comment(writer).getByRole('button', { name: /^点赞/ })).toHaveText('1');
  await comment(writer).getByRole('button', { name: '更多' }).click();
  await comment(writer).getByRole('button', { name: '删除' }).click();
  await expect(top(writer!).getByText(commentText)).toBeHidden();
});
