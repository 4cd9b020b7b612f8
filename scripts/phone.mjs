// Builds the app and puts it onto a phone: `npm run android`, `npm run ios`. What follows goes to the toolkit.
import { installPackages, run } from './install.mjs';

installPackages();
run('npx', ['vite', 'build']);
run('npx', ['cap', 'run', ...process.argv.slice(2)]);
