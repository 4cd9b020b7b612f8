// How fast the built app is on a slow phone: a processor 4 times slower, 1.6 Mbit/s, 150 ms a round trip.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chromium } from '@playwright/test';
import { findBrowser } from './browser.mjs';
import { installPackages, run } from './install.mjs';

const RUNS = 7;
const PORT = 5373;
const root = `http://127.0.0.1:${PORT}/`;

installPackages();
run('npx', ['vite', 'build', '--logLevel', 'warn']);
const server = spawn(process.execPath, ['node_modules/tsx/dist/cli.mjs', 'server/main.ts'], {
  env: { ...process.env, PORT, POINTS_PORT: 5374, BIN_PORT: 5375, DATA_DIR: '.local/bench', APP_DIR: 'dist' },
});
await once(server.stdout, 'data');
const browser = await chromium.launch({ executablePath: findBrowser() });

const front = 'section[data-route]:not(.covered)';
const ready = (route) =>
  `[...document.querySelectorAll('${front}')].some((page) => page.dataset.route === '${route}' &&
    page.innerText.trim() && !page.querySelector('.blocks'))`;

async function measure() {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    permissions: ['geolocation'],
  });
  await context.addInitScript(() => localStorage.setItem('launchFlag', 'true'));
  const page = await context.newPage();
  const phone = await context.newCDPSession(page);
  await phone.send('Network.enable');
  const speed = (1.6 * 1024 * 1024) / 8;
  const network = { offline: false, latency: 150, downloadThroughput: speed, uploadThroughput: speed };
  await phone.send('Network.emulateNetworkConditions', network);
  await phone.send('Emulation.setCPUThrottlingRate', { rate: 4 });

  const result = {};
  await page.goto(root, { waitUntil: 'commit' });
  await page.waitForFunction(ready('pages/index/index'), null, { polling: 'raf' });
  result['home tab ready'] = await page.evaluate(() => performance.now());
  result['first paint'] = await page.evaluate(
    () => performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? performance.now(),
  );

  // A person looks around before the first tap.
  await page.waitForTimeout(4000);
  for (const name of ['tapped screen, first time', 'tapped screen, again']) {
    const start = await page.evaluate(() => {
      const start = performance.now();
      [...document.querySelectorAll('nav button')].at(-1).click();
      return start;
    });
    await page.waitForFunction(ready('pages/my/my'), null, { polling: 'raf' });
    result[name] = (await page.evaluate(() => performance.now())) - start;
    await page.evaluate(() => document.querySelector('nav button').click());
    await page.waitForTimeout(1000);
  }
  await context.close();
  return result;
}

const results = [];
for (let run = 0; run < RUNS; run++) results.push(await measure());
for (const name of Object.keys(results[0])) {
  const middle = results.map((result) => result[name]).sort((a, b) => a - b)[RUNS >> 1];
  console.log(`${name.padEnd(28)}${(middle / 1000).toFixed(2)} s`);
}
await browser.close();
server.kill();
