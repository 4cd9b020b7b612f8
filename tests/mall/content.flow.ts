/*
 * Checks the content that the app takes from the mall or from web pages: articles, rich text,
 * rules, agreements, the colour theme and the notice of closed shops. Several tests replace an
 * answer or record requests, to show what the app refuses to run or to send. Others read the
 * origin within a web page to show that it is kept apart from the app. The theme test changes a
 * setting on the server and has to put it back.
 */
import { expect, test, type Page } from '@playwright/test';
import { isAt, open, settled, top } from '../app';
import { appName } from '@/resources/base/operator';

/**
 * Takes the origin from the page's current address, so a page of the app must be open first. On a
 * blank page the origin would be the text "null".
 */
const mall = (page: Page, route: string) =>
  `${new URL(page.url()).origin}/web/index.php?_mall_id=1&r=api/${route}`;

test('articles load to the last one, can be read, and their pictures can be enlarged', async ({ page }) => {
  await open(page, 'pages/article/article-list/article-list');
  const articles = top(page).locator('main button');
  await articles.last().scrollIntoViewIfNeeded();
  await expect(page.getByText('没有更多内容')).toBeVisible();

  await articles.filter({ hasText: '厨余垃圾' }).click();
  await expect(top(page).getByRole('heading', { name: '破袋' })).toBeVisible();
  const preview = page.locator('.van-image-preview');
  await settled(page);
  await top(page).getByRole('img', { name: '果皮变成肥料' }).click();
  await expect(preview).toBeVisible();
  await page.goBack();
  await expect(preview).toBeHidden();
  await isAt(page, 'pages/article/article-detail/article-detail');
});

test('rich text shows text and media, and runs no scripts', async ({ page }) => {
  // The script, both handlers and the `javascript:` link all set the same global variable, so a
  // single check of `hacked` covers them. The rest mixes elements that must stay, such as the
  // picture with a relative address, with ones that must go.
  const content = `<p onclick="hacked=1" style="position:fixed;color:red">你好</p><script>hacked=1</script>
    <img src="x" onerror="hacked=1"><img src="images/articles/1.png" alt="插图"><form><input></form>
    <video src="/a.mp4" autoplay></video><audio src="/a.mp3"></audio><iframe src="/"></iframe>
    <a href="javascript:hacked=1">链接</a><a href="/pages/about/index/index">关于</a>`;
  await page.route(/r=api.*article.*detail/, (route) =>
    route.fulfill({ json: { code: 0, data: { article: { id: 1, title: '标题', date: '', content } } } }),
  );
  await open(page, 'pages/article/article-detail/article-detail?id=1');
  await expect(page.getByText('你好')).toHaveCSS('color', 'rgb(255, 0, 0)');
  // The same style attribute sets both properties: its colour is kept, while the position falls
  // back to the default.
  await expect(page.getByText('你好')).toHaveCSS('position', 'static');
  await expect(page.getByRole('img', { name: '插图' })).toHaveJSProperty('complete', true);
  const { width } = (await page.getByRole('img', { name: '插图' }).boundingBox())!;
  expect(width).toBeLessThan(390);
  await expect(page.locator('article :is(video, audio)[controls]')).toHaveCount(2);
  await expect(page.locator('article :is(script, form, input, iframe, [autoplay])')).toHaveCount(0);
  // The handler on the paragraph and the `javascript:` link could run only on a click, so both are
  // clicked before `hacked` is looked for.
  await page.getByText('你好').click();
  await page.getByText('链接').click();
  expect(await page.evaluate(() => 'hacked' in window)).toBe(false);
  await page.getByText('关于').click();
  await isAt(page, 'pages/about/index/index');
});

