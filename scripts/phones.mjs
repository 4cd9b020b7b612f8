// Puts the build into the phones' projects, and looks whether all of it has arrived. Each plugin has to stand there
// already: no file that is kept may change, and each that the Xcode project names is there.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { cap } from './cap.mjs';
import { phoneBuilds } from './install.mjs';

function fail(reason) {
  console.error(reason);
  process.exit(1);
}

const kept = ['ls-files', '--cached', '--others', '--exclude-standard', 'android', 'ios'];
const read = () =>
  new Map(
    execFileSync('git', kept, { encoding: 'utf8' })
      .split('\n')
      .filter(existsSync)
      .map((file) => [file, readFileSync(file, 'latin1')]),
  );

// Whatever build lies in the projects is somebody's, and comes back in the end; that of the tests knows no servers.
const builds = ['android/app/src/main/assets', 'ios/App/App/public', 'ios/App/App/capacitor.config.json'];
const aside = (build) => `node_modules/.kept/${build}`;
for (const build of builds)
  if (existsSync(build)) {
    mkdirSync(dirname(aside(build)), { recursive: true });
    renameSync(build, aside(build));
  }
process.on('exit', () => {
  for (const build of builds) {
    rmSync(build, { recursive: true, force: true });
    if (existsSync(aside(build))) renameSync(aside(build), build);
  }
});

const before = read();
cap(['sync'], { stdio: ['ignore', 'ignore', 'inherit'] });
const changed = [...read()].filter(([file, text]) => before.get(file) !== text).map(([file]) => file);
if (changed.length)
  fail(`The phones' projects lacked something. Keep what has changed: ${changed.join(', ')}`);

const lost = Object.values(phoneBuilds).flatMap((build) =>
  readdirSync('dist', { recursive: true })
    .map((file) => `${build}/${file}`)
    .filter((file) => !existsSync(file)),
);
if (lost.length) fail(`The phones' projects lack a part of the build: ${lost.join(', ')}`);

const project = readFileSync('ios/App/App.xcodeproj/project.pbxproj', 'utf8');
const missing = [...project.matchAll(/path = (\S+); sourceTree = "<group>"/g)]
  .map(([, file]) => `ios/App/App/${file}`)
  .filter((file) => !existsSync(file));
if (missing.length) fail(`The Xcode project names files that aren't there: ${missing.join(', ')}`);
