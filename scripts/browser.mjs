import { execFileSync, spawnSync } from 'node:child_process';
import { run } from './install.mjs';

// Sorted by preference: the headless shell needs half the processor time of the others.
const browserNames = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge',
];

function findOnPath() {
  for (const name of browserNames) {
    const { status, stdout } = spawnSync('which', [name], { encoding: 'utf8' });
    if (status === 0) return stdout.trim();
  }
}

/** Answers the path of the browser for the tests: the setting CHROMIUM, a browser on PATH, or one that it installs. */
export function findBrowser() {
  const found = process.env.CHROMIUM || findOnPath();
  if (found) return found;
  const canUseApt = spawnSync('which', ['apt-get']).status === 0 && process.getuid?.() === 0;
  if (!canUseApt) {
    run('npx', ['playwright', 'install', 'chromium']);
    // In a new process: `npm test` loads this file before it installs the packages, so it can't import them.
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
  return findOnPath();
}