test('rules come from the mall, and the login is sent nowhere else', async ({ page }) => {
  await open(page, 'pages/about/index/index');
  // `URLSearchParams` encodes the inner address. Otherwise its own `&r=` would end the `url`
  // parameter and count as a parameter of the rules page.
  const show = (url: string, rest: Record<string, string>) =>
    open(page, `pages/rules/index?${new URLSearchParams({ url, title: '规则', ...rest })}`);

  await show(mall(page, 'pt/index'), { keys: '["setting","new_rules"]', key: 'other' });
  await expect(page.getByRole('heading', { name: '规则' })).toBeVisible();
  await expect(page.getByText('自己开一个新团')).toBeVisible();

  // Starts to listen before the page opens, or the request could be over by then. The JSON in
  // `data` has to arrive as the parameter `article_id=99`.
  const requestSent = page.waitForRequest(/r=api.*article.*detail/);
  await show(mall(page, 'article/detail'), { key: 'content', data: '{"article_id":99}' });
  expect((await requestSent).url()).toContain('article_id=99');
  await expect(page.getByText('文章不存在或已下架')).toBeVisible();
  await page.getByRole('button', { name: '确定' }).click();

  const elsewhere: string[] = [];
  page.on('request', (request) => request.url().includes('elsewhere') && elsewhere.push(request.url()));
  await show('http://elsewhere.example/web/index.php?_mall_id=1&r=api/pt/index', { key: 'rule' });
  // An empty list means something only once the page has decided about the address, so the message
  // is awaited first.
  await expect(page.getByText('页面地址有误')).toBeVisible();
  expect(elsewhere).toEqual([]);

  // A link with a prepared address can't trigger a request in the user's name.
  const done: string[] = [];
  // The slash of the route may be sent as it is or encoded, so both `cart/delete` and
  // `cart%2Fdelete` count.
  page.on('request', (request) => /cart(\/|%2F)delete/.test(request.url()) && done.push(request.url()));
  // Leaves the rules page, which still shows the very message that is awaited below.
  await open(page, 'pages/about/index/index');
  await show(mall(page, 'cart/delete'), { key: 'msg', data: '{"ids":"[1]"}' });
  await expect(top(page).getByText('页面地址有误')).toBeVisible();
  expect(done).toEqual([]);
});

test('agreements are web pages, and one step back leaves them', async ({ page }) => {
  await open(page, 'pages/about/index/index');
  await page.getByRole('button', { name: '注册及服务协议' }).click();
  const frame = page.frameLocator('iframe');
  await expect(frame.getByRole('heading', { name: `${appName}垃圾注册及服务协议` })).toBeVisible();

  // Links within the web page add entries to the browser's history.
  const inside = page.frames()[1]!;
  await inside.evaluate(() => (location.href = '/images/protocol.html'));
  await expect(frame.getByRole('heading', { name: `${appName}垃圾隐私协议` })).toBeVisible();
  expect(await inside.evaluate(() => origin)).toBe('null');

  // A plain step back in the history would only return the frame to the first agreement, but this
  // button has to leave the whole page at once.
  await page.getByRole('button', { name: '返回' }).click();
  await isAt(page, 'pages/about/index/index');
  await page.getByRole('button', { name: `${appName}垃圾隐私协议` }).click();
  await expect(frame.getByText('我们收集哪些信息')).toBeVisible();
});

test('a web page has no access to the app, in its frame or outside of it', async ({ page }) => {
  // The page is opened directly, without a frame around it. Its origin is still opaque, so the
  // separation can't depend on the attributes of a frame.
  await page.goto('/service/government');
  await expect(page.getByRole('heading', { name: '政务服务' })).toBeVisible();
  expect(await page.evaluate(() => origin)).toBe('null');
  await page.evaluate(() => {
    const frame = document.body.appendChild(document.createElement('iframe'));
    frame.src = '/';
    return new Promise((resolve) => (frame.onload = resolve));
  });
  await expect(page.frameLocator('iframe').locator('#app')).toHaveCount(0);
  // Chromium shows a page of its own with this scheme when a load is blocked or fails, so the
  // check is tied to that browser.
  expect(page.frames()[1]!.url()).toMatch(/^chrome-error:/);
});

test('a new colour theme of the mall appears at the next start', async ({ page }) => {
  const header = () => top(page).locator('.mall-colours');
  const colour = () => header().evaluate((frame) => getComputedStyle(frame).getPropertyValue('--action'));
  await open(page, 'pages/article/article-list/article-list');
  expect(await colour()).toBe('#ff4544');
  await page.request.post('/local/theme', { data: { theme: 'fresh-green' } });
  try {
    await page.reload();
    // The new colour may arrive some time after the reload, so it is read again until it matches.
    await expect.poll(colour).toBe('#0e8f50');
  } finally {
    // Runs even if the check fails. The theme is kept on the server, so a green one left behind
    // would break the first colour check of the next run.
    await page.request.post('/local/theme', { data: { theme: 'classic-red' } });
  }
});

test('the app names the shops that are closed, and leads back', async ({ page }) => {
  await open(page, 'pages/about/index/index');
  await page.evaluate(() => (location.hash = '/workshop/widgets/widgets'));
  await expect(page.getByText(/店主休假，.+恢复营业/)).toBeVisible();
  await page.getByRole('button', { name: '打开打烊提示' }).click();
  await expect(page.getByRole('dialog').getByText('江畔花坊已经打烊')).toBeVisible();
  await page.getByRole('button', { name: '继续浏览' }).click();
  await isAt(page, 'pages/about/index/index');
});
