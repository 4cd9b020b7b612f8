// Everything that has to hold before a change lands.
import { findBrowser } from './browser.mjs';
import { installPackages, run, runBeside } from './install.mjs';

installPackages();

const tool = (name, ...args) => runBeside('npx', [name, ...args]);

// The screen that shows every shared widget is part of this build and of no release.
process.env.VITE_WIDGETS = '1';
// A built app knows its servers' ports, so they are settled before the build.
const port = Number((process.env.PORT ??= '5273'));
process.env.POINTS_PORT ??= String(port + 1);
process.env.BIN_PORT ??= String(port + 2);

const hold = async (...checks) => (await Promise.all(checks)).every(Boolean);
const checks = hold(
  tool('prettier', '--check', '--log-level', 'warn', '.'),
  tool('eslint', '.'),
  tool('vitest', 'run', '--reporter=dot'),
  // The build also writes down which widgets there are, for the type check.
  tool('vite', 'build', '--logLevel', 'warn').then(
    (built) =>
      built &&
      hold(
        tool('vue-tsc', '--noEmit'),
        ...['size', 'phones'].map((check) => runBeside(process.execPath, [`scripts/${check}.mjs`])),
      ),
  ),
);
process.env.CHROMIUM = findBrowser();
if (!(await checks)) process.exit(1);
run('npx', ['playwright', 'test', ...process.argv.slice(2)]);
