// Checks the phone projects: copies the build into them by `cap sync`, and fails if
// - that changes a file which git doesn't ignore, for example because a plugin isn't registered in the projects yet;
// - a file of the build is missing in a project;
// - the Xcode project names a file that doesn't exist.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { cap } from './cap.mjs';
import { phoneBuilds } from './install.mjs';

function fail(reason) {
  console.error(reason);
  process.exit(1);
}

const listFiles = ['ls-files', '--cached', '--others', '--exclude-standard', 'android', 'ios'];
const readProjects = () =>
  new Map(
    execFileSync('git', listFiles, { encoding: 'utf8' })
      .split('\n')
      .filter(existsSync) // git also lists files that were just deleted
      .map((file) => [file, readFileSync(file, 'latin1')]),
  );

// Moves a developer's own build aside and restores it at the end: the tests' build, which this check copies, has no
// servers that a phone could reach.
const builds = ['android/app/src/main/assets', 'ios/App/App/public', 'ios/App/App/capacitor.config.json'];
const backupOf = (build) => `node_modules/.kept/${build}`;
for (const build of builds)
  if (existsSync(build)) {
    mkdirSync(dirname(backupOf(build)), { recursive: true });
    renameSync(build, backupOf(build));
  }
process.on('exit', () => {
  for (const build of builds) {
    rmSync(build, { recursive: true, force: true });
    if (existsSync(backupOf(build))) renameSync(backupOf(build), build);
  }
});

// Without this, Ctrl+C would end the script at once, and restore nothing.
process.on('SIGINT', () => process.exit(130));

const before = readProjects();
cap(['sync'], { stdio: ['ignore', 'ignore', 'inherit'] });
const changed = [...readProjects()].filter(([file, text]) => before.get(file) !== text).map(([file]) => file);
if (changed.length)
  fail(`The phone projects were out of date, and were updated. Commit these files: ${changed.join(', ')}`);

const notCopied = Object.values(phoneBuilds).flatMap((build) =>
  readdirSync('dist', { recursive: true })
    .map((file) => `${build}/${file}`)
    .filter((file) => !existsSync(file)),
);
if (notCopied.length) fail(`The phone projects lack a part of the build: ${notCopied.join(', ')}`);

const project = readFileSync('ios/App/App.xcodeproj/project.pbxproj', 'utf8');
const missing = [...project.matchAll(/path = (\S+); sourceTree = "<group>"/g)]
  .map(([, file]) => `ios/App/App/${file}`)
  .filter((file) => !existsSync(file));
if (missing.length) fail(`The Xcode project names files that aren't there: ${missing.join(', ')}`);
