// `npm test` runs all checks that must pass before a change is merged. `npm test -- NAME …` only runs the flows (tests
// in a browser) and unit tests whose paths contain one of the names.
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { findBrowser } from './browser.mjs';
import { installPackages, run, runBeside } from './install.mjs';

installPackages();

const args = process.argv.slice(2);
/** Runs a check in parallel with others, and answers whether it succeeded. */
const npx = (...command) => runBeside('npx', command);

// Adds the workshop, the gallery of shared widgets, to this build; releases don't have it.
process.env.VITE_WIDGETS = '1';
// The build contains the servers' ports, so they are chosen before it.
const port = Number((process.env.PORT ??= '5273'));
process.env.POINTS_PORT ??= String(port + 1);
process.env.BIN_PORT ??= String(port + 2);

/** Holds the ports that the tests' build was made with. Any other build deletes this file. */
const stamp = 'dist/.tests';
const ports = `${process.env.POINTS_PORT} ${process.env.BIN_PORT}`;
async function build() {
  // The mode `test` ignores `.env.production`, the settings of a release.
  const succeeded = await npx('vite', 'build', '--mode', 'test', '--logLevel', 'warn');
  if (succeeded) writeFileSync(stamp, ports);
  return succeeded;
}

const filesIn = (folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => `${folder}/${file}`);

function isBuildFresh() {
  if (!existsSync(stamp) || readFileSync(stamp, 'utf8') !== ports) return false;
  const { mtimeMs: builtAt } = statSync(stamp);
  const sources = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json'];
  return [...sources, ...filesIn('src'), ...filesIn('public')].every(
    (file) => statSync(file).mtimeMs < builtAt,
  );
}

const allPass = async (...checks) => (await Promise.all(checks)).every(Boolean);
const checkAll = () =>
  allPass(
    npx('prettier', '--check', '--log-level', 'warn', '.'),
    npx('eslint', '.'),
    npx('vitest', 'run', '--reporter=dot'),
    // The build also writes components.d.ts, which the type check reads.
    build().then(
      (succeeded) =>
        succeeded &&
        allPass(
          npx('vue-tsc', '--noEmit'),
          // Checks the app against the features of the oldest browsers that it supports.
          npx('vue-tsc', '--noEmit', '-p', 'src'),
          ...['size', 'phones'].map((check) => runBeside(process.execPath, [`scripts/${check}.mjs`])),
        ),
    ),
  );

const names = args.filter((arg) => !arg.startsWith('-'));
const hasNamedFile = (ending, ...folders) =>
  folders.flatMap(filesIn).some((file) => file.endsWith(ending) && names.some((name) => file.includes(name)));
const hasUnits = hasNamedFile('.test.ts', 'src', 'server');
// Without a matching unit test Playwright always runs: it reports a misspelt name, and reads options such as `--ui`.
const hasFlows = !hasUnits || hasNamedFile('.flow.ts', 'tests');

const checks = args.length
  ? allPass(!hasUnits || npx('vitest', 'run', ...names), !hasFlows || isBuildFresh() || build())
  : checkAll();
if (hasFlows) process.env.CHROMIUM = findBrowser();
if (!(await checks)) process.exit(1);
if (hasFlows) run('npx', ['playwright', 'test', ...args]);
