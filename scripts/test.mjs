// Everything that has to hold before a change lands; with names, the flows and unit tests that have them in their paths.
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { findBrowser } from './browser.mjs';
import { installPackages, run, runBeside } from './install.mjs';

installPackages();

const asked = process.argv.slice(2);
const tool = (name, ...args) => runBeside('npx', [name, ...args]);

// The screen that shows every shared widget is part of this build and of no release.
process.env.VITE_WIDGETS = '1';
// A built app knows its servers' ports, so they are settled before the build.
const port = Number((process.env.PORT ??= '5273'));
process.env.POINTS_PORT ??= String(port + 1);
process.env.BIN_PORT ??= String(port + 2);

/** Tells for which tests the app was built. Any other build takes it away. */
const stamp = 'dist/.tests';
const ports = `${process.env.POINTS_PORT} ${process.env.BIN_PORT}`;
async function build() {
  // In a mode of its own: the settings of a release aren't for it.
  const built = await tool('vite', 'build', '--mode', 'test', '--logLevel', 'warn');
  if (built) writeFileSync(stamp, ports);
  return built;
}

const filesIn = (folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => `${folder}/${file}`);

function isBuilt() {
  if (!existsSync(stamp) || readFileSync(stamp, 'utf8') !== ports) return false;
  const { mtimeMs: built } = statSync(stamp);
  const sources = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json'];
  return [...sources, ...filesIn('src'), ...filesIn('public')].every(
    (file) => statSync(file).mtimeMs < built,
  );
}

const hold = async (...checks) => (await Promise.all(checks)).every(Boolean);
const checkAll = () =>
  hold(
    tool('prettier', '--check', '--log-level', 'warn', '.'),
    tool('eslint', '.'),
    tool('vitest', 'run', '--reporter=dot'),
    // The build also writes down which widgets there are, for the type check.
    build().then(
      (built) =>
        built &&
        hold(
          tool('vue-tsc', '--noEmit'),
          // The app itself, by what browsers knew when the oldest ones came that it is made for.
          tool('vue-tsc', '--noEmit', '-p', 'src'),
          ...['size', 'phones'].map((check) => runBeside(process.execPath, [`scripts/${check}.mjs`])),
        ),
    ),
  );

const names = asked.filter((word) => !word.startsWith('-'));
const named = (ending, ...folders) =>
  folders.flatMap(filesIn).some((file) => file.endsWith(ending) && names.some((name) => file.includes(name)));
const hasUnits = named('.test.ts', 'src', 'server');
const hasFlows = !hasUnits || named('.flow.ts', 'tests');

const checks = asked.length
  ? hold(!hasUnits || tool('vitest', 'run', ...names), !hasFlows || isBuilt() || build())
  : checkAll();
if (hasFlows) process.env.CHROMIUM = findBrowser();
if (!(await checks)) process.exit(1);
if (hasFlows) run('npx', ['playwright', 'test', ...asked]);
