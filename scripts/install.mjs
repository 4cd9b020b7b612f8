import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';

/** Holds the hash of the package-lock.json whose packages are installed. */
const stamp = 'node_modules/.installed';

/** Runs a command, and ends this process if the command fails. */
export function run(command, args, options = {}) {
  const { status } = spawnSync(command, args, {
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
  });
  if (status !== 0) process.exit(status ?? 1);
}

/** Runs a command in parallel with others, and prints its output in one piece. Answers whether it succeeded. */
export async function runBeside(command, args) {
  const child = spawn(command, args, { shell: process.platform === 'win32' });
  let output = '';
  for (const stream of [child.stdout, child.stderr])
    stream.setEncoding('utf8').on('data', (text) => (output += text));
  const [status] = await once(child, 'close');
  process.stdout.write(output);
  return status === 0;
}

/** The folders in the phone projects that hold a copy of the build. They exist once the app was built for a phone. */
export const phoneBuilds = {
  android: 'android/app/src/main/assets/public',
  ios: 'ios/App/App/public',
};

/**
 * Installs the packages of package-lock.json, unless they are installed already. Then reminds the user to update the
 * phone projects, if these have a build. `forPhones`: the caller is about to update them itself.
 */
export function installPackages({ forPhones = false } = {}) {
  const lockHash = createHash('sha1').update(readFileSync('package-lock.json')).digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lockHash) return;
  run('npm', ['ci', '--no-audit', '--no-fund']);
  writeFileSync(stamp, lockHash);
  if (!forPhones && Object.values(phoneBuilds).some(existsSync))
    console.log('The packages are new: before you build in Xcode or Android Studio, run `npm run phones`.');
}
