// How fast the built app is on a slow phone: a processor 4 times slower, 1.6 Mbit/s, 150 ms a round trip.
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
// Each time with as many records.
rmSync('.local/bench', { recursive: true, force: true });
const server = spawn(process.execPath, ['node_modules/tsx/dist/cli.mjs', 'server/main.ts'], {
  env: { ...process.env, PORT, POINTS_PORT: 5374, BIN_PORT: 5375, DATA_DIR: '.local/bench', APP_DIR: 'dist' },
});
await once(server.stdout, 'data');
const browser = await chromium.launch({ executablePath: findBrowser() });

const front = 'section[data-route]:not(.covered)';
// With all that its first screen shows: data and pictures.
const ready = (route) =>
  `[...document.querySelectorAll('${front}')].some((page) => page.dataset.route === '${route}' &&
    page.innerText.trim() && [...page.querySelectorAll('.blocks, img')].every((part) =>
      part.complete || part.closest('[inert]') || part.getBoundingClientRect().top > innerHeight))`;

/** A slow phone with the app on it, and what that has stored. */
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

/** When all was there that the first screen asks for, before the app fetches what may be wanted next. */
const done = (page) =>
  page.evaluate(() => {
    const fetched = performance.getEntriesByType('resource');
    const next = fetched.find(({ name }) => name.includes('/ahead-')).startTime;
    return Math.max(...fetched.filter(({ startTime }) => startTime < next).map((one) => one.responseEnd));
  });

/** When the home tab's first banner was there: its picture comes after the answer that names it. */
const bannerShown = `(() => {
  const picture = document.querySelector('${front} [aria-label="第1张"] img');
  return picture?.complete && picture.naturalWidth ? performance.now() : 0;
})()`;

const now = (page) => page.evaluate(() => performance.now());
const there = (page, route) => page.waitForFunction(ready(route), null, { polling: 'raf' });

/** The page tells it by itself, as asking takes a slow phone longer. */
const watched = (words, route, first) => `new Promise((tell) => {
  const all = [
    ...document.querySelectorAll('${front} button'),
    ...document.querySelectorAll('[role=dialog] button'),
  ];
  const named = (button) => (button.getAttribute('aria-label') ?? button.innerText).trim() === '${words}';
  const button = all.findLast((one) => named(one) && one.checkVisibility());
  const start = performance.now();
  let shown;
  const look = () => {
    const now = performance.now() - start;
    if (${first}) shown ??= now;
    if (${ready(route)}) tell([now, shown]);
    else requestAnimationFrame(look);
  };
  button.click();
  requestAnimationFrame(look);
})`;

/** How long it takes from a tap on what says `words` until the page behind it is there, and until `first` is true. */
const tap = (page, words, route, first = 'true') => page.evaluate(watched(words, route, first));

/** What a list has shown of some goods stands on their page: the picture, the name and the price. */
const seen = (route, name) => `(() => {
  const page = document.querySelector('${front}[data-route="${route}"]');
  return page?.querySelector('h2')?.textContent.includes('${name}') && page.querySelector('img')?.complete;
})()`;

async function measureGuide() {
  const page = await newPhone({});
  await page.goto(root, { waitUntil: 'commit' });
  await there(page, 'pages/guide/guide');
  const time = await now(page);
  await page.context().close();
  return { 'the first start’s guide': time };
}

async function measureStart() {
  const page = await newPhone({ launchFlag: true });
  const result = {};
  await page.goto(root, { waitUntil: 'commit' });
  const banner = await page.waitForFunction(bannerShown, null, { polling: 'raf' });
  result['first banner'] = await banner.jsonValue();
  await there(page, 'pages/index/index');
  result['home tab ready'] = await now(page);
  result['first paint'] = await page.evaluate(
    () => performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? performance.now(),
  );

  // A person looks around before the first tap.
  await page.waitForTimeout(4000);
  result['home tab done'] = await done(page);
  const tabs = {
    'tapped screen': [-1, 'pages/my/my'],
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
      await there(page, route);
      result[`${name}, ${time}`] = (await now(page)) - start;
      await page.evaluate(() => document.querySelector('nav button').click());
      await page.waitForTimeout(1000);
    }
  await page.context().close();
  return result;
}

/** Whoever knows where they want to go doesn't look around. */
async function measureFirstTap() {
  const page = await newPhone({ launchFlag: true });
  await page.goto(root, { waitUntil: 'commit' });
  await there(page, 'pages/index/index');
  const [time] = await tap(page, '商城', 'pages/mall-index/mall-index');
  await page.context().close();
  return { 'the mall, tapped at once': time };
}

/** Somebody with a thousand drops more on record. */
async function collector() {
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
  await there(page, 'pages/index/index');
  await page.waitForTimeout(4000);
  const open = async (address) => {
    const start = await now(page);
    await page.evaluate((address) => (location.hash = address), address);
    await there(page, RECORD);
    return (await now(page)) - start;
  };
  const result = { '1,000 rows, first time': await open(`/${RECORD}`) };
  result['1,000 rows, a frame scrolled'] = await page.evaluate(async (front) => {
    const list = document.querySelector(`${front} main`);
    const start = performance.now();
    for (let frame = 0; frame < 60; frame++) {
      list.scrollTop += 600;
      await new Promise(requestAnimationFrame);
    }
    return (performance.now() - start) / 60;
  }, front);
  await page.evaluate(() => (location.hash = '/pages/about/index/index'));
  await there(page, 'pages/about/index/index');
  const start = await now(page);
  await page.evaluate(() => history.back());
  await there(page, RECORD);
  result['1,000 rows, back again'] = (await now(page)) - start;
  await page.context().close();
  return result;
}

/** From a list of the mall to its goods, and on to the order. */
async function measureShop(person) {
  const [LIST, GOODS, SOCKS] = ['pages/goods/list', 'pages/goods/goods', '加厚毛圈袜 5双装'];
  const page = await newPhone(person);
  await page.goto(root);
  await there(page, 'pages/index/index');
  await page.waitForTimeout(4000);
  await page.evaluate((list) => (location.hash = `/${list}`), LIST);
  await there(page, LIST);
  await page.waitForTimeout(1000);
  const result = {};
  for (const time of ['first time', 'again']) {
    const [whole, goods] = await tap(page, SOCKS, GOODS, seen(GOODS, SOCKS));
    result[`a card's goods, ${time}`] = goods;
    result[`a card, ${time}`] = whole;
    if (time === 'again') break;
    await page.evaluate(() => history.back());
    await there(page, LIST);
    await page.waitForTimeout(1000);
  }
  await page.waitForTimeout(1000);
  await tap(page, '立即购买', GOODS);
  await page.waitForTimeout(1000);
  [result['the checkout page']] = await tap(page, '立即购买', 'pages/order-submit/order-submit');
  await page.context().close();
  return result;
}

const person = await collector();
const results = [];
for (let run = 0; run < RUNS; run++)
  results.push({
    ...(await measureGuide()),
    ...(await measureStart()),
    ...(await measureFirstTap()),
    ...(await measureList(person)),
    ...(await measureShop(person)),
  });
for (const name of Object.keys(results[0])) {
  const middle = results.map((result) => result[name]).sort((a, b) => a - b)[RUNS >> 1];
  console.log(`${name.padEnd(32)}${(middle / 1000).toFixed(3)} s`);
}
await browser.close();
server.kill();
