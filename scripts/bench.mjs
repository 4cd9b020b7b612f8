// `npm run bench` measures how fast the built app is on a simulated slow phone: a processor 4 times slower than this
// one, 1.6 Mbit/s, 150 ms for a round trip. Prints the median of RUNS runs.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { chromium } from '@playwright/test';
import { findBrowser } from './browser.mjs';
import { installPackages, run } from './install.mjs';

const RUNS = Number(process.env.RUNS ?? 7);
const PORT = 5373;
const root = `http://127.0.0.1:${PORT}/`;

installPackages();
run('npx', ['vite', 'build', '--mode', 'test', '--logLevel', 'warn']);
// Old records would slow the servers down: start each time with the demo data alone.
rmSync('.local/bench', { recursive: true, force: true });
const server = spawn(process.execPath, ['node_modules/tsx/dist/cli.mjs', 'server/main.ts'], {
  env: { ...process.env, PORT, POINTS_PORT: 5374, BIN_PORT: 5375, DATA_DIR: '.local/bench', APP_DIR: 'dist' },
});
await once(server.stdout, 'data');
const browser = await chromium.launch({ executablePath: findBrowser() });

const FRONT_PAGE = 'section[data-route]:not(.covered)';
/**
 * Script that asks whether the page is in front, and has loaded all data and pictures in the visible part. `.blocks`
 * are placeholders for data that are still loading; only pictures can be `complete`.
 */
const isReady = (route) =>
  `[...document.querySelectorAll('${FRONT_PAGE}')].some((page) => page.dataset.route === '${route}' &&
    page.innerText.trim() && [...page.querySelectorAll('.blocks, img')].every((part) =>
      part.complete || part.closest('[inert]') || part.getBoundingClientRect().top > innerHeight))`;

/** Opens a browser as slow as an old phone, with the given values in the app's `localStorage`. */
async function newPhone(stored) {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    permissions: ['geolocation'],
  });
  await context.addInitScript((stored) => {
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, JSON.stringify(value));
  }, stored);
  const page = await context.newPage();
  const phone = await context.newCDPSession(page);
  await phone.send('Network.enable');
  const speed = (1.6 * 1024 * 1024) / 8;
  const network = { offline: false, latency: 150, downloadThroughput: speed, uploadThroughput: speed };
  await phone.send('Network.emulateNetworkConditions', network);
  await phone.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  return page;
}

/** The time at which the first screen's last request was answered; later requests only prefetch other screens. */
const firstScreenLoadedAt = (page) =>
  page.evaluate(() => {
    const fetched = performance.getEntriesByType('resource');
    const prefetchStart = fetched.find(({ name }) => name.includes('/ahead-')).startTime;
    return Math.max(
      ...fetched.filter(({ startTime }) => startTime < prefetchStart).map((one) => one.responseEnd),
    );
  });

/** Script that answers when the home tab's first banner was shown, or 0 as long as its picture is loading. */
const bannerShownAt = `(() => {
  const picture = document.querySelector('${FRONT_PAGE} [aria-label="第1张"] img');
  return picture?.complete && picture.naturalWidth ? performance.now() : 0;
})()`;

const now = (page) => page.evaluate(() => performance.now());
const waitUntilReady = (page, route) => page.waitForFunction(isReady(route), null, { polling: 'raf' });

/** Script that taps a button and measures within the page: asking a slow phone from outside would distort the times. */
const measureTap = (words, route, first) => `new Promise((resolve) => {
  // Buttons of dialogs come last, so that the last one with the name is in front.
  const all = [
    ...document.querySelectorAll('${FRONT_PAGE} button'),
    ...document.querySelectorAll('[role=dialog] button'),
  ];
  const named = (button) => (button.getAttribute('aria-label') ?? button.innerText).trim() === '${words}';
  const button = all.findLast((one) => named(one) && one.checkVisibility());
  const start = performance.now();
  let shown;
  const look = () => {
    const now = performance.now() - start;
    if (${first}) shown ??= now;
    if (${isReady(route)}) resolve([now, shown]);
    else requestAnimationFrame(look);
  };
  button.click();
  requestAnimationFrame(look);
})`;

/**
 * Taps the button `words`, and answers the ms until the page `route` is ready, and until the script `first` is true.
 */
const tap = (page, words, route, first = 'true') => page.evaluate(measureTap(words, route, first));

/** Script that asks whether the goods' page shows what the list before it knew already: picture and name. */
const showsGoods = (route, name) => `(() => {
  const page = document.querySelector('${FRONT_PAGE}[data-route="${route}"]');
  return page?.querySelector('h2')?.textContent.includes('${name}') && page.querySelector('img')?.complete;
})()`;

async function measureGuide() {
  const page = await newPhone({});
  await page.goto(root, { waitUntil: 'commit' });
  await waitUntilReady(page, 'pages/guide/guide');
  const time = await now(page);
  await page.context().close();
  return { 'the first start’s guide': time };
}

