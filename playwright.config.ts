import { defineConfig, devices } from '@playwright/test';
import type { Way } from './tests/plainServers';

const { PORT: port = '5273', POINTS_PORT = '5274', BIN_PORT = '5275' } = process.env;
const timezoneId = 'Asia/Shanghai';
// The flows calculate expected dates in the phone's time zone.
process.env.TZ = timezoneId;
// Flows also call the points service directly.
process.env.POINTS_PORT = POINTS_PORT;
const servers = {
  PORT: port,
  POINTS_PORT,
  BIN_PORT,
  // The servers must calculate in China's time, whatever the time zone of their machine.
  TZ: 'UTC',
  DATA_DIR: `.local/test-${port}`,
  APP_DIR: process.env.APP_DIR ?? 'dist',
  OPERATOR_DELAY_MS: '300',
  // Unpaid orders in the demo data must stay open during all of the tests.
  ORDER_CLOSE_MS: String(59 * 60_000),
};

/**
 * The flows, by their titles, that run a second time with simulated real servers (`tests/plainServers.ts`): these lack
 * calls and fields, or write answers in other ways. With ALL_PLAIN=1 all flows run so.
 */
const runAgain: Record<Way, RegExp[]> = {
  less: [
    /what a visitor has written is sent by itself after the login: byRegistering/,
    /one order, however often it is sent, and the page is loaded anew/,
    /one shares a bargain, one registers for it/,
    /a coupon comes off a fixed sum/,
  ],
  nulls: [
    /a resident books a pickup with photos/,
    /a coupon that another phone has used comes off the order/,
  ],
  texts: [/the best coupon comes off a cart with two shops/, /a part leaves with a scanned number/],
};

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.flow.ts',
  fullyParallel: true,
  // Long enough for a busy machine: the limits only end flows that hang.
  timeout: 900_000,
  expect: { timeout: 60_000, toPass: { timeout: 180_000 } },
  reporter: process.env.CI ? 'dot' : 'list',
  use: {
    actionTimeout: 60_000,
    ...devices['Pixel 7'],
    viewport: { width: 390, height: 844 },
    baseURL: `http://127.0.0.1:${port}`,
    locale: 'zh-CN',
    timezoneId,
    geolocation: { longitude: 116.397, latitude: 39.909 },
    permissions: ['geolocation'],
    launchOptions: { executablePath: process.env.CHROMIUM },
    screenshot: 'only-on-failure',
  },
  projects: [
    { name: 'local' },
    ...Object.entries(runAgain).map(([name, flows]) => ({
      name,
      grep: process.env.ALL_PLAIN ? undefined : flows,
    })),
  ],
  webServer: {
    // Deletes the old records by Node, as that works on all systems.
    command: `node -e "fs.rmSync('${servers.DATA_DIR}', { recursive: true, force: true })" && npx tsx server/main.ts`,
    url: `http://127.0.0.1:${port}`,
    env: servers,
  },
});
