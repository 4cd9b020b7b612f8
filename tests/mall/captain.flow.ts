/*
 * Covers a captain's work with groups: choosing the goods of a shared list, sending it, making
 * posters, reading figures and finding the groups whose goods have arrived. The copied text and
 * the posters are decoded, not just looked at, to prove that they lead to the group under the
 * captain's own id. Failures are produced by replacing the browser's share function or one answer
 * of the server.
 */
import { expect, test } from '@playwright/test';
import { button, isAt, onlyFirst, openAs, people, tap, toast, top } from '../app';
import { savePoster } from '../poster';

test('a captain removes goods from the list, shares it in a chat, and saves posters that lead to their own group', async ({
  page,
}) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const { id } = await openAs(page, people.owner, 'plugins/community/index/index');
  await top(page).getByRole('tab', { name: '进行中' }).click();
  // Waits until a new row accepts taps: Playwright only waits for buttons.
  await button(page, '当季鲜货团的商品').click({ trial: true });
  // A tap on the title.
  await top(page)
    .getByRole('article')
    .filter({ hasText: '当季鲜货团' })
    .click({ position: { x: 60, y: 30 } });

  const goods = top(page).getByRole('switch', { name: /^现摘蜜橘/ });
  // The toast is awaited before the clipboard is read, as an earlier read could return what was
  // there before.
  const copied = async () => {
    await tap(page, '复制接龙');
    await toast(page, '接龙已复制');
    return page.evaluate(() => navigator.clipboard.readText());
  };
  await goods.click();
  await expect(goods).not.toBeChecked();
  const text = await copied();
  expect(text).toContain('【当季鲜货团】');
  // Only the text before the first 已参团 counts, so a mention of the goods further down does no
  // harm.
  expect(text.split('已参团')[0]).not.toContain('· 现摘蜜橘');
  // The link has to end the text, with `params` as its last parameter. A value of
  // %7B%22id%22%3A1%7D, for example, decodes to {"id":1}.
  const [, params] = /[?&]params=([^&]+)$/.exec(text)!;
  const shared = JSON.parse(decodeURIComponent(params!));
  expect(shared).toMatchObject({ path: '/plugins/community/activity/activity', middleman_id: id });
  await goods.click();
  await expect(goods).toBeChecked();

  await tap(page, '推广到群聊');
  // Simulates a phone that refuses to share.
  await page.evaluate(() => {
    navigator.share = () => Promise.reject(new DOMException('Permission denied', 'NotAllowedError'));
  });
  await page.getByRole('button', { name: '分享给好友' }).click();
  await toast(page, '链接已复制，快去发给好友吧');
  await page.getByRole('button', { name: '生成海报' }).click();
  const drawn = [];
  // Each style is tried with one ground, so four posters cover both grounds without all eight
  // combinations.
  for (const [style, ground] of [
    ['样式一', '背景图'],
    ['样式二', '纯色'],
    ['样式三', '背景图'],
    ['样式四', '纯色'],
  ] as const) {
    await tap(page, style);
    await tap(page, ground);
    drawn.push(await savePoster(page));
  }
  const meaning = {
    path: 'plugins/community/activity/activity',
    data: { id: shared.id, middleman_id: id, user_id: id },
  };
  expect(drawn.map((one) => one.meaning)).toEqual(drawn.map(() => meaning));
  // A set drops duplicates: if two styles gave the same poster, its size would be 3 instead of 4.
  expect(new Set(drawn.map((one) => one.poster)).size).toBe(drawn.length);
});

test('figures that fail to load show the reason, and load at the second attempt', async ({ page }) => {
  // Only the first request gets this answer, so the reload below reaches the server.
  await onlyFirst(page, /community\/activity_log/, (route) =>
    route.fulfill({ json: { code: 1, msg: '数据统计中，请稍后再看' } }),
  );
  await openAs(page, people.owner, 'plugins/community/record/record?id=1');
  await expect(top(page).getByText('数据统计中，请稍后再看')).toBeVisible();
  await top(page).getByRole('button', { name: '重新加载' }).click();
  await expect(top(page).getByText('参团人数')).toBeVisible();
});

test('a message that goods have arrived leads to the groups that wait for them', async ({ page }) => {
  await openAs(page, people.owner, 'plugins/community/index/index?status=2');
  await expect(top(page).getByRole('tab', { name: '已结束' })).toHaveAttribute('aria-selected', 'true');
  const group = top(page).getByRole('article').first();
  await expect(group).toContainText('通知提货');
  const name = (await group.getByRole('heading').textContent())!;

  // The group's orders have their own page; the bar leads to all orders.
  await group.getByRole('button', { name: '本团订单' }).click();
  await isAt(page, 'plugins/community/order/order');
  const heading = top(page).getByRole('heading', { name });
  await expect(heading).toBeVisible();
  await tap(page, '订单');
  await isAt(page, 'plugins/community/order/order');
  // Both lists of orders have the same route, so only the group's heading tells them apart.
  await expect(heading).toHaveCount(0);
});
