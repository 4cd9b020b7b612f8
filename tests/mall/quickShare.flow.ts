/*
 * Follows shared material from the list of entries to the friend who receives it. Saving takes
 * different ways: a desk browser downloads pictures, a phone shows them to be held and saved, and
 * a video is downloaded there as well. User agents, clipboard rights and changed answers bring
 * about these cases. Links go through the real clipboard and are opened in a page with its own
 * context, so that nothing of the sender's login helps the friend. The last test counts picture
 * requests in a long list.
 */
import { expect, test, type Page } from '@playwright/test';
import { button, copied, isAt, open, openAs, people, swipe, tap, toast, top } from '../app';

const PAGE = 'plugins/quick_share/index/index';
const card = (page: Page, text: string) => top(page).getByRole('article').filter({ hasText: text });
/**
 * One button does two things, copying the text and saving the media, and either can fail without
 * the other.
 */
const copyAll = (page: Page, text: string) =>
  card(page, text).getByRole('button', { name: '复制文本并保存' }).click();

test("one tap copies the text, and shows the pictures to be saved, and failures aren't shown as success", async ({
  page,
  context,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  const files: string[] = [];
  // Collects file names from the start, so the video is found even if its download begins before
  // the message appears.
  page.on('download', (file) => files.push(file.suggestedFilename()));
  await open(page, 'pages/mall-index/mall-index');
  await tap(page, '今日特惠');
  // The entry is on the last page of the menu.
  const entry = button(page, '分享素材');
  const latest = top(page).getByRole('button', { name: '最新素材' });
  // A swipe may not take effect, so swipe and click are repeated together. The click gives up
  // after a second, as waiting longer wouldn't bring the entry into view.
  await expect(async () => {
    // On a busy machine the page may have opened before the tap has returned.
    if (await latest.isVisible()) return;
    await swipe(page, top(page).getByRole('navigation').first());
    await entry.click({ timeout: 1000 });
  }).toPass();
  await latest.click();

  await copyAll(page, '双耳搪瓷汤锅');
  const said = page.getByRole('status').filter({ hasText: '文本' });
  await expect(said).toHaveText('文本已复制到剪贴板');
  const pictures = page.getByRole('dialog', { name: '长按图片保存' });
  await expect(pictures).toContainText('1 / 3');
  await pictures.getByRole('button', { name: '关闭' }).click();
  await copied(page, '天冷了，晚饭来一锅热的。双耳搪瓷汤锅，明火电磁炉都能用，两个人到一家人都够。');

  await top(page).getByRole('tab', { name: '动态' }).click();
  await expect(card(page, '周六早市').getByRole('button', { name: '保存图片' })).toBeHidden();
  await copyAll(page, '周六早市');
  await expect(said).toHaveText(/视频已保存到相册/);
  // Holds the video alone, which also shows that the three pictures of the first entry were
  // offered for saving and not downloaded.
  await expect.poll(() => files).toEqual(['market.mp4']);

  // Servers answer a missing file with a page.
  await page.route(/market\.mp4/, (route) => route.fulfill({ contentType: 'text/html', body: '' }));
  // Both ways of copying are made to fail. With one of them left, the app could still copy the
  // text and report success.
  await page.evaluate(() => {
    navigator.clipboard.writeText = () => Promise.reject(new Error());
    document.execCommand = () => false;
  });
  // The earlier message has to go first, so that the next one read belongs to the second attempt.
  await expect(said).toBeHidden();
  await copyAll(page, '周六早市');
  // Both failures must be reported together; the pattern allows for a line break between them.
  await expect(said).toHaveText(/文本复制失败，请长按文字复制\s*视频保存失败，请重试/);
  // Still the one file from before: the page that came in place of the video wasn't saved under
  // its name.
  expect(files).toHaveLength(1);
});

test.describe('in a browser on a desk', () => {
  // Names no phone system, so the app takes the browser for one that can download.
  test.use({ userAgent: 'Desk' });

  test('all pictures are downloaded', async ({ page }) => {
    const files: string[] = [];
    page.on('download', (file) => files.push(file.suggestedFilename()));
    await open(page, PAGE);
    const first = top(page).getByRole('article').first();
    await first.getByRole('button', { name: '保存图片' }).click();
    await toast(page, '保存成功');
    await expect.poll(() => files).toHaveLength(3);
  });
});

test.describe("in a phone's browser that names neither Android nor iOS", () => {
  // Says Phone and Mobile but neither of the usual systems, so a check for those names alone would
  // treat it as a desk.
  test.use({ userAgent: 'Mozilla/5.0 (Phone; OpenHarmony 5.0) Chrome/114.0.0.0 Safari/537.36 Mobile' });

  test("pictures are shown to be saved, also those that scripts can't read, and numbers can be called", async ({
    page,
  }) => {
    // Stops reads by script, while image elements, which have another resource type, still load.
    // The pictures can be shown although their data can't be fetched.
    await page.route('**/images/mall/**', (route) =>
      route.request().resourceType() === 'fetch' ? route.abort() : route.fallback(),
    );
    await open(page, PAGE);
    await top(page).getByRole('article').first().getByRole('button', { name: '保存图片' }).click();
    const pictures = page.getByRole('dialog', { name: '长按图片保存' });
    await expect(pictures).toContainText('1 / 3');
    await pictures.getByRole('button', { name: '关闭' }).click();

    await open(page, 'pages/my/my');
    await top(page).getByRole('button', { name: '联系我们' }).click();
    await toast(page, '电话：');
  });
});

test('the poster of one entry never appears for another', async ({ page }) => {
  await openAs(page, people.resident, PAGE);
  // Recognised by its save button, which tells it from other dialogs on the page.
  const poster = page.getByRole('dialog').filter({ has: page.getByRole('button', { name: '保存图片' }) });
  // Hides the imported open within this test: here it asks for the poster of the entry at an
  // index, starting from 0.
  const open = (at: number) =>
    top(page).getByRole('article').nth(at).getByRole('button', { name: '生成海报' }).click();
  await open(0);
  await expect(poster.getByRole('img', { name: '海报' })).toBeVisible();
  await poster.getByRole('button', { name: '关闭' }).click();

  await page.route(/poster(%2F|\/)goods/, (route) =>
    route.fulfill({ json: { code: 1, msg: '海报绘制失败' } }),
  );
  // The first entry's poster has been drawn and closed, so a picture left over from it would show
  // up here, where the second one fails.
  await open(1);
  await expect(poster.getByText('海报绘制失败')).toBeVisible();
  await expect(poster.getByRole('img', { name: '海报' })).toBeHidden();
  await expect(poster.getByRole('button', { name: '保存图片' })).toBeDisabled();
});

test('goods lead to their material, and to a link by which a friend sees their video', async ({
  page,
  context,
  browser,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await openAs(page, people.resident, 'pages/goods/goods?id=1');
  // The heading contains the 新品 label as well as the name. It is removed, because the friend's
  // page is searched for the bare name.
  const name = (await top(page).locator('h2').first().textContent())!.replace('新品', '');
  await tap(page, '分享');
  await page.getByRole('button', { name: '分享素材' }).click();
  await isAt(page, PAGE);
  // A single entry shows that the list was narrowed down to these goods.
  await expect(top(page).getByRole('article')).toHaveCount(1);
  await page.goBack();

  await page.getByRole('button', { name: '视频链接' }).click();
  const link = page.getByRole('dialog', { name: '视频链接' });
  await link.getByRole('button', { name: '复制' }).click();
  await toast(page, '复制成功');
  await expect(link).toBeHidden();
  const friend = await browser.newPage();
  // The link is read in the sender's page, whose context has the right to the clipboard, and
  // opened in the friend's.
  await friend.goto(await page.evaluate(() => navigator.clipboard.readText()));
  await isAt(friend, 'pages/goods/video');
  await expect(top(friend)).toContainText(name);
});

test('a shared entry opens by itself, also for a visitor', async ({ page, context, browser }) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await openAs(page, people.resident, PAGE);
  await top(page).getByRole('tab', { name: '动态' }).click();
  await card(page, '包饺子').getByRole('button', { name: '分享卡片' }).click();
  await toast(page, '链接已复制，快去发给好友吧');
  const friend = await browser.newPage();
  await friend.goto(await page.evaluate(() => navigator.clipboard.readText()));
  await isAt(friend, PAGE);
  // The link leads to the one entry, not to the whole list from which it was shared.
  await expect(top(friend).getByRole('article')).toHaveCount(1);
  await card(friend, '包饺子').getByRole('button', { name: '全文' }).click();
  await expect(card(friend, '包饺子')).toContainText('缺三口大锅');
});

test('of three hundred entries only the visible pictures load', async ({ page }) => {
  const entry = { mall_name: '邻里商城', format_time: '今天 08:30', goods_id: 1, is_top: 0 };
  // The index starts at 0 and the ids at 1, so the last entry is 300. The pictures share one file,
  // but the number in the address lets their requests be told apart.
  const list = Array.from({ length: 300 }, (_, id) => ({
    ...entry,
    id: id + 1,
    share_text: `第${id + 1}条`,
    is_video_number: 0,
    material_video_url: '',
    material_cover_url: '',
    share_pic: [{ pic_url: `/images/mall/goods/pot.png?entry=${id + 1}` }],
  }));
  await page.route(/quick_share(\/|%2F)list/, (route) =>
    route.fulfill({ json: { code: 0, msg: '', data: { list, pagination: { page_count: 1 } } } }),
  );
  // A set, so that a picture requested twice still counts once.
  const loaded = new Set<string>();
  page.on('request', (request) => request.url().includes('entry=') && loaded.add(request.url()));
  await open(page, PAGE);
  // The rows are all in the page from the start. What is put off is the loading of their pictures.
  await expect(top(page).getByRole('article')).toHaveCount(300);
  await expect.poll(() => loaded.size).toBeGreaterThan(1);
  await card(page, '第300条').scrollIntoViewIfNeeded();
  await expect.poll(() => [...loaded].some((url) => url.endsWith('entry=300'))).toBe(true);
  // Checked after the jump to the end, so it covers the pictures at the top and at the bottom. The
  // limit leaves room for some loaded ahead, but not for those passed on the way.
  expect(loaded.size).toBeLessThan(60);
});
