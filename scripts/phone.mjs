// Builds the app for phones: `npm run android` and `npm run ios` install it on a phone, `npm run phones` copies the
// build into both phone projects. All arguments are passed on to Capacitor.
import { cap } from './cap.mjs';
import { installPackages, run } from './install.mjs';

const args = process.argv.slice(2);
installPackages({ forPhones: true });

// With `--url` the phone loads the app from `npm start` on the developer's computer, and finds its servers there.
if (!args.some((arg) => arg.startsWith('--url'))) {
  const { loadEnv } = await import('vite');
  const settings = loadEnv('production', '.');
  const missing = ['VITE_BASE_URL', 'VITE_MALL_URL'].filter((name) => !settings[name]);
  if (missing.length) {
    console.error(`On a phone the app would ask itself: name its servers by ${missing.join(' and ')}.`);
    process.exit(1);
  }
}
// Capacitor copies the build into the phone project in any case, so it is needed with `--url`, too.
run('npx', ['vite', 'build']);
cap(args);
