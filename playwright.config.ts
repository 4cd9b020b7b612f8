import { defineConfig, devices } from '@playwright/test';

const { PORT: port = '5273', POINTS_PORT = '5274', BIN_PORT = '5275' } = process.env;
const timezoneId = 'Asia/Shanghai';
// What flows expect of a date is what the phone shows.
process.env.TZ = timezoneId;
// Flows ask it as the app does.
process.env.POINTS_PORT = POINTS_PORT;
const servers = {
  PORT: port,
  POINTS_PORT,
  BIN_PORT,
  // Pickups have times of day, which mean the same to the app and to its servers.
  TZ: timezoneId,
  DATA_DIR: `.local/test-${port}`,
  APP_DIR: process.env.APP_DIR ?? 'dist',
  OPERATOR_DELAY_MS: '300',
};

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.flow.ts',
  fullyParallel: true,
  // None ends because a busy machine takes its time: they only keep what never comes from being waited for.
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
  webServer: {
    command: `rm -rf ${servers.DATA_DIR} && npx tsx server/main.ts`,
    url: `http://127.0.0.1:${port}`,
    env: servers,
  },
});
