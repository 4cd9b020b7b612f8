// Starts the app and every server that it talks to.
import { spawn } from 'node:child_process';
import { installPackages } from './install.mjs';

installPackages();

// A browser on a desk often can't tell where it is: then it is in the middle of the demo communities.
const env = { VITE_POSITION: '116.397,39.909', ...process.env };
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
