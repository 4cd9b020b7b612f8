import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs';
import { extname, join } from 'node:path';
import { expect, test, type Page } from '@playwright/test';

/** The app as a phone has it: its pages come from an origin of their own, and its servers have none of its files. */
export const ORIGIN = 'https://localhost';
export const APP = 'https://app.example.com';
const folder = `test-results/phone-${process.env.PORT}`;

const serverOf = () => test.info().project.use.baseURL!;

/** Whichever flow needs it first builds it for all: each run begins with no results. */
export async function buildApart() {
  const server = serverOf();
  mkdirSync('test-results', { recursive: true });
  try {
    mkdirSync(`${folder}-begun`);
  } catch {
    return expect.poll(() => existsSync(folder), { timeout: 600_000 }).toBe(true);
  }
  const env = { ...process.env, VITE_BASE_URL: server, VITE_MALL_URL: server, VITE_APP_URL: APP };
  const built = `${folder}-built`;
  execFileSync('npx', ['vite', 'build', '--mode', 'test', '--logLevel', 'error', '--outDir', built], { env });
  renameSync(built, folder);
}

const types: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.json': 'application/json',
  '.wasm': 'application/wasm',
};

function fileAt({ pathname }: URL) {
  const file = join(folder, pathname === '/' ? 'index.html' : pathname);
  return existsSync(file) ? file : undefined;
}

export async function keepApart(page: Page) {
  await page.route(`${ORIGIN}/**`, (route) => {
    const file = fileAt(new URL(route.request().url()));
    return file
      ? route.fulfill({ body: readFileSync(file), contentType: types[extname(file)] })
      : route.fulfill({ status: 404 });
  });
  await page.route(
    (url) => url.origin === serverOf() && fileAt(url) !== undefined,
    (route) => route.fulfill({ status: 404 }),
  );
}
