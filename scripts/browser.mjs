import { execFileSync, spawnSync } from 'node:child_process';
import { run } from './install.mjs';

// The one without a window does with half the work of the others.
const names = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge',
];

function onPath() {
  for (const name of names) {
    const { status, stdout } = spawnSync('which', [name], { encoding: 'utf8' });
    if (status === 0) return stdout.trim();
  }
}

/** The browser for the tests: the one of the setting CHROMIUM, one found on PATH, or one brought for them. */
export function findBrowser() {
  const found = process.env.CHROMIUM || onPath();
  if (found) return found;
  const debian = spawnSync('which', ['apt-get']).status === 0 && process.getuid?.() === 0;
  if (!debian) {
    run('npx', ['playwright', 'install', 'chromium']);
    return execFileSync(process.execPath, [
      '-e',
      'console.log(require("@playwright/test").chromium.executablePath())',
    ])
      .toString()
      .trim();
  }
  run('apt-get', ['update', '-qq']);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  run('apt-get', ['install', '-y', '-qq', 'chromium-headless-shell', 'fonts-noto-cjk'], { env });
  return onPath();
}
