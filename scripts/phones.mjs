// Puts the build into the phones' projects. Each plugin has to stand there already: no file that is kept may change, and
// each that the Xcode project names is there.
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { cap } from './cap.mjs';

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

const before = read();
cap(['sync'], { stdio: ['ignore', 'ignore', 'inherit'] });
const changed = [...read()].filter(([file, text]) => before.get(file) !== text).map(([file]) => file);
if (changed.length)
  fail(`The phones' projects lacked something. Keep what has changed: ${changed.join(', ')}`);

const project = readFileSync('ios/App/App.xcodeproj/project.pbxproj', 'utf8');
const missing = [...project.matchAll(/path = (\S+); sourceTree = "<group>"/g)]
  .map(([, file]) => `ios/App/App/${file}`)
  .filter((file) => !existsSync(file));
if (missing.length) fail(`The Xcode project names files that aren't there: ${missing.join(', ')}`);

// The build of the tests knows no servers: it doesn't stay where Xcode and Android Studio would take it from.
for (const build of ['android/app/src/main/assets/public', 'ios/App/App/public'])
  rmSync(build, { recursive: true });
