// Everything that has to hold before a change lands.
import { findBrowser } from './browser.mjs';
import { installPackages, run } from './install.mjs';

installPackages();

const tool = (name, ...args) => run('npx', [name, ...args]);

// The screen that shows every shared widget is part of this build and of no release.
process.env.VITE_WIDGETS = '1';

tool('prettier', '--check', '--log-level', 'warn', '.');
tool('eslint', '.');
tool('vue-tsc', '--noEmit');
tool('vitest', 'run');
tool('vite', 'build', '--logLevel', 'warn');
run(process.execPath, ['scripts/size.mjs']);
process.env.CHROMIUM = findBrowser();
tool('playwright', 'test', ...process.argv.slice(2));