async function measureStart() {
  const page = await newPhone({ launchFlag: true });
  const result = {};
  await page.goto(root, { waitUntil: 'commit' });
  const banner = await page.waitForFunction(bannerShownAt, null, { polling: 'raf' });
  result['first banner'] = await banner.jsonValue();
  await waitUntilReady(page, 'pages/index/index');
  result['home tab ready'] = await now(page);
  result['first paint'] = await page.evaluate(
    () => performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? performance.now(),
  );

  // Users look around before the first tap.
  await page.waitForTimeout(4000);
  result['home tab done'] = await firstScreenLoadedAt(page);
  const tabs = {
    'tapped screen': [-1, 'pages/my/my'], // the tab with the user's own page
    'the mall': [1, 'pages/mall-index/mall-index'],
    'the cart': [3, 'pages/cart/cart'],
  };
  for (const [name, [place, route]] of Object.entries(tabs))
    for (const time of ['first time', 'again']) {
      const start = await page.evaluate((place) => {
        const start = performance.now();
        [...document.querySelectorAll('nav')[0].querySelectorAll('button')].at(place).click();
        return start;
      }, place);
      await waitUntilReady(page, route);
      result[`${name}, ${time}`] = (await now(page)) - start;
      await page.evaluate(() => document.querySelector('nav button').click());
      await page.waitForTimeout(1000);
    }
  await page.context().close();
  return result;
}

/** Measures a tap right after the start, while the app is still loading in the background. */
async function measureFirstTap() {
  const page = await newPhone({ launchFlag: true });
  await page.goto(root, { waitUntil: 'commit' });
  await waitUntilReady(page, 'pages/index/index');
  const [time] = await tap(page, '商城', 'pages/mall-index/mall-index');
  await page.context().close();
  return { 'the mall, tapped at once': time };
}

/** Logs a resident in, records 1,000 drops of garbage for them, and answers what their phone has stored. */
async function prepareResident() {
  const json = { 'Content-Type': 'application/json' };
  const body = JSON.stringify({ phone: '13800000001', pws: 'demo1234' });
  const account = await (await fetch(`${root}phone/login`, { method: 'POST', headers: json, body })).json();
  const path = await (await fetch(`${root}code/jpg`, { headers: { token: account.uuid } })).text();
  const drop = new URLSearchParams({ code: path.split('/').at(-1), bin: 'bin-1' });
  for (let drops = 0; drops < 1000; drops++)
    await fetch(`${root}local/bins`, { method: 'POST', body: drop, redirect: 'manual' });
  return { launchFlag: true, accessToken: account.uuid, userInfo: account, identity: '业主' };
}

async function measureList(person) {
  const RECORD = 'pages/owner/record/record';
  const page = await newPhone(person);
  await page.goto(root);
  await waitUntilReady(page, 'pages/index/index');
  await page.waitForTimeout(4000);
  const open = async (address) => {
    const start = await now(page);
    await page.evaluate((address) => (location.hash = address), address);
    await waitUntilReady(page, RECORD);
    return (await now(page)) - start;
  };
  const result = { '1,000 rows, first time': await open(`/${RECORD}`) };
  result['1,000 rows, a frame scrolled'] = await page.evaluate(async (frontPage) => {
    const list = document.querySelector(`${frontPage} main`);
    const start = performance.now();
    for (let frame = 0; frame < 60; frame++) {
      list.scrollTop += 600;
      await new Promise(requestAnimationFrame);
    }
    return (performance.now() - start) / 60;
  }, FRONT_PAGE);
  await page.evaluate(() => (location.hash = '/pages/about/index/index'));
  await waitUntilReady(page, 'pages/about/index/index');
  const start = await now(page);
  await page.evaluate(() => history.back());
  await waitUntilReady(page, RECORD);
  result['1,000 rows, back again'] = (await now(page)) - start;
  await page.context().close();
  return result;
}

/** Measures the way from a list of the mall to a goods page, and on to the checkout. */
async function measureShop(person) {
  const [LIST, GOODS, SOCKS] = ['pages/goods/list', 'pages/goods/goods', '加厚毛圈袜 5双装'];
  const page = await newPhone(person);
  await page.goto(root);
  await waitUntilReady(page, 'pages/index/index');
  await page.waitForTimeout(4000);
  await page.evaluate((list) => (location.hash = `/${list}`), LIST);
  await waitUntilReady(page, LIST);
  await page.waitForTimeout(1000);
  const result = {};
  for (const time of ['first time', 'again']) {
    const [whole, goods] = await tap(page, SOCKS, GOODS, showsGoods(GOODS, SOCKS));
    result[`a card's goods, ${time}`] = goods;
    result[`a card, ${time}`] = whole;
    if (time === 'again') break;
    await page.evaluate(() => history.back());
    await waitUntilReady(page, LIST);
    await page.waitForTimeout(1000);
  }
  await page.waitForTimeout(1000);
  // Opens the picker, whose own button has the same name and leads to the checkout.
  await tap(page, '立即购买', GOODS);
  await page.waitForTimeout(1000);
  [result['the checkout page']] = await tap(page, '立即购买', 'pages/order-submit/order-submit');
  await page.context().close();
  return result;
}

const person = await prepareResident();
const results = [];
for (let runs = 0; runs < RUNS; runs++)
  results.push({
    ...(await measureGuide()),
    ...(await measureStart()),
    ...(await measureFirstTap()),
    ...(await measureList(person)),
    ...(await measureShop(person)),
  });
for (const name of Object.keys(results[0])) {
  const median = results.map((result) => result[name]).sort((a, b) => a - b)[RUNS >> 1];
  console.log(`${name.padEnd(32)}${(median / 1000).toFixed(3)} s`);
}
await browser.close();
server.kill();
