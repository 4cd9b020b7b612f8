import { defineConfig, devices } from '@playwright/test';

const port = Number(process.env.PORT ?? 5273);
const servers = {
  PORT: String(port),
  POINTS_PORT: String(port + 1),
  BIN_PORT: String(port + 2),
  DATA_DIR: `.local/test-${port}`,
  APP_DIR: process.env.APP_DIR ?? 'dist',
  OPERATOR_DELAY_MS: '300',
};

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.flow.ts',
  fullyParallel: true,
  reporter: process.env.CI ? 'dot' : 'list',
  use: {
    ...devices['Pixel 7'],
    viewport: { width: 390, height: 844 },
    baseURL: `http://127.0.0.1:${port}`,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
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
