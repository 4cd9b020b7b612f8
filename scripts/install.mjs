import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';

const stamp = 'node_modules/.installed';

/** Runs a command to its end and stops with it when it fails. */
export function run(command, args, options = {}) {
  const { status } = spawnSync(command, args, {
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
  });
  if (status !== 0) process.exit(status ?? 1);
}

/** Runs a command beside others: what it says comes in one piece. Answers whether it went well. */
export async function runBeside(command, args) {
  const child = spawn(command, args, { shell: process.platform === 'win32' });
  let said = '';
  for (const stream of [child.stdout, child.stderr])
    stream.setEncoding('utf8').on('data', (text) => (said += text));
  const [status] = await once(child, 'close');
  process.stdout.write(said);
  return status === 0;
}

/** Where the phones' projects have their build, once there is one. */
export const phoneBuilds = {
  android: 'android/app/src/main/assets/public',
  ios: 'ios/App/App/public',
};

/** Brings the packages that package-lock.json names, when they aren't here yet. */
export function installPackages({ forPhones = false } = {}) {
  const wanted = createHash('sha1').update(readFileSync('package-lock.json')).digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;
  run('npm', ['ci', '--no-audit', '--no-fund']);
  writeFileSync(stamp, wanted);
  if (!forPhones && Object.values(phoneBuilds).some(existsSync))
    console.log('The packages are new: before you build in Xcode or Android Studio, run `npm run phones`.');
}
