// Puts the build into the phones' projects. Each plugin has to stand there already: no file that is kept may change.
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';

const kept = ['android/capacitor.settings.gradle', 'android/app/capacitor.build.gradle', 'ios/App/Podfile'];
const read = () => kept.map((file) => readFileSync(file, 'utf8'));

const before = read();
execFileSync('npx', ['cap', 'sync'], {
  stdio: ['ignore', 'ignore', 'inherit'],
  shell: process.platform === 'win32',
});
const changed = kept.filter((_, at) => read()[at] !== before[at]);
if (changed.length) {
  console.error(`The phones' projects lacked a plugin. Keep what has changed: ${changed.join(', ')}`);
  process.exit(1);
}
