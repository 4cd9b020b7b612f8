/*
 * Runs the start script as a process of its own and collects what it prints to both output
 * streams. Once the addresses are there, it keeps a copy, uses the app in the browser, and
 * compares the output with that copy.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { expect, test } from '@playwright/test';
import { isAt, tap, top } from '../app';

test('npm start prints its addresses, and nothing else afterwards', async ({ page }) => {
  // With the default of 5273, the ports are 5373, 5374 and 5375, and the data folder is
  // .local/test-5373, which is emptied before the start.
  const port = Number(process.env.PORT ?? 5273) + 100;
  const DATA_DIR = `.local/test-${port}`;
  await rm(DATA_DIR, { recursive: true, force: true });
  const start = spawn(process.execPath, ['scripts/start.mjs'], {
    env: {
      ...process.env,
      PORT: String(port),
      POINTS_PORT: String(port + 1),
      BIN_PORT: String(port + 2),
      APP_DIR: '',
      // Node prints a warning if both are set.
      FORCE_COLOR: undefined,
      NO_COLOR: undefined,
      DATA_DIR,
    },
  });
  let log = '';
  for (const stream of [start.stdout, start.stderr])
    stream.setEncoding('utf8').on('data', (text) => (log += text));
  try {
    await expect.poll(() => log).toContain('/local/bins');
    const startMessage = log;
    expect(startMessage.trim().split('\n')).toHaveLength(8);
    await page.goto(`http://127.0.0.1:${port}/#/pages/index/index`);
    await expect(top(page).getByRole('button', { name: '扫一扫' })).toBeVisible();
    await tap(page, '商城');
    await isAt(page, 'pages/mall-index/mall-index');
    expect(log).toBe(startMessage);
  } finally {
    start.kill();
    // kill just sends a signal: this waits until the process has really ended.
    await once(start, 'exit');
  }
});
