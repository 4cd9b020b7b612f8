import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs';
import { extname, join } from 'node:path';
import { expect, test, type Page } from '@playwright/test';

// Simulates the installed phone app: its pages come from an origin of their own, and the servers don't have its files.

/** The origin of the app's pages, as on Android phones. */
export const ORIGIN = 'https://localhost';
/** The web address of the app, to which shared links lead. */
export const APP = 'https://app.example.com';
const folder = `test-results/phone-${process.env.PORT}`;

const serverOf = () => test.info().project.use.baseURL!;

/**
 * Builds the app for its own origin. The first flow that calls this builds it for all flows of the run, the others
 * wait: each run starts without the folder `test-results`.
 */
export async function buildApart() {
  const server = serverOf();
  mkdirSync('test-results', { recursive: true });
  try {
    // Fails if another flow has created this folder, and so is building already.
    mkdirSync(`${folder}-begun`);
  } catch {
    return expect.poll(() => existsSync(folder), { timeout: 600_000 }).toBe(true);
  }
  const env = { ...process.env, VITE_BASE_URL: server, VITE_MALL_URL: server, VITE_APP_URL: APP };
  const unfinished = `${folder}-built`;
  execFileSync('npx', ['vite', 'build', '--mode', 'test', '--logLevel', 'error', '--outDir', unfinished], {
    env,
  });
  renameSync(unfinished, folder);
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

/** Serves the app's files at `ORIGIN` only: a request for them to the server is answered with 404. */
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
