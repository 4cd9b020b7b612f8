// Starts the app and all local servers, and restarts them when their code changes.
import { spawn } from 'node:child_process';
import { installPackages } from './install.mjs';

installPackages();

// Desktop browsers often can't locate the computer. The app then uses this position, amid the demo communities.
const env = { VITE_POSITION: '116.397,39.909', ...process.env };
// `server/main.ts` also serves the app. It loads all files in `server`, so new files have to cause a restart, too
// (`--include`).
const servers = spawn(
  process.execPath,
  [
    'node_modules/tsx/dist/cli.mjs',
    'watch',
    '--clear-screen=false',
    '--include=server/**/*.ts',
    'server/main.ts',
  ],
  { stdio: 'inherit', env },
);
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => servers.kill(signal));
servers.on('exit', (code) => process.exit(code ?? 0));
