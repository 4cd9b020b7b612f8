import { readFileSync } from 'node:fs';
import { run } from './install.mjs';

const { dependencies } = JSON.parse(readFileSync('package.json', 'utf8'));
const hasNode24 = Number(process.versions.node.split('.')[0]) >= 24;
const windows = process.platform === 'win32' && 'win-x64';
const system = windows || `${process.platform}-${process.arch}`;

/**
 * Runs the command line of Capacitor, the toolkit of the phone apps. It needs Node 24, the app only Node 20: `npx`
 * fetches both, apart from the app's packages.
 */
export function cap(args, options) {
  // The package of Node for Macs with Apple's chips has another name than those for all other systems.
  const packages = [
    ...(hasNode24 ? [] : [`node-${system === 'darwin-arm64' ? 'bin-' : ''}${system}@24`]),
    `@capacitor/cli@${dependencies['@capacitor/core']}`,
  ];
  run('npx', ['--yes', '--loglevel=error', ...packages.map((name) => `--package=${name}`), 'cap', ...args], {
    env: { ...process.env, CAP_TELEMETRY_DISABLED: '1' },
    ...options,
  });
}
